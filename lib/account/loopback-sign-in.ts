/*
 * Receives a session from the browser through a short-lived local server. One promise carries the
 * result: a callback, a server error, a page that can't be opened, the time limit or quitting may
 * settle it, and the first to do so counts. `judge` turns a request into a status, a page and
 * perhaps an outcome without touching the server. However the promise settles, the `finally`
 * clears up.
 */
import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import type { AccountSession } from '../../common/account/account.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { callbackPage } from './callback-page.ts';

const CALLBACK_PATH = '/corvalen-auth/callback';
/**
 * Ten minutes, for everything the user does in the browser.
 */
const TIME_LIMIT_MS = 600_000;

/** Opens an address in the system browser. */
export type OpenAddress = (address: string) => Promise<void>;

/**
 * Signs in through the system browser: the control plane's page there hands the session to a server of our own
 * that only this computer can reach and that lives for this one sign-in. Nothing is stored.
 */
export async function startCorvalenLoopbackAuth(
  controlPlaneUrl: string,
  openAddress: OpenAddress,
  timeLimit = TIME_LIMIT_MS,
): Promise<AccountSession> {
  // Goes out with the page's address and must come back in the callback, which ties the answer to
  // this one sign-in.
  const state = randomUUID();
  const { promise, resolve, reject } = Promise.withResolvers<AccountSession>();

  const server = createServer((request, response) => {
    const { status, page, outcome } = judge(request.url ?? '', state);
    // Browsers also open connections that they never use, which would keep the server from closing.
    if (outcome) response.once('close', () => server.closeAllConnections());
    // The answer is handed over before the promise settles, so the user sees the page although the
    // server closes right after.
    response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', connection: 'close' }).end(page);
    if (outcome instanceof Error) reject(outcome);
    else if (outcome) resolve(outcome);
  });
  // Needs a listening server: port 0 lets the system choose a free port, and only then is there a
  // number for the callback address.
  const open = async () => {
    const address = server.address();
    if (!address || typeof address === 'string') throw new Error('Could not start local Corvalen sign-in callback.');
    await openAddress(connectPage(controlPlaneUrl, `http://127.0.0.1:${address.port}${CALLBACK_PATH}`, state));
  };
  server.once('error', reject);
  // Without the `catch`, a browser that fails to open would leave the caller waiting until the
  // time limit.
  server.listen(0, '127.0.0.1', () => void open().catch(reject));
  const giveUp = () => reject(new Error('Corvalen sign-in expired. Start again when you are ready.'));
  const expiry = setTimeout(giveUp, timeLimit);
  // Quitting ends the wait as the time limit does, so the `finally` below frees the port then too.
  const isOver = closeAtQuit(giveUp);

  try {
    return await promise;
  } finally {
    // The timer would otherwise stay pending for up to ten minutes after a finished sign-in.
    clearTimeout(expiry);
    isOver();
    server.close();
  }
}

function connectPage(controlPlaneUrl: string, callbackUrl: string, state: string): string {
  if (!URL.canParse(controlPlaneUrl)) {
    throw new Error(`"${controlPlaneUrl}" is not a web address. Correct the control-plane address and sign in again.`);
  }
  const page = new URL('/corvalen/desktop/connect', controlPlaneUrl);
  page.searchParams.set('callback_url', callbackUrl);
  page.searchParams.set('state', state);
  return page.href;
}

interface Verdict {
  status: number;
  page?: string;
  /** Left out while the sign-in goes on waiting. */
  outcome?: AccountSession | Error;
}

function judge(requested: string, state: string): Verdict {
  // The base only completes the bare path of a request. `URL.parse` gives null for something like
  // `//` instead of throwing, and null ends in the 404 below.
  const address = URL.parse(requested, 'http://127.0.0.1');
  if (address?.pathname !== CALLBACK_PATH) return { status: 404 };
  const given = (key: string) => address.searchParams.get(key);
  const sessionToken = given('session_token');
  // Checked before the token, so a callback from elsewhere can't hand over a session. A wrong
  // state ends the sign-in; it isn't merely ignored.
  if (given('state') !== state) {
    return refusal('The sign-in state did not match.', 'Corvalen sign-in state did not match.');
  }
  if (!sessionToken) {
    return refusal('No session token was returned.', 'Corvalen sign-in did not return a session token.');
  }
  // Only the token is required; names, slug, email and avatar are null when the callback lacks
  // them.
  return {
    status: 200,
    page: callbackPage('Corvalen connected', 'You can close this window and return to Corvalen.'),
    outcome: {
      sessionToken,
      team: { name: given('team_name'), slug: given('team_slug') },
      user: { name: given('user_name'), email: given('user_email'), avatar: given('user_avatar') },
    },
  };
}

/**
 * Makes two texts of one failure: `reason` goes on the page in the browser, `message` into the
 * error that the caller gets.
 */
function refusal(reason: string, message: string): Verdict {
  const page = callbackPage('Corvalen sign-in failed', `${reason} Return to Corvalen and try again.`);
  return { status: 400, page, outcome: new Error(message) };
}
