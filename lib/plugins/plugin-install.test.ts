import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { pluginFile, pluginWithServer, startPlugins } from '../../e2e/harness/plugins.ts';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { zipOf } from '../../e2e/harness/zip.ts';
import { listPlugins } from './installed-plugins.ts';
import { installPluginDependencies, installPluginFromZip } from './plugin-install.ts';
import { callPluginTool } from './plugin-tools.ts';

/** The plugins folder as it is on the disk, without what the settings keep. */
const installedFiles = (home: Project) => home.files('.loom-desk/plugins');

const versionOf = async () => {
  const { content } = await callPluginTool('acme__env', {});
  return JSON.parse((content as { text: string }[])[0]?.text ?? '').VERSION;
};

const acme = (version: string) => ({ ...pluginWithServer('acme', '', { VERSION: version }), version });
const ON = { pluginsEnabled: { acme: true }, pluginConfigs: { acme: { token: 'x1' } } };

// A folder in memory is another device, to which nothing can be renamed.
test.each(['/tmp', '/dev/shm'].filter(existsSync))(
  'a new version, unpacked in %s, takes the whole place of the old one and keeps what was set',
  async (temporary) => {
    const home = await startPlugins({ acme: acme('1') }, ON);
    await home.lay({ [pluginFile('acme', 'old.js')]: '' });
    vi.stubEnv('TMPDIR', (await freshProject({}, temporary)).root);
    const archive = await zipOf(home.at('download.zip'), {
      'readme.txt': '',
      '__MACOSX/acme/._plugin.json': '',
      'acme-2/plugin.json': acme('2'),
      'acme-2/lib/new.js': '',
    });
    const { installed, plugins } = await installPluginFromZip(archive);
    expect(installed).toEqual({ id: 'acme', name: 'acme' });
    expect(plugins).toMatchObject([{ version: '2', enabled: true, connected: true, config: { token: 'x1' } }]);
    expect(await versionOf()).toBe('2');
    expect(await installedFiles(home)).toEqual(['acme/lib/new.js', 'acme/plugin.json']);
    expect(await readdir(process.env.TMPDIR ?? '')).toEqual([]);
  },
);

const INVALID = 'Zip does not contain a valid plugin.json (with id, name, and server.command or aiProviders).';

test.each<[string, Record<string, string | object>, string]>([
  ['no manifest', { 'a/readme': '', 'b/readme': '' }, INVALID],
  ['two plugins', { 'a/plugin.json': acme('2'), 'b/plugin.json': acme('2') }, INVALID],
  ['an id that leads out of the folder', { 'plugin.json': { ...acme('2'), id: '..' } }, INVALID],
  ['an escape', { 'plugin.json': acme('2'), '../../evil': '' }, 'escapes the extraction directory.'],
  [
    'an id that another folder has',
    { 'plugin.json': { ...acme('2'), id: 'own' } },
    'already installed in the folder "zebra"',
  ],
  [
    'an id that names the folder of another',
    { 'plugin.json': { ...acme('2'), id: 'zebra' } },
    'holds another plugin, "own"',
  ],
])('an archive with %s leaves all as it was', async (_, files, sentence) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const home = await startPlugins({ acme: acme('1'), zebra: { id: 'own', name: 'own', aiProviders: [] } }, ON);
  const before = await installedFiles(home);
  await expect(installPluginFromZip(await zipOf(home.at('a.zip'), files))).rejects.toThrow(sentence);
  expect(await installedFiles(home)).toEqual(before);
  expect(await versionOf()).toBe('1');
});

test('an install that was cut short is undone at the next start', async () => {
  const home = await startPlugins({
    '.installing/earlier/acme': acme('1'),
    '.installing/earlier/done': { ...acme('1'), id: 'done' },
    '.installing/arriving': acme('2'),
    done: { ...acme('2'), id: 'done' },
  });
  expect((await listPlugins()).map(({ id, version }) => [id, version])).toEqual([
    ['acme', '1'],
    ['done', '2'],
  ]);
  expect(await installedFiles(home)).toEqual(['acme/plugin.json', 'done/plugin.json']);
});

test('dependencies are installed while the server rests, which then runs again, whatever came of it', async () => {
  const home = await startPlugins({ acme: acme('1') }, ON);
  await expect(installPluginDependencies('acme')).rejects.toThrow('Plugin "acme" does not include a package.json.');
  const needs = (dependency: string) => ({
    [pluginFile('acme', 'package.json')]: { name: 'acme', dependencies: { near: dependency } },
  });
  await home.lay({
    ...needs('file:./near'),
    [pluginFile('acme', 'near/package.json')]: { name: 'near', version: '1.0.0' },
  });
  expect((await listPlugins())[0]).toMatchObject({ hasPackageJson: true, dependenciesInstalled: false });
  const { plugins } = await installPluginDependencies('acme');
  expect(plugins[0]).toMatchObject({ connected: true, dependenciesInstalled: true });

  await home.lay(needs('file:./missing.tgz'));
  await expect(installPluginDependencies('acme')).rejects.toThrow('npm install failed for "acme": ');
  expect((await listPlugins())[0]).toMatchObject({ connected: true });
});
