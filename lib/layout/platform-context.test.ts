import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { isScaffoldedLibraryDir } from './library-root.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from './platform-context.ts';
import { readPlatformsManifest } from './platforms-manifest.ts';

let root: string;
let manifest: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corvalen-project-'));
  manifest = join(root, 'platforms', 'platforms.json');
});

afterEach(() => rmSync(root, { recursive: true }));

function write(path: string, text = ''): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

test('a project without a manifest gets one, also when it is first read from several sides', async () => {
  const read = await Promise.all([1, 2, 3].map(() => readPlatformsManifest(manifest)));
  const expected = { active: 'react', platforms: ['react', 'lit', 'vue', 'svelte', 'vanilla'] };
  expect(read).toEqual([expected, expected, expected]);
  expect(readFileSync(manifest, 'utf8')).toBe(`${JSON.stringify(expected, null, 2)}\n`);
});

const SHAPE = 'is missing an "active" platform id or a "platforms" list. Fix or delete it to let Corvalen recreate it.';

test.each([
  ['{"active": "react", "platforms": [],}', 'is not valid JSON. Fix or delete it to let Corvalen recreate it.'],
  ['{"active": "react"}', SHAPE],
  ['{"active": "react", "platforms": [1]}', SHAPE],
])('the broken manifest %s is refused and stays as it is', async (text, sentence) => {
  write('platforms/platforms.json', text);
  await expect(getActivePlatformContext(root)).rejects.toThrow(`${manifest} ${sentence}`);
  expect(readFileSync(manifest, 'utf8')).toBe(text);
});

const LIBRARY = 'platforms/react/ds-lib';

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
  write('platforms/react/platform.yml', yaml);
  const { dsLibDir, componentsDir, recipesDir, fileRootDir } = await getPlatformContext(root, 'react');
  expect([dsLibDir, componentsDir, recipesDir, fileRootDir]).toEqual(places.map((place) => join(root, place)));
});

const OUTSIDE = 'points outside the project. A library has to live inside the project folder so it can sync.';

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
  write('platforms/react/platform.yml', `paths:\n  ${key}: '${folder}'\n`);
  await expect(getPlatformContext(root, 'react')).rejects.toMatchObject({
    name: 'LibraryRootError',
    message: `The react platform's paths.${key} ${reason}`,
  });
});

test.each(['..', '../../x', '..\\x', 'a/b', 'a..b', ''])('the platform id %j names no platform', async (id) => {
  await expect(getPlatformContext(root, id)).rejects.toThrow('Invalid platform id');
});

test('only platforms with a library sync, and always the active one', async () => {
  const listed = ['svelte', 'react', 'Vue', 'lit', 'half', 'outside', 'refused', 'declared', 'absolute'];
  const syncable = (active: string) => {
    write('platforms/platforms.json', JSON.stringify({ active, platforms: listed }));
    return listSyncablePlatforms(root);
  };
  write('platforms/react/ds-lib/package.json');
  write('platforms/react/ds-lib/.storybook/main.ts');
  write('platforms/lit/platform.yml', 'storybook: {cwd: book}');
  write('platforms/lit/ds-lib/book/package.json');
  write('platforms/lit/ds-lib/book/.storybook/main.js');
  write('platforms/half/ds-lib/src/components/button.ts');
  write('platforms/outside/platform.yml', 'paths: {componentsDir: ../../../shared}');
  write('shared/button.ts');
  // Lies in the library like every other, where nothing is yet.
  write('platforms/absolute/platform.yml', `paths: {componentsDir: ${root}}`);
  write('platforms/refused/platform.yml', 'paths: {libraryRoot: ../x}');
  write('platforms/declared/platform.yml', 'paths: {libraryRoot: packages/ui}');

  expect(await syncable('svelte')).toEqual(['svelte', 'react', 'lit', 'outside']);
  expect(await syncable('vanilla')).toEqual(['vanilla', 'react', 'lit', 'outside']);
  write('packages/ui/readme');
  expect(await syncable('')).toEqual(['react', 'lit', 'outside', 'declared']);
});

test.each([
  ['react/ds-lib', true],
  ['react/lib', false],
  ['.react/ds-lib', false],
  ['react/ds-lib/src', false],
  ['../ds-lib', false],
])('platforms/%s is set up by the system: %s', (directory, expected) => {
  expect(isScaffoldedLibraryDir('/p/platforms', join('/p/platforms', directory))).toBe(expected);
});
