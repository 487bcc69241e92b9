/*
 * Exercises the account connection over real local HTTP, from sign-in to the reading of designs,
 * variables and pictures. signedOut starts a tool server and a callback on a free port, and puts a
 * plain fetch in the place of the system browser. Tests steer the server through its switches and
 * prepared answers, then look at results, stored settings and recorded calls. Within a test the
 * steps build on each other, since tokens and switches stay as the step before left them.
 */
import { createServer } from 'node:net';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freePort } from '../../e2e/harness/ports.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { FigmaToolServer } from '../../stand-ins/figma-tools.ts';
import { readSettings } from '../settings/settings-store.ts';
import { AuthCallback } from './auth-callback.ts';
import { FigmaMcpAuthProvider } from './auth-provider.ts';
import { figmaAccount } from './figma-account.ts';

beforeEach(async () => {
  // Tokens are kept in the settings, so a test needs a home of its own to begin signed out.
  await freshHome();
  // The library advises to keep more of each token than the settings hold.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
});

/**
 * The wait is long enough for a sign-in that works; a test that lets it run out passes a shorter
 * one.
 */
async function signedOut({ codeWait = 10_000 } = {}) {
  const server = await new FigmaToolServer().start();
  // Registered as soon as the server runs, so it is stopped even if a later step of the setup
  // fails.
  onTestFinished(() => server.stop());
  const port = await freePort();
  const callback = new AuthCallback(port);
  onTestFinished(() => callback.stopServer());
  // Handing over the server's own client keeps the environment, the user folder and the control
  // plane out of these tests.
  const clientInfo = async () => ({ clientId: server.clientId });
  /** The system browser, in which the user agrees. */
  const openAddress = vi.fn(async (address: string) => void fetch(address));
  const means = { callback, clientInfo, openAddress };
  // What is known of one server doesn't hold for the next.
  await new FigmaMcpAuthProvider(means).invalidateCredentials('all');
  const account = figmaAccount({ ...means, serverUrl: `${server.address}/mcp`, codeWait });
  return { server, account, openAddress, port, clientInfo };
}

const LINK = 'https://www.figma.com/design/a1/Harbour';
const EXPIRED = 'Figma authentication expired. Please reconnect your Figma account in Settings.';

test('one sign-in lasts: an expired token is renewed without the browser', async () => {
  const { server, account, openAddress } = await signedOut();
  // Tokens issued from here on have already expired when they are next used.
  server.lifetime = 0;
  expect(await account.isConnected()).toBe(false);
  expect(await account.connect()).toEqual({ connected: true });
  expect(await account.isConnected()).toBe(true);
  // Kept to show below that the renewal stored another token.
  const { figmaMcpAccessToken: expired } = await readSettings();

  // Both find the token expired, and the server takes each refresh token once.
  expect(await Promise.all([account.ask('whoami', {}), account.ask('whoami', {})])).toEqual([
    'Mara Lind, Full seat',
    'Mara Lind, Full seat',
  ]);
  expect((await readSettings()).figmaMcpAccessToken).not.toBe(expired);
  expect(await account.isConnected()).toBe(true);
  // Still the one opening from connect: neither the renewal nor the two questions needed the
  // browser.
  expect(openAddress).toHaveBeenCalledTimes(1);

  expect(await account.disconnect()).toEqual({ connected: false });
  // Signing out leaves both fields in the settings as empty strings.
  expect(await readSettings()).toEqual({ figmaMcpAccessToken: '', figmaMcpRefreshToken: '' });
  await account.connect();
  // With no refresh token left, connecting has to go through the browser again.
  expect(openAddress).toHaveBeenCalledTimes(2);
});

test('an account that can’t be renewed says so, and opens no browser in the middle of other work', async () => {
  const { server, account, openAddress } = await signedOut();
  server.lifetime = 0;
  await account.connect();
  // Closed only after the sign-in, so there are stored tokens whose renewal can fail.
  server.isAccountClosed = true;
  await expect(account.ask('whoami', {})).rejects.toThrow(EXPIRED);
  expect(openAddress).toHaveBeenCalledTimes(1);
  // Connected means that the provider still has tokens to offer; after the failed renewal it has
  // none.
  expect(await account.isConnected()).toBe(false);
});

test('a refusal ends the sign-in at once, and only its own browser page can end it', async () => {
  // The short wait is for the sign-in further down that never gets a code.
  const { server, account, openAddress, port } = await signedOut({ codeWait: 500 });
  // Gives status and heading, with undefined where a page has no h1, as for the 404 below.
  const headingOf = async (response: Response) => [response.status, /<h1>(.*)<\/h1>/.exec(await response.text())?.[1]];
  const page = async (path: string) => headingOf(await fetch(`http://127.0.0.1:${port}${path}`));
  const invalid = [400, 'Invalid callback'];
  const pages: unknown[] = [];
  // Runs while connect is waiting, which is when requests from elsewhere could do harm.
  openAddress.mockImplementation(async (address) => {
    // Any program on this machine can send these.
    for (const foreign of ['code=stolen', 'error=access_denied', 'code=stolen&state=guess']) {
      // A code without a state, an error without one and a code with a wrong one: each is turned
      // away and must leave the sign-in waiting.
      expect(await page(`/callback?${foreign}`)).toEqual(invalid);
    }
    // The browser's page waits for the exchange, and the exchange for this.
    void fetch(address).then(async (response) => pages.push(await headingOf(response)));
  });
  server.isRefusing = true;
  // Had the refusal gone unnoticed, the 500 ms would have run out and the message would speak of a
  // timeout.
  await expect(account.connect()).rejects.toThrow('Figma isn’t connected: access was refused in the browser.');
  expect(await account.isConnected()).toBe(false);
  server.isRefusing = false;
  // The same account object connects now, so the refused try has left nothing behind that blocks
  // it.
  expect(await account.connect()).toEqual({ connected: true });
  // The pages are fetched without being awaited, so they may arrive after connect has settled.
  await vi.waitFor(() =>
    expect(pages).toEqual([
      [200, 'Authentication failed'],
      [200, 'Connected to Figma!'],
    ]),
  );
  // The callback server still runs after a sign-in, but with none pending even a code is invalid.
  expect(await page('/callback?code=nobody-waits')).toEqual(invalid);
  expect(await page('/')).toEqual([404, undefined]);

  await account.disconnect();
  // The browser delivers a code this time, but the exchange yields no tokens. The page has to
  // report that outcome, not the arrival of the code.
  server.isTokenless = true;
  await expect(account.connect()).rejects.toThrow();
  await vi.waitFor(() => expect(pages.at(-1)).toEqual([200, 'Authentication failed']));
  // A browser in which nothing happens: no code arrives, and the wait runs out.
  openAddress.mockImplementation(async () => {});
  await expect(account.connect()).rejects.toThrow('Figma authentication timed out (2 minutes)');
  // Left without await so that the second sign-in starts while it is pending. allSettled also
  // takes in the second one's own timeout, which would otherwise fail the test.
  const first = account.connect();
  const [replaced] = await Promise.allSettled([first, account.connect()]);
  expect(replaced).toMatchObject({
    status: 'rejected',
    reason: { message: expect.stringMatching(/^Another sign-in/) },
  });
});

test('a try without a network says so at once, and doesn’t spoil the next one', async () => {
  // Two servers: the first holds the tools, the second is where the first says to sign in.
  const [{ server, account, openAddress }, { server: signIn }] = [await signedOut(), await signedOut()];
  server.on('GET', /oauth-protected-resource/, () => ({
    body: { resource: `${server.address}/mcp`, authorization_servers: [signIn.address] },
  }));
  server.mood = { kind: 'refusing', answer: { status: 0 } };
  await expect(account.connect()).rejects.toThrow('Figma doesn’t say where to sign in.');
  // Without knowing where to sign in there is no page to open.
  expect(openAddress).not.toHaveBeenCalled();

  server.mood = { kind: 'normal' };
  await account.connect();
  // The second server's address shows that the metadata counted this time, and not a guess left
  // from the failed try.
  expect(openAddress).toHaveBeenCalledWith(expect.stringContaining(signIn.address));
});

test('without a client or a free port, a sentence says what is in the way', async () => {
  const { server, openAddress, port, clientInfo } = await signedOut();
  const serverUrl = `${server.address}/mcp`;
  // It has no callback of its own, but the missing client ends connect before any port is opened.
  const none = figmaAccount({ openAddress, serverUrl, clientInfo: async () => null });
  await expect(none.connect()).rejects.toThrow(/^Figma account connection is not available in this build\./);
  await expect(none.extractVariables(LINK)).rejects.toThrow(/^Figma account connection is not available/);

  const holder = createServer().listen(port, '127.0.0.1');
  // listen returns before the port is taken; without this wait the account could get it first.
  await new Promise((resolve) => holder.once('listening', resolve));
  const account = figmaAccount({ openAddress, serverUrl, clientInfo, callback: new AuthCallback(port) });
  await expect(account.connect()).rejects.toThrow(`port ${port} is in use by another program`);
  await new Promise((resolve) => holder.close(resolve));
  // The same account succeeds once the port is free, so a failed start isn't remembered.
  expect(await account.connect()).toEqual({ connected: true });
  // This callback isn't the one that signedOut cleans up; disconnecting is what stops its server.
  await account.disconnect();
});

test('designs, variables and pictures come as the plugin’s do, and the server’s refusals as failures', async () => {
  const { server, account } = await signedOut();
  await account.connect();
  expect(await account.extractDesign(`${LINK}?node-id=12-34`)).toMatchObject({
    url: `${LINK}?node-id=12-34`,
    colors: [{ hex: '#0a5cd6' }],
    spacingValues: [16],
  });
  // 0-1 is the page itself, so its outline is read first and then the frame found in it, 12:34.
  expect(await account.extractVariables(`${LINK}?node-id=0-1`)).toEqual({
    'color/primary': { value: '#0a5cd6', resolvedType: 'COLOR' },
    'space/small': { value: '8px', resolvedType: 'FLOAT' },
  });
  expect(await account.screenshot(LINK)).toEqual({ text: '', screenshot: 'iVBORw0KGgo=' });
  // The list is complete and in order. Hyphens from the links have become colons, and a link
  // without a node sends an empty id.
  expect(server.calls).toEqual([
    {
      name: 'get_design_context',
      arguments: { fileKey: 'a1', nodeId: '12:34', clientFrameworks: 'react', clientLanguages: 'typescript,css' },
    },
    { name: 'get_metadata', arguments: { fileKey: 'a1', nodeId: '0:1' } },
    { name: 'get_variable_defs', arguments: { fileKey: 'a1', nodeId: '12:34' } },
    { name: 'get_screenshot', arguments: { fileKey: 'a1', nodeId: '' } },
  ]);

  const refusal = { isError: true, content: [{ type: 'text', text: 'Error: you do not have access to this file' }] };
  for (const tool of ['get_design_context', 'get_metadata', 'get_screenshot', 'whoami']) server.answers[tool] = refusal;
  // The methods are taken off the account and called alone, so they must not depend on "this".
  for (const read of [account.extractDesign, account.extractVariables, account.screenshot]) {
    await expect(read(LINK)).rejects.toThrow('Error: you do not have access to this file');
  }
  await expect(account.ask('whoami', {})).rejects.toThrow('Error: you do not have access to this file');
  // A refusal without any words still has to fail with a sentence.
  server.answers.create_new_file = { isError: true, content: [] };
  await expect(account.ask('create_new_file', {})).rejects.toThrow('gave no reason');
  const text = (words: string) => ({ content: [{ type: 'text', text: words }] });
  // Logo lies inside Cover, so only Cover is to be asked about; the section around them is looked
  // through, not asked.
  const cover = '<frame id="1:1" name="Cover"><frame id="1:2" name="Logo" /></frame>';
  server.answers.get_metadata = text(
    `<canvas id="0:1"><section id="2:1">${cover}</section><frame id="3:1" /></canvas>`,
  );
  server.answers.get_variable_defs = text('{}');
  // Forgets the earlier calls, so that the next list holds those of this extraction alone.
  server.calls.length = 0;
  await expect(account.extractVariables(LINK)).rejects.toThrow(/^No variables found.*“Cover”, 3:1\. Copy the link/);
  expect(server.calls.map((call) => call.arguments.nodeId)).toEqual(['0:1', '1:1', '3:1']);
  server.answers.get_metadata = text('Nothing here');
  await expect(account.extractVariables(LINK)).rejects.toThrow('Could not find any nodes in this Figma file.');
  await expect(account.screenshot('figma.com/design/a1/')).rejects.toThrow('Invalid URL');
});
