/*
 * Runs `materializeProjectSnapshot` on fresh project folders, with manifests built by hand and a
 * download that answers the same few bytes for every digest. What decides a case is therefore the
 * path, the digest or the size in the manifest. A refused manifest is judged by its message, the
 * number of downloads and what is left on the disk, an accepted one by its warnings and the files
 * that arrive.
 */
import { expect, test } from 'vitest';
import { onPlatform } from '../../e2e/harness/on-platform.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { blobSha } from '../files/content.ts';
import { materializeProjectSnapshot } from './snapshot-checkout.ts';

const bytes = Buffer.from('content');
/**
 * True to the bytes, so that a case fails only through its path or the change laid over this
 * entry.
 */
const entry = { sha: blobSha(bytes), size: bytes.length, executable: false };
const unsafe = (path: string) => `Cloud checkout contains an unsafe path: ${path}`;
const invalid = 'Cloud checkout contains invalid metadata for src/a.ts.';
const broken = 'Cloud checkout integrity check failed for src/a.ts.';

test.each<[path: string, change: object, refusal: string]>([
  ['../a.ts', {}, unsafe('../a.ts')],
  ['src\\..\\..\\a.ts', {}, unsafe('src\\..\\..\\a.ts')],
  ['/etc/a.ts', {}, unsafe('/etc/a.ts')],
  ['C:/a.ts', {}, unsafe('C:/a.ts')],
  ['src//a.ts', {}, unsafe('src//a.ts')],
  ['.git/hooks/post-checkout', { executable: true }, unsafe('.git/hooks/post-checkout')],
  ['packages/ui/.GIT', {}, unsafe('packages/ui/.GIT')],
  ['node_modules/vite/index.js', {}, unsafe('node_modules/vite/index.js')],
  ['.', {}, 'Cloud checkout path escapes the destination: .'],
  ['src/a.ts', { sha: entry.sha.toUpperCase() }, invalid],
  ['src/a.ts', { size: -1 }, invalid],
  ['src/a.ts', { size: 1.5 }, invalid],
  ['src/a.ts', { size: entry.size + 1 }, broken],
  ['src/a.ts', { sha: blobSha('another') }, broken],
  ['src/a.ts', { size: 11 * 1024 * 1024 }, 'src/a.ts exceeds the 10 MB cloud checkout file limit.'],
])('%s with %o is refused', async (path, change, refusal) => {
  const folder = await freshProject();
  // A sound file comes before the bad one: if checking and writing were mixed, it would already be
  // on the disk when the refusal comes.
  const manifest = { 'before.ts': entry, [path]: { ...entry, ...change } };
  let downloads = 0;
  const checkout = materializeProjectSnapshot(folder.at('ui'), manifest, async () => {
    downloads++;
    return bytes;
  });
  await expect(checkout).rejects.toThrow(refusal);
  // Both downloads start together, so the sound file is fetched and stays where it was written.
  // The other refusals come from the list itself, before the first download.
  expect(downloads).toBe(refusal === broken ? 2 : 0);
  expect(await folder.files()).toEqual(refusal === broken ? ['ui/before.ts'] : []);
});

test('names the file for which some disks have no place beside another one', async () => {
  const folder = await freshProject({ '.DS_Store': '' });
  // Without its `./` and in lower case, the second path equals the first, which is listed earlier
  // and keeps the place.
  const manifest = { 'src/Button.ts': entry, './src/button.ts': entry, 'Dist/a.ts': entry };
  const { warnings } = await materializeProjectSnapshot(folder.root, manifest, async () => bytes);
  expect(warnings).toEqual([
    './src/button.ts was left out: its name differs from src/Button.ts only in upper and lower case.',
  ]);
  expect(await folder.files()).toEqual(['.DS_Store', 'Dist/a.ts', 'src/Button.ts']);
});

test('on Windows a file whose name it can’t have is left out and named, and all others come', async () => {
  const folder = await freshProject();
  const manifest = { './src/a.ts': entry, 'docs/What is a token?.md': entry };
  const checkout = () => materializeProjectSnapshot(folder.at('ui'), manifest, async () => bytes);
  expect(await onPlatform('win32', checkout)).toEqual({
    written: { 'src/a.ts': entry },
    warnings: ["docs/What is a token?.md was left out: Windows can't have a file of that name."],
  });
  expect(await folder.files('ui')).toEqual(['src/a.ts']);
});
