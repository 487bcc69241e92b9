/*
 * Opens or closes the browser's developer tools for a page through one browser-wide protocol
 * session. When they aren't allowed, tools that appear are told to close, however they were
 * opened. A map from page target to tools target, filled by a toggle and emptied when the tools
 * are destroyed, decides whether the next toggle opens or closes.
 */
import type { CDPSession, Page } from 'playwright-core';
import type { Browser } from './browser.ts';

const SIZE = { width: 1000, height: 700 };

export interface DeveloperTools {
  toggle(page: Page): Promise<void>;
}

/** Opens the browser's developer tools for a page, or keeps every way to them shut. */
export async function manageDeveloperTools({ context, frames }: Browser, isAllowed: boolean): Promise<DeveloperTools> {
  const session = frames === 'none' ? null : await context.browser()?.newBrowserCDPSession();
  // Without a session nothing is watched, and a toggle does nothing.
  if (!session) return { toggle: async () => {} };
  const open = new Map<string, string>();
  session.on('Target.targetCreated', ({ targetInfo: { targetId, url } }) => {
    if (!url.startsWith('devtools://')) return;
    const settled = isAllowed ? enlarge(session, targetId) : session.send('Target.closeTarget', { targetId });
    // Tools that are docked in their window have no bounds of their own.
    settled.catch(() => {});
  });
  session.on('Target.targetDestroyed', ({ targetId }) => {
    for (const [page, tools] of open) if (tools === targetId) open.delete(page);
  });
  // Target events start with this call and cover targets that already exist, so both listeners
  // have to be attached first.
  await session.send('Target.setDiscoverTargets', { discover: true });

  return {
    async toggle(page) {
      if (!isAllowed) return;
      const own = await context.newCDPSession(page);
      const { targetInfo } = await own.send('Target.getTargetInfo');
      await own.detach();
      const tools = open.get(targetInfo.targetId);
      if (tools) {
        // The entry stays in the map until the destroyed event removes it.
        await session.send('Target.closeTarget', { targetId: tools });
        return;
      }
      const opened = await session.send('Target.openDevTools', { targetId: targetInfo.targetId });
      open.set(targetInfo.targetId, opened.targetId);
    },
  };
}

/** Every window starts as a speck, theirs too. */
async function enlarge(session: CDPSession, targetId: string): Promise<void> {
  const { windowId, bounds } = await session.send('Browser.getWindowForTarget', { targetId });
  // A width below 500 counts as a speck, a missing one as 0; larger windows keep their size.
  if ((bounds.width ?? 0) < SIZE.width / 2) await session.send('Browser.setWindowBounds', { windowId, bounds: SIZE });
}
