import type { BrowserContext } from 'playwright-core';
import { isExternalAddress } from './open-external.ts';
import { isOwnAddress } from './page-addresses.ts';

/**
 * macOS hands an address that was clicked anywhere to any running copy of the user's browser, also to the one behind our
 * windows. It is taken from there before it is asked for, since some links work only once. The browser must be ours
 * alone: in a shared one, others' pages would look the same.
 */
export async function takeHandedAddresses(context: BrowserContext, open: (address: string) => void): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  if (!session) return;
  /** Pages that neither we nor another page have opened. A page's main frame has its id. */
  const strange = new Set<string>();
  session.on('Target.targetCreated', ({ targetInfo: { type, url, openerId, targetId } }) => {
    if (type === 'page' && !openerId && !isOwn(url)) strange.add(targetId);
  });
  session.on('Target.targetDestroyed', ({ targetId }) => strange.delete(targetId));
  session.on('Fetch.requestPaused', ({ requestId, frameId, request: { url } }) => {
    const isHanded = strange.has(frameId) && isExternalAddress(url) && !isOwn(url);
    const answer = isHanded
      ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : session.send('Fetch.continueRequest', { requestId });
    answer.catch(() => {});
    if (!isHanded) return;
    open(url);
    session.send('Target.closeTarget', { targetId: frameId }).catch(() => {});
  });
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
  await session.send('Target.setDiscoverTargets', { discover: true });
}

const isOwn = (address: string) => URL.canParse(address) && isOwnAddress(address);
