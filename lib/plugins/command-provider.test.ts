import { expect, test, vi } from 'vitest';
import { saved, startPlugins } from '../../e2e/harness/plugins.ts';
import { resolvePluginAIProvider } from './ai-providers.ts';
import { startPluginAIProviderCommandStream } from './command-provider.ts';
import { setPluginEnabled } from './installed-plugins.ts';

const ID = 'plugin:lab:run';

/** A plugin whose provider is a program, given as its source text. */
async function useProgram(source: string, command = 'node') {
  const request = { command, args: ['--input-type=module', '--eval', source], env: { KEY: saved('key') } };
  const aiProviders = [
    { id: 'run', name: 'Run', type: 'command', request },
    {
      id: 'open',
      name: 'Open',
      type: 'openai',
      baseUrl: `http://${saved('host')}`,
      headers: { 'X-Key': saved('key'), 'X-None': saved('none') },
    },
  ];
  const plugin = { id: 'lab', name: 'Lab', aiProviders, config: [{ key: 'key', type: 'password' }] };
  const settings = { pluginsEnabled: { lab: true }, pluginConfigs: { lab: { key: 's3cret', host: 'models.local' } } };
  const home = await startPlugins({ lab: plugin }, settings);
  return home.at('.loom-desk/plugins/lab');
}

/** Everything that a stream reports, in order. */
async function run(request: Record<string, unknown> = {}, signal?: AbortSignal) {
  const heard: string[][] = [];
  const { promise: done, resolve } = Promise.withResolvers<void>();
  const child = await startPluginAIProviderCommandStream(
    ID,
    request,
    {
      onChunk: (text) => heard.push(['chunk', text]),
      onError: (message) => heard.push(['error', message]),
      onDone: () => {
        heard.push(['done']);
        resolve();
      },
    },
    signal,
  );
  return { heard, done, child };
}

const quiet = () => vi.spyOn(console, 'error').mockImplementation(() => {});

test('a program gets the question on its input, and what it needs to know in its environment', async () => {
  const folder = await useProgram(`
    import { text } from 'node:stream/consumers';
    const { CORVALEN_AI_PROVIDER_ID, CORVALEN_AI_MODEL, KEY } = process.env;
    console.log(JSON.stringify([await text(process.stdin), CORVALEN_AI_PROVIDER_ID, CORVALEN_AI_MODEL, KEY, process.cwd()]));`);
  const { heard, done } = await run({ model: 'm', messages: [] });
  await done;
  const question = {
    protocol: 'corvalen.ai-provider.v1',
    provider: { id: ID, pluginId: 'lab', pluginProviderId: 'run', type: 'command' },
    config: { key: 's3cret', host: 'models.local' },
    request: { model: 'm', messages: [] },
  };
  expect(JSON.parse(heard[0]?.[1] ?? '')).toEqual([JSON.stringify(question), ID, 'm', 's3cret', folder]);
});

test.each([
  [
    'cuts a character in two',
    `process.stdout.write(Buffer.from([0xe2, 0x82])); setTimeout(() => process.stdout.write(Buffer.from([0xac])), 50)`,
    [['chunk', '€'], ['done']],
  ],
  ['reads nothing of a long question', 'process.exit(0)', [['done']]],
  ['fails without a word', 'process.exit(3)', [['error', 'process exited with code 3'], ['done']]],
  ['fails with a word', `console.error('No s3cret left'); process.exit(3)`, [['error', 'No ••• left'], ['done']]],
  [
    'is killed from outside',
    `process.kill(process.pid, 'SIGKILL')`,
    [['error', 'process was ended by SIGKILL'], ['done']],
  ],
])('a program that %s', async (_, source, expected) => {
  const log = quiet();
  await useProgram(source);
  const { heard, done } = await run({ system: 'x'.repeat(1024 * 1024) });
  await done;
  expect(heard).toEqual(expected);
  expect(log.mock.calls).toEqual(source.includes('console.error') ? [[`[plugin-ai:${ID}]`, 'No ••• left']] : []);
});

test('a program that is stopped from here ends without an error; one that is missing says so', async () => {
  await useProgram(`console.log('on'); setInterval(() => {}, 1000)`);
  const stopping = new AbortController();
  const { heard, done, child } = await run({}, stopping.signal);
  await vi.waitFor(() => expect(heard).toEqual([['chunk', 'on\n']]));
  stopping.abort();
  await done;
  expect([heard.slice(1), child.signalCode]).toEqual([[['done']], 'SIGTERM']);

  await useProgram('', 'no-such-program');
  const missing = await run();
  await missing.done;
  expect(missing.heard).toEqual([['error', 'AI provider process failed: spawn no-such-program ENOENT'], ['done']]);
});

test('a provider is found with the saved values filled in, or the reason is told', async () => {
  await useProgram('');
  const { baseUrl, headers } = (await resolvePluginAIProvider('plugin:lab:open')) ?? {};
  expect([baseUrl, headers]).toEqual(['http://models.local', { 'x-key': 's3cret' }]);
  for (const id of ['openai', 'plugin:lab', 'plugin::open', 'plugin:lab:open:x']) {
    expect(await resolvePluginAIProvider(id)).toBeNull();
  }
  await expect(resolvePluginAIProvider('plugin:other:x')).rejects.toThrow('Unknown plugin "other"');
  await expect(resolvePluginAIProvider('plugin:lab:x')).rejects.toThrow(
    'Plugin "lab" does not provide AI provider "x"',
  );
  const start = (id: string) => startPluginAIProviderCommandStream(id, {}, { onChunk() {}, onError() {}, onDone() {} });
  await expect(start('plugin:lab')).rejects.toThrow('Unknown AI provider "plugin:lab"');
  await expect(start('plugin:lab:open')).rejects.toThrow('AI provider "plugin:lab:open" is not a command provider');
  await setPluginEnabled('lab', false);
  await expect(resolvePluginAIProvider('plugin:lab:open')).rejects.toThrow('Plugin "lab" is not enabled');
});
