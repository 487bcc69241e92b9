/*
 * Checks listing, enabling, switching and scaffolding of platforms against real files in a fresh
 * project folder. Two files carry the state: `platforms/platforms.json` holds the active platform
 * and the project's own ones, `corvalen.yml` the choice of enabled ones. Most tests lay both or
 * one of them, call an operation, then compare its answer and what is on disk. The refusals also
 * look at the files afterwards, since a refused operation must leave nothing behind.
 */
import { stat } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { freshProject } from '../../e2e/harness/project.ts';
import { declareEnabledPlatforms } from './platform-choices.ts';
import { createPlatformJob } from './platform-job.ts';
import { listPlatforms, setEnabledPlatforms, switchPlatform } from './platform-operations.ts';
import { scaffoldPlatform } from './scaffold-platform.ts';

const REACT_ONLY = { 'platforms/platforms.json': { active: 'react', platforms: ['react'] } };

test('a project is offered every built-in platform, as far as each is set up', async () => {
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['solid', 'react'] },
    'platforms/react/ds-lib/package.json': {},
    'platforms/react/ds-lib/.storybook/main.js': '',
    'platforms/lit/platform.yml': 'name: Tags\ncomponentPattern: { customElementPrefix: acme- }',
    'platforms/lit/ds-lib/src/components/.keep': '',
    'platforms/vue/platform.yml': 'paths: { libraryRoot: /vue }',
    'platforms/svelte/platform.yml': 'paths: {',
  });
  const { platforms, ...list } = await listPlatforms(project.root);
  // Columns are id, name, framework, tag prefix, `initialized` and `awaitingSetup`, in the order
  // in which the summary builds its keys; a null prefix joins as an empty column. Solid and React
  // lead because the manifest's ids come before the built-in ones. Svelte's broken file falls back
  // to its template, while Vue's readable file without a name falls back to the id.
  expect(platforms.map((one) => Object.values(one).join(' | '))).toEqual([
    'solid | solid | solid |  | false | false',
    'react | React | react |  | true | false',
    'lit | Tags | lit | acme- | false | true',
    'vue | vue | vue |  | false | false',
    'svelte | Svelte | svelte |  | false | false',
    'vanilla | HTML + CSS | vanilla |  | false | false',
  ]);
  // Nothing is declared, so the answer is worked out: React is active, and Lit has something in
  // its components folder without being set up.
  expect(list).toEqual({ active: 'react', enabled: ['react', 'lit'], enabledDeclared: false });
});

test('turning platforms on rewrites one line of corvalen.yml and keeps every other byte', async () => {
  const before = [
    '# Ours.',
    'tokens: {cssPrefix:   "ds"}',
    'platforms:',
    '# a note in the first column',
    '  default:  react # old',
    '  enabled:',
    '    - react',
    '    - svelte',
    'cloud:',
    '    project: x',
    '',
  ];
  // Indexes 5 to 7, the `enabled:` key and its two items, become one flow list. The CRLF line
  // ends, the odd spacing and the comments must survive.
  const after = before.toSpliced(5, 3, '  enabled: [react, vue]').join('\r\n');
  const project = await freshProject({ ...REACT_ONLY, 'corvalen.yml': before.join('\r\n') });

  // Asked for as vue, react but stored as react, vue: the order of the offered list wins.
  const list = await setEnabledPlatforms(project.root, ['vue', 'react']);
  expect(list).toMatchObject({ enabled: ['react', 'vue'], enabledDeclared: true });
  expect(await project.text('corvalen.yml')).toBe(after);
  expect(parse(after).platforms).toEqual({ default: 'react', enabled: ['react', 'vue'] });

  // The same choice again must not touch the file. Writing it anew would show in the modification
  // time, and replacing it in the inode.
  const { ino, mtimeMs } = await stat(project.at('corvalen.yml'));
  await setEnabledPlatforms(project.root, ['react', 'vue']);
  expect(await stat(project.at('corvalen.yml'))).toMatchObject({ ino, mtimeMs });
});

test.each([
  [[], 'The active platform cannot be turned off.'],
  [['react', 'solid'], 'Platform "solid" not found'],
])('turning on %j is refused', async (ids, sentence) => {
  const project = await freshProject(REACT_ONLY);
  await expect(setEnabledPlatforms(project.root, ids)).rejects.toThrow(sentence);
  expect(await project.files()).toEqual(['platforms/platforms.json']);
});

test('a corvalen.yml that does not parse is never rewritten', async () => {
  // Calls `declareEnabledPlatforms` directly, as `setEnabledPlatforms` would first list the
  // platforms.
  const project = await freshProject({ 'corvalen.yml': 'platforms: {' });
  await expect(declareEnabledPlatforms(project.root, ['react'])).rejects.toThrow('corvalen.yml cannot be read');
  expect(await project.text('corvalen.yml')).toBe('platforms: {');
});

test('only a platform of the project can become the active one', async () => {
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'lit'], note: 'kept' },
  });
  await switchPlatform(project.root, 'lit');
  expect(await project.json('platforms/platforms.json')).toEqual({
    active: 'lit',
    platforms: ['react', 'lit'],
    note: 'kept',
  });
  // Vue is built in and therefore listed, but the manifest doesn't hold it, and switching goes by
  // the manifest.
  await expect(switchPlatform(project.root, 'vue')).rejects.toThrow('Platform "vue" not found');
});

test('a platform.yml with a mistake sets up no second library beside the one that it names', async () => {
  const project = await freshProject({
    ...REACT_ONLY,
    'platforms/react/platform.yml': 'paths: { libraryRoot: ui }\n<<<\n',
  });
  const before = await project.files();
  const job = createPlatformJob('react', { send: () => {} });
  // The first line alone would name `ui` as the library. Scaffolding has to stop at the second
  // line instead of going on with the usual folder.
  await expect(scaffoldPlatform(job, 'react', project.root)).rejects.toThrow('platform.yml has a mistake in line 2');
  expect(await project.files()).toEqual(before);
});
