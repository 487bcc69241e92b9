import { spawn } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import {
  homeWithPlugins,
  pluginFile,
  pluginWithServer,
  runningServers,
  saved,
  startPlugins,
  TOOL_SERVER,
} from '../../e2e/harness/plugins.ts';
import { listPluginAIProviders } from './ai-providers.ts';
import {
  initializePlugins,
  listPlugins,
  reloadPlugins,
  setPluginConfig,
  setPluginEnabled,
  shutdownPlugins,
} from './installed-plugins.ts';
import { aggregateEnabledTools, callPluginTool, toolsForRun } from './plugin-tools.ts';

/** A busy machine is slow to start and to end processes. */
const PATIENTLY = { timeout: 30_000 };

/** Keeps out of the test's output what is logged on purpose. */
const quiet = () => ['warn', 'error'].map((level) => vi.spyOn(console, level as 'warn').mockImplementation(() => {}));

/** What a tool of the stand-in says. */
async function ask(tool: string, input = {}) {
  const { content } = await callPluginTool(tool, input);
  return JSON.parse((content as { text: string }[])[0]?.text ?? '');
}

const state = async () =>
  (await listPlugins()).map(({ id, enabled, connected, error }) => ({ id, enabled, connected, error }));

test('the agent gets the tools of a plugin, and its server the values that its form shows', async () => {
  const env = { KEY: `k=${saved('token')}`, FLAG: saved('flag'), NONE: `<${saved('constructor')}>`, FORCE_COLOR: '3' };
  const config = [{ key: 'token', default: 't0' }, { key: 'flag', type: 'boolean', default: 'true' }, null];
  await startPlugins({ any: { ...pluginWithServer('acme', '', env), name: 'Acme', config } });
  expect(aggregateEnabledTools()).toEqual([]);
  await setPluginEnabled('acme', true);
  expect(aggregateEnabledTools()).toEqual([
    {
      name: 'acme__echo',
      description: '[Acme] Says it again',
      input_schema: { type: 'object', properties: { words: {} } },
    },
    { name: 'acme__a__b', description: '[Acme] a__b', input_schema: { type: 'object' } },
  ]);
  expect(await ask('acme__a__b', { words: 1 })).toEqual({ name: 'a__b', input: { words: 1 } });
  expect(await ask('acme__env')).toMatchObject({ KEY: 'k=t0', FLAG: 'true', NONE: '<>', FORCE_COLOR: '3' });

  // A server that answers with data alone.
  expect(await ask('acme__data')).toEqual({ free: 3 });

  const stopping = new AbortController();
  const waiting = callPluginTool('acme__wait', {}, stopping.signal);
  setTimeout(() => stopping.abort(), 50);
  await expect(waiting).rejects.toThrow('aborted');

  await setPluginConfig('acme', { token: 'x1', flag: false });
  expect(await ask('acme__env')).toMatchObject({ KEY: 'k=x1', FLAG: 'false' });

  await setPluginEnabled('acme', false);
  await expect(ask('acme__echo')).rejects.toThrow('Plugin "acme" is not connected');
  await expect(ask('other__echo')).rejects.toThrow('Unknown plugin "other"');
  await expect(ask('echo')).rejects.toThrow('(got "echo")');
});

test('a call reaches the plugin whose id holds the separator, or what no model takes in a name', async () => {
  const long = `@acme/${'tokens-'.repeat(10)}`;
  const ids = ['my__kit', 'my__kit__pro', 'com.acme', long];
  await startPlugins(Object.fromEntries(ids.map((id, at) => [at, pluginWithServer(id)])), {
    pluginsEnabled: Object.fromEntries(ids.map((id) => [id, true])),
  });
  const names = aggregateEnabledTools().map(({ name }) => name);
  expect(names.filter((name) => !/^[\w-]{1,64}$/.test(name))).toEqual([]);
  expect(names).toContain('com_acme__a__b');
  expect(await ask('com_acme__a__b')).toMatchObject({ name: 'a__b' });
  expect(await ask(names.findLast((name) => name.endsWith('__echo')) ?? '')).toMatchObject({ name: 'echo' });
  expect(await ask('my__kit__a__b')).toMatchObject({ name: 'a__b' });
  expect(await ask('my__kit__pro__echo')).toMatchObject({ name: 'echo' });
});

test('a server that ends at once leaves its plugin on, with the reason and without its secrets', async () => {
  const [, log] = quiet();
  const manifest = {
    ...pluginWithServer('acme', 'broken', { KEY: saved('token') }),
    config: [{ key: 'token', type: 'password' }],
  };
  const home = await startPlugins({ acme: manifest }, { pluginConfigs: { acme: { token: 's3cret' } } });
  const failed = {
    id: 'acme',
    enabled: true,
    connected: false,
    error: "The plugin's server ended with exit code 3: The key ••• is not valid",
  };
  expect((await setPluginEnabled('acme', true))[0]).toMatchObject(failed);
  expect(log?.mock.calls).toEqual([['[plugin:acme]', 'The key ••• is not valid']]);

  await home.lay({ [pluginFile('acme')]: pluginWithServer('acme') });
  await setPluginConfig('acme', { token: 'other' });
  expect(await state(), 'not tried again').toEqual([failed]);
  await setPluginEnabled('acme', false);
  expect(await state()).toEqual([{ ...failed, enabled: false }]);
});

test('a server that stops by itself is no longer connected, until the agent needs it', async () => {
  quiet();
  const home = await homeWithPlugins({}, { pluginsEnabled: { acme: true } });
  const server = home.at('.loom-desk/plugins/acme/server.mjs');
  await home.lay({
    [pluginFile('acme')]: { id: 'acme', name: 'acme', server: { command: 'node', args: ['server.mjs'] } },
    [pluginFile('acme', 'server.mjs')]: `import ${JSON.stringify(TOOL_SERVER)}`,
  });
  await initializePlugins();
  await expect(ask('acme__die')).rejects.toThrow('closed');
  await vi.waitFor(
    async () =>
      expect((await listPlugins())[0]).toMatchObject({
        enabled: true,
        connected: false,
        tools: [],
        error: "The plugin's server ended with exit code 7",
      }),
    PATIENTLY,
  );
  expect((await toolsForRun()).map(({ name }) => name)).toEqual(['acme__echo', 'acme__a__b']);
  expect(await ask('acme__echo')).toMatchObject({ name: 'echo' });
  expect((await listPlugins())[0]).not.toHaveProperty('lost');

  // What it needs has gone meanwhile.
  await rm(server);
  await expect(ask('acme__die')).rejects.toThrow('closed');
  await vi.waitFor(async () => expect((await listPlugins())[0]).toMatchObject({ lost: true }), PATIENTLY);
  expect(await toolsForRun()).toEqual([]);
  expect((await listPlugins())[0]).toMatchObject({ lost: true, error: expect.stringContaining('Cannot find module') });
});

test('what is switched off or read again while a server starts leaves one server for each enabled plugin', async () => {
  const home = await homeWithPlugins({}, { pluginsEnabled: { a: true, b: true } });
  const env = (id: string) => ({ PIDS: home.at('pids'), SLOW_MS: id === 'c' ? '1500' : '0' });
  const ids = ['a', 'b', 'c'];
  await home.lay(Object.fromEntries(ids.map((id) => [pluginFile(id), pluginWithServer(id, '', env(id))])));

  await Promise.all([reloadPlugins(), reloadPlugins(), reloadPlugins()]);
  expect(await runningServers(home)).toHaveLength(2);

  const started = setPluginEnabled('c', true);
  await vi.waitFor(async () => expect(await runningServers(home)).toHaveLength(3), PATIENTLY);
  expect((await listPlugins())[2]).toMatchObject({ enabled: true, connected: false, starting: true });
  await setPluginEnabled('c', false);
  expect((await started)[2]).toMatchObject({ enabled: false, connected: false });
  expect(await runningServers(home)).toHaveLength(2);

  const again = setPluginEnabled('c', true);
  await reloadPlugins();
  await again;
  expect(await state()).toEqual(ids.map((id) => ({ id, enabled: true, connected: true })));
  expect(await runningServers(home)).toHaveLength(3);

  await shutdownPlugins();
  expect(await runningServers(home)).toEqual([]);
});

test('no server outlives a studio that is killed', async () => {
  const home = await homeWithPlugins({}, { pluginsEnabled: { acme: true } });
  await home.lay({ [pluginFile('acme')]: pluginWithServer('acme', 'stubborn', { PIDS: home.at('pids') }) });
  const program = `import { initializePlugins } from ${JSON.stringify(import.meta.resolve('./installed-plugins.ts'))};
    await initializePlugins();
    console.log('ready');
    setInterval(() => {}, 1000);`;
  const studio = spawn(process.execPath, ['--input-type=module', '--eval', program]);
  await new Promise((resolve) => studio.stdout.once('data', resolve));
  expect(await runningServers(home)).toHaveLength(1);
  studio.kill('SIGKILL');
  await vi.waitFor(async () => expect(await runningServers(home)).toEqual([]), PATIENTLY);
});

test('folders are read leniently, and the last of equal ids counts', async () => {
  const [warn] = quiet();
  const providers = [
    { id: 'local', name: 'Local', type: 'openai' },
    { id: 'half' },
    { id: 'run', name: 'Run', type: 'command' },
  ];
  const home = await startPlugins(
    {
      a: { id: 'same', name: 'First', aiProviders: [] },
      b: { id: 'same', name: 'Last', version: '2', description: 'Models', aiProviders: providers },
      broken: '{',
      empty: { id: 'x', name: 'No server' },
      odd: { id: 'odd', name: 'Odd', aiProviders: [], server: { args: [] } },
    },
    { pluginsEnabled: { same: true, odd: true } },
  );
  await home.lay({ '.loom-desk/plugins/notes.txt': '', '.loom-desk/plugins/bare/readme': '' });
  await initializePlugins();
  expect(await listPlugins()).toMatchObject([
    { id: 'same', name: 'Last', version: '2', enabled: true, connected: true, configFields: [], config: {}, tools: [] },
    { id: 'odd', enabled: true, connected: false, error: expect.stringContaining('"command"') },
  ]);
  expect(await listPluginAIProviders()).toEqual([
    {
      id: 'plugin:same:local',
      name: 'Local',
      description: 'Models',
      type: 'openai',
      pluginId: 'same',
      pluginName: 'Last',
      enabled: true,
      connected: true,
    },
  ]);
  const warnings = warn?.mock.calls.slice(-4).map((words) => words.join(' ').replaceAll(home.root, '~'));
  expect(warnings).toEqual([
    '[plugins] ignoring invalid aiProvider in ~/.loom-desk/plugins/b/plugin.json: missing id, name, or type',
    '[plugins] ignoring command aiProvider "run" in ~/.loom-desk/plugins/b/plugin.json: missing request.command',
    expect.stringMatching(/^\[plugins\] failed to read manifest at .*broken\/plugin.json: .*JSON/),
    '[plugins] manifest at ~/.loom-desk/plugins/empty/plugin.json missing required fields (id, name, and server.command or aiProviders)',
  ]);
});
