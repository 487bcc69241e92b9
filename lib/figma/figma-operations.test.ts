import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { DISCONNECTED_PLUGIN, type FigmaPluginStatus } from '../../common/extensions/figma.ts';
import { freePort } from '../../e2e/harness/ports.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { FigmaPlugin } from '../../stand-ins/figma-plugin.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { type AskUser, askUserWith } from '../permissions/permission.ts';
import { writeSettings } from '../settings/settings-store.ts';
import type { FigmaAccount } from './figma-account.ts';
import { figmaOperations } from './figma-operations.ts';
import { FigmaPluginBridge } from './plugin-bridge.ts';
import { devProxyPluginOps, localPluginOps, type PluginOperations } from './plugin-operations.ts';

// `void` drops the project, so the hook resolves to nothing; Vitest would run a returned function
// as a cleanup.
beforeEach(async () => void (await freshHome()));

interface Standing {
  /** The key of the file that is open in Figma; null where the plugin doesn't know it, none without the plugin. */
  open?: string | null;
  /**
   * 'none' makes `isAvailable` false, 'signed out' makes only `isConnected` false; `requireMcp`
   * words its refusal differently for the two.
   */
  account?: 'none' | 'signed out' | 'signed in';
}

/** Every operation, with what reaches the plugin and the account. */
function standing({ open, account = 'none' }: Standing) {
  // Calls in the order they came, the label first and the arguments after it, as in `['plugin', {
  // nodeId: '1:2' }]`.
  const asked: unknown[][] = [];
  const note =
    (...first: unknown[]) =>
    async (...rest: unknown[]) => {
      asked.push([...first, ...rest]);
      // Enough for a screenshot, whose result is passed on as it is. `extractFigmaDesign` would
      // fail on it, since `inLowerCase` maps over `design.colors`, so only its refusals are tested
      // with these recorders.
      return {} as never;
    };
  // `open` gives three states: undefined spreads `false`, which adds nothing and leaves the plugin
  // disconnected; null gives a connected plugin with neither key nor name; 'a' gives the key 'a'
  // and the name 'Harbour'.
  const status: FigmaPluginStatus = {
    ...DISCONNECTED_PLUGIN,
    ...(open !== undefined && { connected: true, fileKey: open, fileName: open && 'Harbour' }),
  };
  const plugin: PluginOperations = {
    status: async () => status,
    respond: note('respond'),
    unpair: note('unpair'),
    extractVariables: note('plugin'),
    extractDesign: note('plugin'),
    screenshot: note('plugin'),
  };
  const remote: FigmaAccount = {
    isAvailable: async () => account !== 'none',
    isConnected: async () => account === 'signed in',
    connect: note('connect'),
    disconnect: note('disconnect'),
    extractDesign: note('account'),
    extractVariables: note('account'),
    screenshot: note('account'),
    // The answer for a new file repeats the given name before the link, so a name that itself
    // looks like a link comes first in the text.
    ask: async (tool, input) => {
      asked.push(['ask', tool, input]);
      return tool === 'create_new_file' ? `${JSON.stringify(input)}: https://www.figma.com/design/made/New` : '';
    },
  };
  return { operations: figmaOperations(plugin, remote), asked };
}

const link = (key: string) => `https://www.figma.com/design/${key}/Harbour?node-id=1-2`;
const OTHER_FILE =
  'This Figma link points to a different file than the one open in Figma ("Harbour"). Open the linked file in Figma with the Corvalen plugin running and try again.';
const NOT_CONNECTED = /^Figma is not connected\. Open your file/;

// With 'auto', the plugin takes a link to the open file 'a', or to any file while the key is null;
// a link to 'b' goes to a signed-in account and is refused without one. 'plugin' never falls back:
// 'b' is refused even with the account signed in. The account needs a link, so 'auto' without
// plugin and link is refused too. In a branch link the branch's key counts, 'b' and not 'a'. An
// unknown or absent preference still reaches the plugin.
test.each<[string | undefined, Standing, string | undefined, string | RegExp]>([
  // The preference, what is open, the link, and the way taken or the refusal.
  ['off', { open: 'a' }, link('a'), 'Figma integration is turned off in Settings.'],
  ['plugin', { open: 'a' }, link('a'), 'plugin'],
  ['plugin', { open: 'a', account: 'signed in' }, link('b'), OTHER_FILE],
  ['plugin', { account: 'signed in' }, link('a'), NOT_CONNECTED],
  ['mcp', { open: 'a', account: 'signed out' }, link('a'), /^Figma account is not connected\./],
  ['mcp', { open: 'a', account: 'signed in' }, undefined, /^A Figma URL is required when using the Figma account/],
  ['mcp', { open: 'a', account: 'signed in' }, link('a'), 'account'],
  ['auto', { open: 'a', account: 'signed in' }, link('a'), 'plugin'],
  ['auto', { open: 'a', account: 'signed in' }, link('b'), 'account'],
  ['auto', { open: 'a' }, link('b'), OTHER_FILE],
  ['auto', { open: 'a' }, 'https://www.figma.com/design/a/Harbour/branch/b/Night', OTHER_FILE],
  ['auto', { open: null, account: 'signed in' }, link('b'), 'plugin'],
  ['auto', { open: 'a' }, 'see figma.com/design/b/', 'plugin'],
  ['auto', { account: 'signed in' }, undefined, /^No Figma file is connected via the Corvalen plugin\./],
  ['auto', { account: 'signed in' }, link('a'), 'account'],
  ['auto', {}, link('a'), NOT_CONNECTED],
  ['unheard of', { open: 'a' }, undefined, 'plugin'],
  [undefined, { open: 'a' }, '', 'plugin'],
  ['auto', { open: 'a' }, 'https://example.com/design/a', /^Invalid Figma URL\./],
])('preferring "%s" with %o, %s goes to: %s', async (figmaProvider, ways, url, outcome) => {
  await writeSettings({ figmaProvider });
  const { operations, asked } = standing(ways);
  // Not awaited yet, since `rejects` needs the promise itself.
  const asking = operations.figmaScreenshot({ url });
  // An outcome other than the two labels is the expected message: a string has to occur in it, a
  // pattern has to match it.
  if (outcome !== 'plugin' && outcome !== 'account') return expect(asking).rejects.toThrow(outcome);
  await asking;
  expect(asked[0]?.[0]).toBe(outcome);
});

test('a node goes to each way in its own writing, the given one before that of the link', async () => {
  const { operations, asked } = standing({ open: 'a', account: 'signed in' });
  await operations.figmaScreenshot({ url: link('a') });
  await operations.figmaScreenshot({ url: link('a'), nodeId: 'I12-34;56-78' });
  // With neither link nor node, the plugin is called without a node.
  await operations.figmaScreenshot({});
  // 'b' is not the open file, so the account takes this one; 12:34 replaces the link's 1-2 and is
  // written with a hyphen, as links have it.
  await operations.figmaScreenshot({ url: link('b'), nodeId: '12:34' });
  expect(asked).toEqual([
    ['plugin', { nodeId: '1:2' }],
    ['plugin', { nodeId: 'I12:34;56:78' }],
    ['plugin', {}],
    ['account', 'https://www.figma.com/design/b/Harbour?node-id=12-34'],
  ]);
  // An empty id counts as given and is refused, unlike an empty link, which passes as none.
  for (const nodeId of ['', 'x12:34', '12']) {
    await expect(operations.extractFigmaDesign({ nodeId })).rejects.toThrow(
      `Invalid Figma node id "${nodeId}". Expected an id like 12:34.`,
    );
  }
});

test('what only the account can do says what is missing, and works with the integration turned off', async () => {
  // The plugin has 'a' open here, which doesn't help: `accountOnly` looks at the account alone.
  const ask = (account: Standing['account']) => standing({ open: 'a', account }).operations.figmaWhoami();
  await expect(ask('none')).rejects.toThrow(
    'Figma account lookup requires a Figma account connection, which is not available in this build. It is not yet supported by the Corvalen Figma plugin.',
  );
  await expect(ask('signed out')).rejects.toThrow(
    'Figma account lookup requires a connected Figma account. Connect Figma in Settings first.',
  );
  await writeSettings({ figmaProvider: 'off' });
  // Adding a mapping changes the file and so needs the user's consent; the calls refused above
  // never got as far as asking.
  askUserWith(async () => true);
  const { operations, asked } = standing({ open: 'a', account: 'signed in' });
  await operations.figmaAddCodeConnectMap({ url: link('a'), componentPath: 'card.tsx', componentName: 'Card' });
  const code = { clientFrameworks: 'react', clientLanguages: 'typescript,css' };
  const component = { componentPath: 'card.tsx', componentName: 'Card' };
  expect(asked).toEqual([['ask', 'add_code_connect_map', { fileKey: 'a', nodeId: '1:2', ...component, ...code }]]);
  // Both ways are connected, but 'off' leaves none active, so the whole counts as not connected
  // while the parts still report their own state.
  expect(await operations.figmaAuthStatus()).toMatchObject({
    connected: false,
    active: null,
    provider: 'off',
    mcp: { available: true, connected: true },
    plugin: { connected: true, port: 9474 },
  });
});

test('what writes into Figma asks once for each file in a conversation, and reading never', async () => {
  const ask = vi.fn<AskUser>().mockResolvedValue(false);
  askUserWith(ask);
  const { operations, asked } = standing({ open: 'a', account: 'signed in' });
  const conversation = 'one';
  // The parameter hides the constant of the same name, so a call can name another conversation.
  const erase = (fileKey: string, conversation?: string) =>
    operations.figmaUseFigma({ fileKey, code: '', conversation });
  await expect(erase('a', conversation)).rejects.toThrow('did not allow a change to the Figma file "Harbour"');
  await expect(operations.figmaCreateNewFile({ name: 'New', conversation })).rejects.toThrow(
    'the new Figma file "New"',
  );
  // The question comes before the request, so a refusal leaves the account without a call.
  expect(asked).toEqual([]);

  // Drops the two refused questions from the record, so `files` begins with the allowed ones.
  ask.mockClear().mockResolvedValue(true);
  // Asks again, since the refusal above does not settle the matter for 'a'.
  await erase('a', conversation);
  await operations.figmaGenerateDesign({ url: link('a'), html: '', conversation });
  await operations.figmaSendCodeConnectMappings({ url: link('b'), mappings: [], conversation });
  // Permission holds within one conversation, so 'another' has to ask for 'a' anew.
  await erase('a', 'another');
  await operations.figmaGetCodeConnectMap({ url: link('c') });
  await operations.figmaCreateNewFile({ name: 'New', conversation });
  // Not asked: creating the file covers its key 'made', taken from the link in the answer.
  await erase('made', conversation);
  await operations.figmaCreateNewFile({ name: 'figma.com/design/theirs', conversation });
  // A key that stands only in the chosen name is not a file made here, so this change is asked
  // for.
  await erase('theirs', conversation);
  const files = ask.mock.calls.map(([, [permit]]) => permit?.kind === 'figma file' && permit.file);
  const own = 'https://www.figma.com/design/';
  // Six questions for nine calls: the second change to 'a', the read of 'c' and the change to
  // 'made' ask nothing.
  expect(files).toEqual(['"Harbour"', `${own}b`, '"Harbour"', '"New"', '"figma.com/design/theirs"', `${own}theirs`]);
});

test('a design comes from the paired plugin, also through a development server', async () => {
  const port = await freePort();
  const bridge = new FigmaPluginBridge();
  bridge.start(undefined, port);
  onTestFinished(() => bridge.stop());
  const local = localPluginOps(bridge);
  const { operations: none } = standing({});
  // The other methods can be left out, as no request is routed to the account while `isConnected`
  // is false.
  const account = { isAvailable: async () => false, isConnected: async () => false } as FigmaAccount;
  const operations = figmaOperations(local, account);
  const plugin = new FigmaPlugin({ port, origin: 'null' });
  await plugin.greet({ name: 'Harbour' });
  // The bridge stores the request before it sends this frame, so the status read next contains it.
  await plugin.heard('pairing-required');
  const { pendingRequest } = (await operations.figmaAuthStatus()).plugin;
  const answer = await operations.figmaPluginRespond({ requestId: pendingRequest?.id ?? '', allow: true });
  expect(answer).toMatchObject({ paired: true, connected: true, pendingRequest: null });
  expect(await operations.figmaAuthStatus()).toMatchObject({ connected: true, active: 'plugin' });

  // A newly paired plugin has told of no file key yet, hence the fallback `url`.
  const design = await operations.extractFigmaDesign({});
  expect(design).toMatchObject({ name: 'Ticket card', url: 'figma://current-file', colors: [{ hex: '#0a5cd6' }] });
  await expect(none.extractFigmaDesign({})).rejects.toThrow(NOT_CONNECTED);

  // Plays the development server: two routes pass on to the local bridge, the screenshot fails on
  // purpose and variables have no route.
  const server = await new StandInServer()
    .on('GET', '/api/figma-plugin/status', async () => ({ body: await local.status() }))
    .on('POST', '/api/figma-plugin/extract-design', async () => ({ body: await local.extractDesign({}) }))
    .on('POST', '/api/figma-plugin/screenshot', () => ({ status: 500, body: { error: 'Nothing is selected' } }))
    .start();
  onTestFinished(() => server.stop());
  const forwarded = figmaOperations(devProxyPluginOps(server.address), account);
  expect(await forwarded.extractFigmaDesign({ nodeId: '1-2' })).toEqual(design);
  // The route ignores its body, so an equal design says nothing about the node; the recorded
  // request shows '1-2' turned into '1:2'.
  expect(server.received.find(({ method }) => method === 'POST')?.body).toEqual({ nodeId: '1:2' });
  await expect(forwarded.figmaScreenshot({})).rejects.toThrow('Nothing is selected');
  await expect(forwarded.extractFigmaVariables({})).rejects.toThrow('No such route: POST');
});
