/*
 * Lays small projects out on disk and reads them back through the manifest and platform functions.
 * The tests follow the path of a lookup: the manifest is created, defaulted or refused, then
 * `platform.yml` decides a platform's folders, and at last the existing libraries decide what
 * syncs. Every test gets a project of its own from `beforeEach`, so files laid in one don't reach
 * the next.
 */
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { isScaffoldedLibraryDir } from './library-root.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from './platform-context.ts';
import { readPlatformsManifest } from './platforms-manifest.ts';

const MANIFEST = 'platforms/platforms.json';

let project: Project;
let root: string;

beforeEach(async () => {
  project = await freshProject();
  root = project.root;
});

test('a project without a manifest gets one, also when it is first read from several sides', async () => {
  const expected = { active: 'react', platforms: ['react', 'lit', 'vue', 'svelte', 'vanilla'] };
  // Nobody has chosen yet that the folder shall be one.
  expect(await readPlatformsManifest(project.root)).toEqual(expected);
  // The first read returned the defaults without writing, because none of the files or folders
  // that mark a project existed.
  expect(await project.files()).toEqual([]);
  await project.lay({ 'corvalen.yml': '' });
  // An empty `corvalen.yml` is enough to mark a project. Three reads at once may each find no
  // manifest, yet must agree and leave one well-formed file.
  const read = await Promise.all([1, 2, 3].map(() => readPlatformsManifest(project.root)));
  expect(read).toEqual([expected, expected, expected]);
  expect(await project.text(MANIFEST)).toBe(
    '{\n  "active": "react",\n  "platforms": ["react", "lit", "vue", "svelte", "vanilla"]\n}\n',
  );
});

test('a manifest that names no active platform means React, for whoever reads it', async () => {
  await project.lay({ [MANIFEST]: '{"active": "", "platforms": ["react"]}' });
  expect((await readPlatformsManifest(project.root)).active).toBe('react');
  expect((await getActivePlatformContext(root)).id).toBe('react');
});

/**
 * Shared by a missing list and a list whose entry isn't text.
 */
const SHAPE = 'is missing an "active" platform id or a "platforms" list. Fix or delete it to let Corvalen recreate it.';

test.each([
  ['{"active": "react", "platforms": [],}', 'is not valid JSON. Fix or delete it to let Corvalen recreate it.'],
  ['{"active": "react"}', SHAPE],
  ['{"active": "react", "platforms": [1]}', SHAPE],
])('the broken manifest %s is refused and stays as it is', async (text, sentence) => {
  await project.lay({ [MANIFEST]: text });
  await expect(getActivePlatformContext(root)).rejects.toThrow(`${project.at(MANIFEST)} ${sentence}`);
  expect(await project.text(MANIFEST)).toBe(text);
});

const LIBRARY = 'platforms/react/ds-lib';

// The first four rows fall back to the defaults: an empty file, a list instead of a mapping, YAML
// that doesn't parse, and values of the wrong type. In the fifth, `/ui` is joined to the library
// folder and so stays below it. In the last, the blanks around the dot are trimmed and the library
// is the project root itself.
test.each<[yaml: string, library: string, components: string, recipes: string, fileRoot: string]>([
  ['', LIBRARY, `${LIBRARY}/src/components`, `${LIBRARY}/src/recipes`, LIBRARY],
  ['- a list', LIBRARY, `${LIBRARY}/src/components`, `${LIBRARY}/src/recipes`, LIBRARY],
  ['paths: {', LIBRARY, `${LIBRARY}/src/components`, `${LIBRARY}/src/recipes`, LIBRARY],
  [
    'paths: {componentsDir: 5, libraryRoot: [a]}',
    LIBRARY,
    `${LIBRARY}/src/components`,
    `${LIBRARY}/src/recipes`,
    LIBRARY,
  ],
  ['paths: {componentsDir: /ui, fileRoot: src}', LIBRARY, `${LIBRARY}/ui`, `${LIBRARY}/src/recipes`, `${LIBRARY}/src`],
  ['paths: {libraryRoot: " . ", recipesDir: r}', '.', 'src/components', 'r', '.'],
])('platform.yml %j gives the places', async (yaml, ...places) => {
  await project.lay({ 'platforms/react/platform.yml': yaml });
  const { dsLibDir, componentsDir, recipesDir, fileRootDir } = await getPlatformContext(root, 'react');
  expect([dsLibDir, componentsDir, recipesDir, fileRootDir]).toEqual(places.map((place) => join(root, place)));
});

const OUTSIDE = 'points outside the project. A library has to live inside the project folder so it can sync.';

// Three steps up from `platforms/react/ds-lib` reach the project root, so the fourth `..` is the
// one that leaves it. A leading slash changes nothing there, as the path is joined.
test.each([
  [
    'libraryRoot',
    '/srv/ui',
    'is "/srv/ui", an absolute path. Write it relative to the project root, for example "packages/ui".',
  ],
  [
    'libraryRoot',
    'C:\\ui',
    'is "C:\\ui", an absolute path. Write it relative to the project root, for example "packages/ui".',
  ],
  ['libraryRoot', '../ui', `"../ui" ${OUTSIDE}`],
  ['componentsDir', '../../../../ui', `"../../../../ui" ${OUTSIDE}`],
  ['recipesDir', '/../../../../ui', `"/../../../../ui" ${OUTSIDE}`],
])('%s %s is refused', async (key, folder, reason) => {
  await project.lay({ 'platforms/react/platform.yml': `paths:\n  ${key}: '${folder}'\n` });
  await expect(getPlatformContext(root, 'react')).rejects.toMatchObject({
    name: 'LibraryRootError',
    message: `The react platform's paths.${key} ${reason}`,
  });
});

// `a..b` and, on POSIX, `..\x` are plain folder names that pass the check of the parent folder;
// the pattern refuses them. The empty id gives the platforms folder itself, whose parent is
// another.
test.each(['..', '../../x', '..\\x', 'a/b', 'a..b', ''])('the platform id %j names no platform', async (id) => {
  await expect(getPlatformContext(root, id)).rejects.toThrow('Invalid platform id');
});

test('only platforms with a library sync, and always the active one', async () => {
  const listed = ['svelte', 'react', 'Vue', 'lit', 'half', 'outside', 'refused', 'declared', 'absolute'];
  // Rewrites just the manifest, so the same folders are judged under different active platforms.
  const syncable = async (active: string) => {
    await project.lay({ [MANIFEST]: { active, platforms: listed } });
    return listSyncablePlatforms(root);
  };
  await project.lay({
    'platforms/react/ds-lib/package.json': '',
    'platforms/react/ds-lib/.storybook/main.ts': '',
    'platforms/lit/platform.yml': 'storybook: {cwd: book}',
    'platforms/lit/ds-lib/book/package.json': '',
    'platforms/lit/ds-lib/book/.storybook/main.js': '',
    'platforms/half/ds-lib/src/components/button.ts': '',
    'platforms/outside/platform.yml': 'paths: {componentsDir: ../../../shared}',
    'shared/button.ts': '',
    // Lies in the library like every other, where nothing is yet.
    'platforms/absolute/platform.yml': `paths: {componentsDir: ${root}}`,
    'platforms/refused/platform.yml': 'paths: {libraryRoot: ../x}',
    'platforms/declared/platform.yml': 'paths: {libraryRoot: packages/ui}',
  });

  // `half` has components inside its library but no Storybook, which isn't enough. `outside`
  // counts because its components folder exists beyond the library. `refused` fails with an error
  // that is taken as absent, and the folder of `declared` doesn't exist yet.
  expect(await syncable('svelte')).toEqual(['svelte', 'react', 'lit', 'outside']);
  // An active platform that the manifest doesn't list is put first.
  expect(await syncable('vanilla')).toEqual(['vanilla', 'react', 'lit', 'outside']);
  await project.lay({ 'packages/ui/readme': '' });
  // An empty active id means React, so `svelte`, which has no library, drops out. `declared` now
  // counts, since for a declared root the folder alone is enough.
  expect(await syncable('')).toEqual(['react', 'lit', 'outside', 'declared']);
});

test.each([
  ['react/ds-lib', true],
  ['react/lib', false],
  ['.react/ds-lib', false],
  ['react/ds-lib/src', false],
  ['../ds-lib', false],
])('platforms/%s is set up by the system: %s', (directory, expected) => {
  // Compares paths without touching the disk, so `/p` need not exist.
  expect(isScaffoldedLibraryDir('/p', join('/p/platforms', directory))).toBe(expected);
});
