/*
 * Exercises the settings store and the modules that read from it against a real file on disk.
 * Tests put raw text in place with `store` or save through the store's own functions, then compare
 * the file itself or what the readers make of it. The hook gives each test a home of its own,
 * where the store finds its file, so no record carries over. Besides saving and recovery, the
 * cases cover provider defaults, the control-plane address and the recent projects.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { beforeEach, expect, test } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { getProviderSettings } from './provider-settings.ts';
import { listRecentProjectsForRenderer, recordRecentProject } from './recent-projects.ts';
import { controlPlaneAddress } from './service-addresses.ts';
import {
  getProjectRoot,
  readSettings,
  setAsideBrokenSettings,
  updateSettings,
  writeSettings,
} from './settings-store.ts';

let home: string;
let folder: string;
let file: string;

// The store works out its path anew on each call, so the home made here counts from the next read
// or write on.
beforeEach(async () => {
  home = (await freshHome()).root;
  folder = join(home, '.loom-desk');
  file = join(folder, 'settings.json');
});

/**
 * Goes round the store, so that a test can start from text that no save would write: broken JSON,
 * a byte-order mark, values of the wrong type.
 */
async function store(text: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await writeFile(file, text);
}

const modeOf = async (path: string) => ((await stat(path)).mode & 0o777).toString(8);

test('a save replaces its own keys, keeps unknown ones in their place and closes the file to others', async () => {
  await store('{"later":{"a":1},"gitAutoCommit":true,"figmaMcpExpiresIn":60,"model":"x"}');
  await chmod(file, 0o644);
  await chmod(folder, 0o755);

  await writeSettings({ gitAutoCommit: false, figmaMcpExpiresIn: undefined, provider: 'openai' });

  // Spreading the patch over the record leaves `gitAutoCommit` where it stood and puts the new
  // `provider` last. `figmaMcpExpiresIn` is gone because JSON has no form for undefined.
  expect(await readFile(file, 'utf8')).toBe(
    '{\n  "later": {\n    "a": 1\n  },\n  "gitAutoCommit": false,\n  "model": "x",\n  "provider": "openai"\n}\n',
  );
  // Both were opened to others above, so modes applied only on creation would still be 644 and 755
  // here.
  expect([await modeOf(file), await modeOf(folder)]).toEqual(['600', '700']);
});

test('saves made at once keep each other, and a reader never meets an empty record', async () => {
  await writeSettings({ model: 'kept' });
  let saving = true;
  // Reads in a loop beside the fifty saves. A file emptied before it is filled would show as a
  // record without `model`.
  const reader = (async () => {
    let reads = 0;
    while (saving) {
      expect(await readSettings()).toHaveProperty('model', 'kept');
      reads++;
    }
    return reads;
  })();

  // Each save must start from what the one before it left: if two began from the same record, the
  // later would drop the other's key.
  const keys = Array.from({ length: 50 }, (_, index) => `key${index}`);
  await Promise.all(keys.map((key) => writeSettings({ [key]: true } as Settings)));
  saving = false;

  // A single read could have ended before the saves got anywhere and would prove little.
  expect(await reader).toBeGreaterThan(1);
  expect(Object.keys(await readSettings())).toEqual(['model', ...keys]);
});

test('the file is whole whenever the process is killed in the middle of saving', async () => {
  const store = join(import.meta.dirname, 'settings-store.ts');
  // `turn` stands before the long text and `end` after it: a cut file would not parse, and a
  // mixture of two saves would show two numbers. The word on stdout follows the first finished
  // save, so there is a file however early the kill comes.
  const program = `
    const { writeSettings } = await import(${JSON.stringify(store)});
    for (let turn = 1; turn <= 200; turn++) {
      await writeSettings({ turn, text: 'x'.repeat(100_000), end: turn });
      if (turn === 1) process.stdout.write('started');
    }`;
  for (let round = 0; round < 8; round++) {
    const child = spawn(process.execPath, ['--input-type=module', '--eval', program]);
    // It may come to its end before it is killed.
    const ended = once(child, 'exit');
    await once(child.stdout, 'data');
    // A random delay in each of eight rounds lets the kill fall at different points of a save.
    await wait(Math.random() * 60);
    child.kill('SIGKILL');
    await ended;

    const { turn, text, end } = JSON.parse(await readFile(file, 'utf8'));
    expect([text.length, end]).toEqual([100_000, turn]);
  }
});

test('a broken file reads as empty and is set aside by the next save', async () => {
  const broken = '{"apiKey": "mine",}';
  await store(broken);
  expect(await readSettings()).toEqual({});

  // The read above left the broken text where it was. This write makes the copy before replacing
  // it.
  await writeSettings({ model: 'new' });

  const aside = (await readdir(folder)).filter((name) => name.startsWith('settings.json.broken-'));
  expect(aside).toHaveLength(1);
  const copy = join(folder, aside[0] as string);
  expect([await readFile(copy, 'utf8'), await modeOf(copy)]).toEqual([broken, '600']);
  expect(await readSettings()).toEqual({ model: 'new' });
});

test('whoever starts hears where each broken file is kept, once', async () => {
  const kept: string[] = [];
  await store('{"apiKey": "mine",}');
  // The first start leaves an empty record behind, so the second finds nothing to report.
  for (let start = 0; start < 2; start += 1) await setAsideBrokenSettings((copy) => kept.push(copy));
  expect(await Promise.all(kept.map((copy) => readFile(copy, 'utf8')))).toEqual(['{"apiKey": "mine",}']);
  // The listener from the second start is still registered, so an ordinary save reports this copy
  // too.
  await store('edited {');
  await writeSettings({ model: 'new' });
  expect(kept).toHaveLength(2);
});

test('a file that an editor began with a byte-order mark keeps its settings', async () => {
  await store('\uFEFF{"apiKey": "mine"}');
  expect(await readSettings()).toEqual({ apiKey: 'mine' });
  await writeSettings({ model: 'new' });
  expect(await readSettings()).toEqual({ apiKey: 'mine', model: 'new' });
});

test('a file that cannot be read fails the save in place of being replaced', async () => {
  // A folder under the file's name makes reading fail although something is there. Readers get an
  // empty record, but a save built on that would wipe out what it could not read.
  await mkdir(file, { recursive: true });
  expect(await readSettings()).toEqual({});
  await expect(writeSettings({ model: 'new' })).rejects.toThrow('EISDIR');
});

test.each(['null', '5', '[1]', '""'])('a file holding %s reads as an empty record', async (text) => {
  await store(text);
  expect(await readSettings()).toEqual({});
});

const anthropic = 'https://api.anthropic.com/v1';
const openai = 'https://api.openai.com/v1';
const hosted = 'https://ai.corvalen.app';

// Each row pairs a stored record with provider, model, address and key. Provider 5 is no text, so
// the default applies, and a former default model counts as not chosen. "turbo" is no hosted tier
// and gives way to "advanced", while "old" serves as the session for want of a token. An unknown
// provider keeps its model but gets no key.
test.each<[object, unknown[]]>([
  [{}, ['anthropic', 'claude-sonnet-5-6', anthropic, null]],
  [
    { provider: 5, model: 'claude-sonnet-4-5-20250929', apiKey: 'k' },
    ['anthropic', 'claude-sonnet-5-6', anthropic, 'k'],
  ],
  [{ provider: 'corvalen', model: 'turbo', apiKey: 'old' }, ['corvalen', 'advanced', hosted, 'old']],
  [{ provider: 'corvalen', model: 'fast', apiKey: 'k', corvalenSessionToken: 't' }, ['corvalen', 'fast', hosted, 't']],
  [{ provider: 'openai', corvalenSessionToken: 't', baseUrl: 'http://x' }, ['openai', '', 'http://x', null]],
  [{ provider: 'another', apiKey: 'theirs', model: 'm' }, ['another', 'm', openai, null]],
  [{ provider: 'plugin:a:b', model: 'm' }, ['plugin:a:b', 'm', openai, null]],
])('%j gives the provider settings %j', async (stored, expected) => {
  await store(JSON.stringify(stored));
  const { provider, model, baseUrl, apiKey } = await getProviderSettings();
  expect([provider, model, baseUrl, apiKey]).toEqual(expected);
});

test('the control-plane address loses every trailing slash', () => {
  expect(controlPlaneAddress({ controlPlaneUrl: 'http://localhost:1/base//' })).toBe('http://localhost:1/base');
  expect(controlPlaneAddress({ controlPlaneUrl: '' })).toBe('https://control.corvalen.app');
});

test('without a project the root is refused', async () => {
  await expect(getProjectRoot()).rejects.toThrow(
    'No project root configured. Open Settings to select your project directory.',
  );
});

const paths = async () => (await listRecentProjectsForRenderer(await readSettings())).map(({ path }) => path);

test('the project being left becomes the second recent one in an installation without a list', async () => {
  await writeSettings({ projectRoot: home });
  expect(await listRecentProjectsForRenderer(await readSettings())).toMatchObject([
    { path: home, lastOpenedAt: null, exists: true },
  ]);

  // `projectRoot` still names the project being left, which is how it gets into the list.
  await recordRecentProject('/projects/b');

  expect((await readSettings()).recentProjects).toMatchObject([
    { path: '/projects/b', name: 'b' },
    { path: home, lastOpenedAt: '' },
  ]);
});

test('reopening a project moves it first with its cloud project, and the list stays short', async () => {
  // A list that is empty differs from none at all: "/open" must not be filled in.
  await updateSettings(() => ({ recentProjects: [], projectRoot: '/open' }));
  expect(await paths()).toEqual([]);

  await recordRecentProject('/0', { cloudSlug: 'team/zero' });
  for (let index = 1; index < 10; index++) await recordRecentProject(`/${index}`);
  await recordRecentProject('/0');
  await Promise.all([recordRecentProject('/10'), recordRecentProject('/11')]);

  // Ten entries are kept, so "/1" and "/2" have dropped off the end. "/0" stands third because it
  // was reopened before the last two.
  expect(await paths()).toEqual(['/11', '/10', '/0', '/9', '/8', '/7', '/6', '/5', '/4', '/3']);
  // The second opening of "/0" named no cloud project, so the slug comes from its earlier entry.
  expect((await readSettings()).recentProjects?.[2]).toMatchObject({ cloudSlug: 'team/zero' });
});

test('entries of the wrong form are shown as far as they can be', async () => {
  await store('{"recentProjects": [{"path": "/a/b", "name": 5, "cloudSlug": {}}, {"path": 1}, null]}');
  expect(await listRecentProjectsForRenderer(await readSettings())).toEqual([
    { path: '/a/b', name: 'b', lastOpenedAt: null, cloudSlug: null, cloudProject: null, exists: false },
  ]);
});

test('a folder that gives no answer holds up nobody and is asked for once', async () => {
  const asked: string[] = [];
  const isThere = (path: string) => {
    asked.push(path);
    // This promise never settles, so only the time limit in the listing can end the wait, and the
    // folder then counts as absent.
    return path === '/away' ? new Promise<boolean>(() => {}) : Promise.resolve(true);
  };
  const recentProjects = ['/away', '/here'].map((path) => ({ path, name: path, lastOpenedAt: '' }));
  const list = () => listRecentProjectsForRenderer({ recentProjects }, isThere);
  // Two listings run at once and must share the one pending question about "/away".
  for (const listed of await Promise.all([list(), list()])) {
    expect(listed.map(({ exists }) => exists)).toEqual([false, true]);
  }
  expect(asked.filter((path) => path === '/away')).toHaveLength(1);
});
