import type { AccountSession } from '../../common/account.ts';
import { filledText } from '../../common/filled-text.ts';
import { trackProductEvent } from '../diagnostics/product-metrics.ts';
import { controlPlaneAddress } from '../settings/service-addresses.ts';
import { readSettings } from '../settings/settings-store.ts';
import { type OpenAddress, startCorvalenLoopbackAuth } from './loopback-sign-in.ts';

/** Without an address the stored control plane is used, else the default one. */
export async function signIn(controlPlaneUrl: unknown, openAddress: OpenAddress): Promise<AccountSession> {
  const address = filledText(controlPlaneUrl)?.trim() ?? controlPlaneAddress(await readSettings());
  trackProductEvent('signin_started', { workflow: 'signin' });
  const started = Date.now();
  const ended = (name: 'signin_completed' | 'signin_failed') =>
    trackProductEvent(name, { workflow: 'signin', durationMs: Date.now() - started });
  try {
    const session = await startCorvalenLoopbackAuth(address, openAddress);
    ended('signin_completed');
    return session;
  } catch (error) {
    ended('signin_failed');
    throw error;
  }
}
