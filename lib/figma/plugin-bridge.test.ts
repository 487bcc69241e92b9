import { stat } from 'node:fs/promises';
import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FigmaPluginEvent } from '../../common/extensions/figma.ts';
import { freePort } from '../../e2e/harness/ports.ts';
import { freshHome, type Project } from '../../e2e/harness/project.ts';
import { FigmaPlugin } from '../../stand-ins/figma-plugin.ts';
import { FigmaPluginBridge } from './plugin-bridge.ts';

/**
 * Relative to the home directory, where the bridge keeps the token between connections.
 */
const PAIRING = '.loom-desk/figma-plugin.json';

let home: Project;
beforeEach(async () => {
  home = await freshHome();
});

async function openBridge() {
  const port = await freePort();
  const events: FigmaPluginEvent[] = [];
  const bridge = new FigmaPluginBridge();
  // Events are kept in the order they come, so a test can check the whole sequence.
  bridge.start((event) => events.push(event), port);
  onTestFinished(() => bridge.stop());
  const plugin = (origin?: string) => new FigmaPlugin({ port, origin });
  const pending = async () => (await bridge.status()).pendingRequest;
  /** Lets a plugin in for the first time; answers it with its token. */
  const pair = async (greeting = { name: 'Harbour', fileKey: 'a1' }) => {
    const first = plugin('null');
    await first.greet(greeting);
    // The request is stored before this frame is sent; asking for `pending` any earlier could find
    // null.
    await first.heard('pairing-required');
    await bridge.respondToPairing((await pending())?.id ?? '', true);
    await first.heard('connected');
    // 'paired' is sent before 'connected', so `heard` finds it among the frames that have already
    // come.
    return { first, token: String((await first.heard('paired')).token) };
  };
  return { bridge, port, events, plugin, pending, pair };
}

test('a plugin is allowed once and comes back with its token, taking the place of the one before', async () => {
  const { bridge, events, plugin, pair } = await openBridge();
  const { first, token } = await pair();
  // 32 random bytes, written as two hex digits each.
  expect(token).toMatch(/^[\da-f]{64}$/);
  expect(first.frames.map(({ type }) => type)).toEqual(['pairing-required', 'paired', 'connected']);
  // The mask removes the file type from the mode and leaves the permissions: 0o100600 becomes
  // '600'.
  const modeOf = async (path: string) => ((await stat(home.at(path))).mode & 0o777).toString(8);
  expect([await modeOf(PAIRING), await modeOf('.loom-desk')]).toEqual(['600', '700']);
  expect(await home.json(PAIRING)).toMatchObject({ token, name: 'Harbour' });

  const second = plugin('https://www.figma.com');
  await second.greet({ name: 'Quay', fileKey: 'b2', token });
  await second.heard('connected');
  // A single frame, 'connected': the stored token spares the plugin the pairing.
  expect(second.frames).toHaveLength(1);
  expect(await first.ended()).toEqual({ code: 4000, reason: 'Replaced by a newer connection' });
  // Leaves out the key, so the bridge keeps 'b2' from the greeting while the name changes.
  second.send({ type: 'state', name: 'Quay 2', selection: [{ name: 'Card' }] });
  await vi.waitFor(async () =>
    expect(await bridge.status()).toEqual({
      running: true,
      paired: true,
      connected: true,
      fileName: 'Quay 2',
      fileKey: 'b2',
      selection: [{ name: 'Card' }],
      pendingRequest: null,
      error: null,
    }),
  );
  second.leave();
  await vi.waitFor(() => expect(events.at(-1)).toEqual({ type: 'disconnected' }));
  // Only one 'disconnected': when the first plugin's socket closed, the second was already active,
  // so that close was passed over.
  expect(events.map(({ type }) => type)).toEqual([
    'pairing-request',
    'connected',
    'connected',
    'state',
    'disconnected',
  ]);
});

test('a plugin that is allowed beside another one does not take over its file', async () => {
  const { bridge, plugin, pending, pair } = await openBridge();
  const { first } = await pair();
  // Needed although the greeting held the same key: a plugin that is let in by the user starts
  // without a file, and only a later state fills it in.
  first.send({ type: 'state', name: 'Harbour', fileKey: 'a1', selection: [{ name: 'Card' }] });
  await vi.waitFor(async () => expect((await bridge.status()).fileKey).toBe('a1'));
  const second = plugin();
  await second.greet({ name: 'Quay', fileKey: 'b2' });
  await second.heard('pairing-required');
  await bridge.respondToPairing((await pending())?.id ?? '', true);
  // The first plugin's 'a1' must not be shown for the second. The second's own file stays unknown
  // as well until it sends a state.
  expect(await bridge.status()).toMatchObject({ connected: true, fileName: null, fileKey: null, selection: [] });
});

test('a plugin that comes again while the user is asked keeps the request', async () => {
  const { bridge, plugin, pending } = await openBridge();
  const first = plugin();
  await first.greet();
  await first.heard('pairing-required');
  const request = await pending();
  // 8 random bytes make 16 hex digits; a greeting without a name is shown as 'Figma file'.
  expect(request).toEqual({ id: expect.stringMatching(/^[\da-f]{16}$/), name: 'Figma file' });
  const id = request?.id ?? '';

  const again = plugin();
  // Nothing is paired yet, so no token can match and the plugin has to ask like a new one.
  await again.greet({ name: 'Harbour', token: 'no longer valid' });
  expect(await first.ended()).toEqual({ code: 4002, reason: 'Superseded by a newer pairing request' });
  // The id stays, so an answer to the question already on the screen still fits; the name is that
  // of the newer plugin.
  expect(await pending()).toEqual({ id, name: 'Harbour' });
  // A wrong id leaves the request pending, which is why it can still be denied below.
  await expect(bridge.respondToPairing('another', true)).rejects.toThrow('No matching pairing request is pending');

  await bridge.respondToPairing(id, false);
  expect(await again.ended()).toEqual({ code: 4002, reason: 'Pairing denied' });
  expect(again.frames.map(({ type }) => type)).toEqual(['pairing-required', 'denied']);

  const third = plugin();
  await third.greet();
  await third.heard('pairing-required');
  const withdrawn = (await pending())?.id ?? '';
  // Leaving withdraws the request: the id was valid a moment ago, but allowing it now must pair
  // nobody.
  third.leave();
  await vi.waitFor(async () => expect(await pending()).toBeNull());
  await expect(bridge.respondToPairing(withdrawn, true)).rejects.toThrow('No matching pairing request is pending');
  expect((await bridge.status()).paired).toBe(false);
});

test('a program that takes the place of the one on the screen is not let in with it', async () => {
  const { bridge, plugin, pending } = await openBridge();
  const designers = plugin('null');
  await designers.greet({ name: 'Harbour' });
  await designers.heard('pairing-required');
  // `pendingAsker` is 1 here and stands for the program that the user has seen.
  const { pendingRequest, pendingAsker } = await bridge.status();
  const foreign = plugin('null');
  // The same name and the same request id: only the count, now 2, tells the two programs apart.
  await foreign.greet({ name: 'Harbour' });
  await foreign.heard('pairing-required');

  const id = pendingRequest?.id ?? '';
  // 1 is not 2, so permission is refused before anything changes, and the request remains for a
  // new answer.
  await expect(bridge.respondToPairing(id, true, pendingAsker)).rejects.toThrow('a second program has asked');
  expect(await bridge.status()).toMatchObject({ paired: false, connected: false, pendingRequest, pendingAsker: 2 });
  // A denial goes through with the outdated count, since it lets nobody in; it reaches the program
  // that asked last.
  await bridge.respondToPairing(id, false, pendingAsker);
  expect(await foreign.ended()).toEqual({ code: 4002, reason: 'Pairing denied' });
  expect(await pending()).toBeNull();
});

test('what is large counts only from a plugin that was let in, and names stay short', async () => {
  const { bridge, plugin, pending, pair } = await openBridge();
  const guest = plugin('null');
  // 2 MiB, above the 1 MiB that a plugin may send before it is active.
  const large = 'x'.repeat(2 * 1024 * 1024);
  // Dropped before it is read, so it does not use up the one greeting that a connection has; the
  // next one counts.
  await guest.greet({ name: large });
  await guest.greet({ name: 'x'.repeat(5000) });
  await guest.heard('pairing-required');
  expect((await pending())?.name).toHaveLength(200);
  guest.leave();
  await vi.waitFor(async () => expect(await pending()).toBeNull());

  const { first } = await pair();
  // The same size passes as an answer, because this plugin is active.
  first.answers['get-screenshot'] = large;
  expect(await bridge.call('get-screenshot')).toHaveLength(large.length);
});

test('web pages are turned away, and so is a token that is too short to be one', async () => {
  const { plugin } = await openBridge();
  // A foreign host, a host that merely begins with the right name, and the right host without TLS.
  for (const origin of ['https://example.com', 'https://figma.com.example.com', 'http://www.figma.com']) {
    expect(await plugin(origin).ended()).toEqual({ code: 4003, reason: 'Origin not allowed' });
  }
  // The guest sends just what is stored and still has to pair: 31 characters are too few for the
  // stored token to count.
  const token = 'f'.repeat(31);
  await home.lay({ [PAIRING]: { token } });
  // The origin is compared without regard to case, so this one is let through to the greeting.
  const guest = plugin('HTTPS://FIGMA.COM');
  await guest.greet({ token });
  await guest.heard('pairing-required');
});

test('answers count only from the plugin that was asked', async () => {
  const { bridge, plugin, pair } = await openBridge();
  await expect(bridge.call('get-variables')).rejects.toThrow('The Corvalen Figma plugin is not connected.');
  const { first } = await pair();
  const stranger = plugin();
  await stranger.greet();
  await stranger.heard('pairing-required');

  // Without a prepared answer the request stays open, and the test can reply to it by hand.
  delete first.answers['get-variables'];
  const asked = bridge.call('get-variables');
  // Still the first id: the call that failed above was turned away before it got one.
  expect(await first.heard('request')).toEqual({ type: 'request', id: 'c1', method: 'get-variables', params: {} });
  // The id is right but the socket is not, so the request stays open.
  stranger.send({ type: 'response', id: 'c1', result: 'forged' });
  stranger.send({ type: 'state', name: 'Forged' });
  first.send('no JSON');
  // The stranger's frames have been read once it is gone.
  stranger.leave();
  // Only now is it certain that the forged answer came before the real one.
  await stranger.ended();
  first.send({ type: 'response', id: 'c1', result: { a: 1 } });
  expect(await asked).toEqual({ a: 1 });
  expect((await bridge.status()).fileName).toBeNull();

  first.answers['get-screenshot'] = new Error('Nothing is selected');
  await expect(bridge.call('get-screenshot')).rejects.toThrow('Nothing is selected');
  // 20 ms are rounded to whole seconds in the message, hence '0s'.
  await expect(bridge.call('get-variables', {}, 20)).rejects.toThrow(
    'Figma plugin did not respond to "get-variables" within 0s',
  );
  // The expectation is attached before `unpair` rejects the call, so the rejection never goes
  // unhandled.
  const unanswered = expect(bridge.call('get-variables')).rejects.toThrow('Figma plugin disconnected');
  await bridge.unpair();
  await unanswered;
  expect(await first.ended()).toEqual({ code: 4001, reason: 'Unpaired' });
  expect(await bridge.status()).toMatchObject({ paired: false, connected: false });
});

test('a port that another program holds is tried for five seconds, and again at the next start', async () => {
  // Port 0 lets the system pick one that is free, which the bridge is then told to use.
  const holder = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => holder.once('listening', resolve));
  onTestFinished(() => void holder.close());
  const { port } = holder.address() as { port: number };
  const bridge = new FigmaPluginBridge();
  onTestFinished(() => bridge.stop());
  const timers = vi.spyOn(globalThis, 'setTimeout');
  onTestFinished(() => timers.mockRestore());
  // Counts the bridge's retries by their delay of 250 ms; other timers have to use a different
  // one.
  const retries = () => timers.mock.calls.filter(([, delay]) => delay === 250).length;
  bridge.start(undefined, port);
  // 20 retries of 250 ms take five seconds, which is more than `waitFor` allows unless told
  // otherwise.
  await vi.waitFor(() => expect(retries()).toBe(20), 30_000);
  // Longer than one delay, so the last attempt has failed as well before the port is freed.
  await wait(400);
  await new Promise((resolve) => holder.close(resolve));
  // Again longer than 250 ms: one more retry would now get the port and show up as running.
  await wait(300);
  expect(await bridge.status()).toMatchObject({ running: false, error: `Port ${port} is already in use` });
  expect(retries()).toBe(20);
  // Without arguments the earlier port is kept, and the count of retries begins anew.
  bridge.start();
  await vi.waitFor(async () => expect(await bridge.status()).toMatchObject({ running: true, error: null }));
});
