/*
 * Gets an account session by asking the control plane for a device code, opening the page where it
 * is approved, and polling until a session comes back, the plane refuses or the time runs out.
 * Refusal and expiry both end in a thrown error, so a caller never gets an empty session.
 */
import type { AccountSession } from '../../common/account/account.ts';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';
import { responseErrorText } from './fallback.ts';

interface DeviceStart {
  deviceCode: string;
  verificationUrl: string;
  /** In seconds, as is `interval`. */
  expiresIn: number;
  interval?: number;
}

const NOT_APPROVED = 'Corvalen sign-in was not approved';

/** The sign-in of a page in an ordinary browser: the user approves a code on the control plane's own page. */
export async function runDeviceSignIn(
  controlPlaneUrl: string,
  openPage: (address: string) => void = (address) => window.open(address, '_blank', 'noopener,noreferrer'),
): Promise<AccountSession> {
  const base = withoutTrailingSlashes(controlPlaneUrl);
  const start = await post(`${base}/corvalen/device/start`, { client: 'corvalen-app' });
  if (!start.ok) throw new Error(await responseErrorText(start, 'Failed to start Corvalen sign-in'));
  const { deviceCode, verificationUrl, expiresIn, interval = 2 } = (await start.json()) as DeviceStart;
  openPage(verificationUrl);

  // The code is given at least 30 seconds, whatever the plane says: an `expiresIn` of 10 gives 30
  // seconds, one of 600 gives ten minutes.
  const deadline = Date.now() + Math.max(expiresIn, 30) * 1000;
  // The deadline is checked before the wait, so the last poll can come up to one interval after
  // it.
  while (Date.now() < deadline) {
    // Waits before the first poll too, and for at least one second, so an interval of 0 can't turn
    // this into a tight loop.
    await new Promise((resolve) => setTimeout(resolve, Math.max(interval, 1) * 1000));
    const poll = await post(`${base}/corvalen/device/poll`, { deviceCode });
    // 202 means that the code still awaits approval. It has to be tested before `ok`, which is
    // true for 202 as well, or its body would be read as a session.
    if (poll.status === 202) continue;
    if (!poll.ok) throw new Error(await responseErrorText(poll, NOT_APPROVED));
    const session = (await poll.json()) as AccountSession;
    // A successful answer without a token counts as a refusal.
    if (!session.sessionToken) throw new Error(NOT_APPROVED);
    return session;
  }
  throw new Error('Corvalen sign-in expired. Start again when you are ready.');
}

function post(address: string, body: unknown): Promise<Response> {
  return fetch(address, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
}
