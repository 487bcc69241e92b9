/*
 * Runs the browser sign-in and reports its start, its end and its duration through the given
 * `recordUse`. Session and errors pass through to the caller unchanged.
 */
import type { AccountSession } from '../../common/account/account.ts';
import type { ProductEventName, Workflow } from '../../common/account/product-metrics-types.ts';
import { controlPlaneAddress } from '../settings/service-addresses.ts';
import { readSettings } from '../settings/settings-store.ts';
import { type OpenAddress, startCorvalenLoopbackAuth } from './loopback-sign-in.ts';

type RecordUse = (name: ProductEventName, details: { workflow: Workflow; durationMs?: number }) => void;

/** With an empty address the stored control plane is used, else the default one. */
export async function signIn(
  controlPlaneUrl: string,
  openAddress: OpenAddress,
  recordUse: RecordUse,
): Promise<AccountSession> {
  // An address of nothing but spaces counts as empty too. If the settings can't be read, this
  // fails before a start is recorded.
  const address = controlPlaneUrl.trim() || controlPlaneAddress(await readSettings());
  recordUse('signin_started', { workflow: 'signin' });
  const started = Date.now();
  const ended = (name: 'signin_completed' | 'signin_failed') =>
    recordUse(name, { workflow: 'signin', durationMs: Date.now() - started });
  try {
    const session = await startCorvalenLoopbackAuth(address, openAddress);
    ended('signin_completed');
    return session;
  } catch (error) {
    ended('signin_failed');
    // Thrown on, so that the caller can still tell the user why; the record holds only the name
    // and the duration.
    throw error;
  }
}
