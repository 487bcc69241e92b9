/*
 * Installs plugins from zip archives into a project's plugins folder and checks what comes of it
 * in the files, in the listing with its switch and values, and in the running server's own
 * answers. Most cases put a first version in place, switch it on, and then lay a second archive
 * over it. An install either goes through or answers with a question, whose consent string has to
 * come back with the same archive. Further cases cover refused archives, an install that broke off
 * halfway, and npm runs. The plugins and their settings outlast a single call, so the order of
 * steps within a test matters.
 */
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { PluginInstallation } from '../../common/extensions/plugins.ts';
import { pluginFile, pluginWithServer, startPlugins, TOOL_SERVER } from '../../e2e/harness/plugins.ts';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { zipOf } from '../../e2e/harness/zip.ts';
import { listPlugins, setPluginConfig, setPluginEnabled } from './installed-plugins.ts';
import { type InstallChoice, installPluginDependencies, installPluginFromZip } from './plugin-install.ts';
import { callPluginTool } from './plugin-tools.ts';

/** The plugins folder as it is on the disk, without what the settings keep. */
const installedFiles = (home: Project) => home.files('.loom-desk/plugins');

/**
 * Asks the running server for its environment, so it shows which process answers and not merely
 * which manifest lies in the folder. A reply without text makes JSON.parse fail on the empty
 * string, which fails the test instead of yielding undefined.
 */
const versionOf = async () => {
  const { content } = await callPluginTool('acme__env', {});
  return JSON.parse((content as { text: string }[])[0]?.text ?? '').VERSION;
};

/**
 * The version goes both into the server's environment and into the manifest, so that the process
 * and the listing can be checked apart.
 */
const acme = (version: string) => ({ ...pluginWithServer('acme', '', { VERSION: version }), version });
const ON = { pluginsEnabled: { acme: true }, pluginConfigs: { acme: { token: 'x1' } } };

/** Installs what the user has agreed to. */
async function install(archive: string, offer?: InstallChoice['offer']) {
  const answer = await installPluginFromZip(archive, { offer });
  // The consent is a digest of the archive's bytes and of both plugins' identities, so the second
  // call has to pass the same archive and offer. Without a question the first call has already
  // installed.
  const agreed = 'consent' in answer ? await installPluginFromZip(archive, { offer, consent: answer.consent }) : answer;
  return agreed as PluginInstallation;
}

/** As its user leaves a plugin that has just been installed. */
async function switchOn() {
  await setPluginConfig('acme', { token: 'x1' });
  await setPluginEnabled('acme', true);
}

// A folder in memory is another device, to which nothing can be renamed.
test.each(['/tmp', '/dev/shm'].filter(existsSync))(
  'a new version, unpacked in %s, takes the place of the old one and keeps what was set',
  async (temporary) => {
    const home = await startPlugins({});
    await install(await zipOf(home.at('first.zip'), { 'plugin.json': acme('1'), 'old.js': '', 'lib/old.js': '' }));
    await switchOn();
    // Set only after the first install, so that just the update unpacks there. The last check of
    // the test reads this folder again to see that nothing was left in it.
    vi.stubEnv('TMPDIR', (await freshProject({}, temporary)).root);
    // The manifest lies one folder down, beside files that belong to no plugin. Only what is under
    // "acme-2/" may arrive, without that prefix.
    const archive = await zipOf(home.at('download.zip'), {
      'readme.txt': '',
      '__MACOSX/acme/._plugin.json': '',
      'acme-2/plugin.json': acme('2'),
      'acme-2/lib/new.js': '',
    });
    const { installed, plugins } = await install(archive);
    expect(installed).toEqual({ id: 'acme', name: 'acme' });
    expect(plugins).toMatchObject([{ version: '2', enabled: true, connected: true, config: { token: 'x1' } }]);
    expect(await versionOf()).toBe('2');
    // Both old.js files are gone because the first install noted them as brought by its archive,
    // and an update keeps only what isn't in that note.
    expect(await installedFiles(home)).toEqual(['acme/.installed.json', 'acme/lib/new.js', 'acme/plugin.json']);
    expect(await readdir(process.env.TMPDIR ?? '')).toEqual([]);
  },
);

const CATALOGUE = 'https://plugins.example/list.json';
const from = (catalogue: string, id = 'acme') => ({ catalogue, id });

// After the name come the offer of the first install, that of the second, whether a question is
// due, and whether switch and values survive. As a first offer, null means a folder without a note
// of its origin, while undefined means an archive from the disk. For "another catalogue" the id
// matches but the address doesn't, so it asks and the settings go.
test.each<[string, InstallChoice['offer'], InstallChoice['offer'] | null, asks: boolean, keepsSettings?: boolean]>([
  ['its own catalogue', from(CATALOGUE), from(CATALOGUE), false, true],
  ["another plugin's entry there", from(CATALOGUE), from(CATALOGUE, 'other'), true, false],
  ['the entry that it came from, which has another id,', from(CATALOGUE, 'x'), from(CATALOGUE, 'x'), false, true],
  ['another catalogue', from(CATALOGUE), from('https://b.example/'), true, false],
  ['the disk', from(CATALOGUE), undefined, true, true],
  ['the disk, in the place of one of unknown origin,', null as never, null, true, true],
  ['a catalogue, in the place of one from the disk,', undefined, from(CATALOGUE), true, false],
  ['a catalogue, in the place of one of unknown origin,', null as never, from(CATALOGUE), true, false],
  ["another plugin's entry, in the place of one of unknown origin,", null as never, from(CATALOGUE, 'x'), true, false],
])('an archive from %s replaces a plugin only if it may', async (_, first, second, asks, keepsSettings) => {
  const home = await startPlugins(first === null ? { acme: acme('1') } : {});
  if (first !== null) await install(await zipOf(home.at('1.zip'), { 'plugin.json': acme('1') }), first);
  await switchOn();
  // Written after the install, so it is missing from the note of what the archive brought and
  // counts as the plugin's own.
  await home.lay({ [pluginFile('acme', 'data/notes.txt')]: 'mine' });
  const archive = await zipOf(home.at('2.zip'), { 'plugin.json': { ...acme('2'), name: 'Better' } });
  const offer = second ?? undefined;
  // The files of a plugin whose origin nobody knows stay too: mostly it is an update.
  const isUpdate = keepsSettings || (first === null && offer?.id === 'acme');
  // A made-up consent doesn't equal the digest, so the question must still come. Where none is
  // due, this call already installs.
  const answer = await installPluginFromZip(archive, { offer, consent: 'yes' });
  expect('consent' in answer).toBe(asks);
  if ('consent' in answer) {
    expect(answer).toMatchObject({
      replaces: { name: 'acme', version: '1' },
      by: { name: 'Better', version: '2', catalogue: offer?.catalogue ?? null },
      keepsSettings,
      keepsFiles: isUpdate,
    });
    // The question is raised before the running server is disconnected, so the old version still
    // answers.
    expect(await versionOf()).toBe('1');
    await installPluginFromZip(archive, { offer, consent: answer.consent });
  }
  const [plugin] = await listPlugins();
  expect(plugin).toMatchObject({
    name: 'Better',
    enabled: keepsSettings,
    connected: keepsSettings,
    config: keepsSettings ? { token: 'x1' } : {},
  });
  expect((await installedFiles(home)).includes('acme/data/notes.txt')).toBe(isUpdate);
});

// With the folder gone, even an archive from the disk isn't given the settings, though it would be
// if the plugin were still there.
test.each([undefined, from(CATALOGUE)])(
  'what a deleted plugin has left in the settings goes to nobody: %j',
  async (offer) => {
    const home = await startPlugins({}, ON);
    const archive = await zipOf(home.at('1.zip'), { 'plugin.json': { ...acme('1'), name: 'Nice icons' } });
    const answer = await installPluginFromZip(archive, { offer });
    // No manifest is left to read, so the replaced plugin is called by its folder's name.
    expect(answer).toMatchObject({ replaces: { name: 'acme' }, by: { name: 'Nice icons' }, isGone: true });
    expect(await installedFiles(home)).toEqual([]);
    await install(archive, offer);
    expect(await listPlugins()).toMatchObject([{ name: 'Nice icons', enabled: false, connected: false, config: {} }]);
  },
);

test("an update keeps the plugin's own files, renews its packages and leaves the other plugins alone", async () => {
  // VERSION is set before the tool server is loaded and joins what the package exports with the
  // text of notes.txt, as in "near 1,mine". The relative path works because a plugin's server
  // starts in its own folder.
  const server = `const { readFileSync } = await import('node:fs');
    process.env.VERSION = [(await import('near')).default, readFileSync('notes.txt', 'utf8')].join();
    await import(${JSON.stringify(TOOL_SERVER)});`;
  const files = (near: string) => ({
    'plugin.json': { id: 'acme', name: 'acme', server: { command: 'node', args: ['server.mjs'] } },
    'server.mjs': server,
    'package.json': { name: 'acme', type: 'module', dependencies: { near: 'file:./near' } },
    'near/package.json': { name: 'near', version: '1.0.0', type: 'module', exports: './index.js' },
    'near/index.js': `export default '${near}'`,
    'notes.txt': 'as delivered',
  });
  const home = await startPlugins(
    { other: pluginWithServer('other', '', { PIDS: '../pids' }) },
    { pluginsEnabled: { other: true } },
  );
  const first: Record<string, string | object> = files('near 1');
  // The first archive must not bring notes.txt, or the note would list it and the next update
  // would replace the user's text.
  delete first['notes.txt'];
  await install(await zipOf(home.at('1.zip'), first), from(CATALOGUE));
  await home.lay({ [pluginFile('acme', 'notes.txt')]: 'mine' });
  await switchOn();
  // The server can't import "near" until npm has run. This call starts it again afterwards, as the
  // plugin is switched on.
  await installPluginDependencies('acme');
  expect(await versionOf()).toBe('near 1,mine');
  // Two rounds, because the first update must leave the kept notes.txt out of its new note
  // although its archive brings one too. Otherwise the second would take the file for the
  // archive's and overwrite "mine".
  for (const version of ['near 2', 'near 3']) {
    const { plugins } = await install(await zipOf(home.at('2.zip'), files(version)), from(CATALOGUE));
    expect(plugins).toMatchObject([{ id: 'other' }, { id: 'acme', connected: true, dependenciesInstalled: true }]);
    expect(await versionOf()).toBe(`${version},mine`);
  }
  // The other plugin writes to "../pids" from its own folder, which puts the file beside the
  // plugins, where no update of acme touches it.
  const started = await home.text('.loom-desk/plugins/pids');
  expect(started.trim().split('\n'), 'the other one started once').toHaveLength(1);

  const broken = { ...files('near 4'), 'package.json': { name: 'acme', dependencies: { near: 'file:./missing.tgz' } } };
  // A failing npm doesn't undo an update. The new version stays, node_modules is removed, and the
  // reason appears as the plugin's error.
  const { plugins } = await install(await zipOf(home.at('4.zip'), broken), from(CATALOGUE));
  expect(plugins[1]).toMatchObject({
    enabled: true,
    connected: false,
    hasPackageJson: true,
    dependenciesInstalled: false,
    error: expect.stringContaining('npm install failed for "acme"'),
  });
});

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
  // The folder "zebra" holds the plugin "own", so that an id can collide with the id of one plugin
  // or with the folder of another.
  const home = await startPlugins({ acme: acme('1'), zebra: { id: 'own', name: 'own', aiProviders: [] } }, ON);
  const before = await installedFiles(home);
  await expect(installPluginFromZip(await zipOf(home.at('a.zip'), files))).rejects.toThrow(sentence);
  expect(await installedFiles(home)).toEqual(before);
  expect(await versionOf()).toBe('1');
});

test('an install that was cut short is undone at the next start', async () => {
  // Two moments of breaking off: acme's old folder was set aside with nothing in its place yet, so
  // it comes back, while done already had its new version, which stays.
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
  // The missing package.json is noticed before the server is stopped, so this refusal doesn't
  // interrupt it.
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
  // The server is started again after a failed npm run too, and this one imports nothing from the
  // missing package.
  expect((await listPlugins())[0]).toMatchObject({ connected: true });
});
