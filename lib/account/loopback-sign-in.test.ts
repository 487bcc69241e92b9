/*
 * Tests the browser sign-in over real local connections, with the test in the browser's place.
 * `begin` starts a sign-in, catches the page it wants opened and reads the callback address and
 * state from it; `call` then answers as the control plane's page would. The tests check both ends:
 * what the browser is shown, and how the session promise settles.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { startCorvalenLoopbackAuth } from './loopback-sign-in.ts';

/** A sign-in whose browser is the test: the page that was opened, and the callback that it names. */
async function begin(controlPlaneUrl = 'http://127.0.0.1:9/cp//', timeLimit?: number) {
  // Resolved by the function that stands for opening the browser, so `await opened` also waits
  // until the callback server listens.
  const { promise: opened, resolve } = Promise.withResolvers<URL>();
  const session = startCorvalenLoopbackAuth(controlPlaneUrl, async (address) => resolve(new URL(address)), timeLimit);
  // Keeps a rejection from counting as unhandled before a test gets to look at it. `session`
  // itself still rejects for whoever awaits it.
  session.catch(() => {});
  const page = await opened;
  const callback = new URL(page.searchParams.get('callback_url') ?? '');
  const state = page.searchParams.get('state') ?? '';
  const call = (query: Record<string, string>) => fetch(`${callback}?${new URLSearchParams(query)}`);
  return { session, page, callback, state, call };
}

/**
 * A failed connection shows that the port was freed; an answer of any status, even 404, would fail
 * this.
 */
const refused = (address: URL) => expect(fetch(address)).rejects.toThrow('fetch failed');

test('other requests leave the sign-in waiting; the right callback answers the session and frees the port', async () => {
  const { session, page, callback, state, call } = await begin();
  // The `/cp//` of the given address is gone: the connect page's path replaces it.
  expect(page.origin + page.pathname).toBe('http://127.0.0.1:9/corvalen/desktop/connect');

  // Browsers ask for an icon unprompted. That gets an empty 404 and must not end the sign-in.
  const icon = await fetch(new URL('/favicon.ico', callback));
  expect([icon.status, await icon.text()]).toEqual([404, '']);

  const answer = await call({ state, session_token: 't 1', team_slug: 'north', user_email: 'mira@example.com' });
  expect([answer.status, answer.headers.get('content-type')]).toEqual([200, 'text/html; charset=utf-8']);
  expect(await answer.text()).toContain(
    '<h1>Corvalen connected</h1><p>You can close this window and return to Corvalen.</p>',
  );
  // Members that the callback left out are null, not empty texts.
  expect(await session).toEqual({
    sessionToken: 't 1',
    team: { name: null, slug: 'north' },
    user: { name: null, email: 'mira@example.com', avatar: null },
  });
  await refused(callback);
});

test.each([
  [{ state: 'other', session_token: 't' }, 'The sign-in state did not match.', 'Corvalen sign-in state did not match.'],
  [{}, 'No session token was returned.', 'Corvalen sign-in did not return a session token.'],
])('a callback with %j ends the sign-in', async (query, reason, message) => {
  // `query` is spread after the right state: the first row overrides it, the second keeps it and
  // lacks only the token.
  const { session, callback, state, call } = await begin();
  const answer = await call({ state, ...query });
  expect(answer.status).toBe(400);
  expect(await answer.text()).toContain(
    `<h1>Corvalen sign-in failed</h1><p>${reason} Return to Corvalen and try again.</p>`,
  );
  await expect(session).rejects.toThrow(message);
  await refused(callback);
});

test('a request for no address at all does not bring the services down', async () => {
  const { session, callback, state, call } = await begin();
  const socket = connect(Number(callback.port), '127.0.0.1');
  // Written to a raw socket, because `fetch` wouldn't send `//` as its target. It can't be parsed
  // as an address, and an exception in the server's listener would take the process down.
  socket.write('GET // HTTP/1.1\r\nHost: x\r\n\r\n');
  const [answer] = await once(socket, 'data');
  expect(String(answer)).toMatch(/^HTTP\/1.1 404/);
  // The odd request has used nothing up: the same sign-in can still be completed.
  await call({ state, session_token: 't' });
  expect(await session).toHaveProperty('sessionToken', 't');
});

test('a sign-in that nobody completes expires and frees the port', async () => {
  // `undefined` keeps the default address, while the limit shrinks to 30 milliseconds.
  const { session, callback } = await begin(undefined, 30);
  await expect(session).rejects.toThrow('Corvalen sign-in expired. Start again when you are ready.');
  await refused(callback);
});

// The second row never gets to `open`: its address fails while the page's address is being built,
// hence the different message.
test.each([
  ['http://127.0.0.1:9', 'No browser here.'],
  ['control.example', '"control.example" is not a web address.'],
])('a browser page that cannot be opened at %s fails the sign-in', async (address, message) => {
  const open = () => Promise.reject(new Error('No browser here.'));
  await expect(startCorvalenLoopbackAuth(address, open)).rejects.toThrow(message);
});
