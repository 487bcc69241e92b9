/*
 * Tries the file helpers on a real disk, in a temporary folder that each test gets fresh and that
 * is removed after it. The tests hold them to a few promises: changes made at once wait for each
 * other, a failed change leaves the old content, and no temporary file stays behind.
 */
import { chmod, lstat, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { updateFile, updateFiles, writeFileAtomic } from './atomic-file.ts';
import { readJson, readJsonLeniently, updateJson } from './json-file.ts';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvalen-files-'));
});

afterEach(() => rm(folder, { recursive: true }));

test('changes made at once are all kept, one failing among them', async () => {
  const path = join(folder, 'new', 'list.json');
  // All 20 start without waiting. Two that read the same list would lose a number, and one out of
  // turn would break the order.
  const changes = Array.from({ length: 20 }, (_, index) =>
    updateJson(path, async (current) => {
      // The changes queued behind this one must still run.
      if (index === 7) throw new Error('no');
      return [...((current as number[] | undefined) ?? []), index];
    }),
  );

  const failed = (await Promise.allSettled(changes)).filter(({ status }) => status === 'rejected');

  expect(failed).toHaveLength(1);
  expect(await readJson(path)).toEqual([...Array(20).keys()].filter((index) => index !== 7));
  expect(await readdir(join(folder, 'new'))).toEqual(['list.json']);
});

test('a broken file fails the update and stays as it is, while showing it finds nothing', async () => {
  const path = join(folder, 'broken.json');
  await writeFile(path, '{"a": 1,}');

  // Taking the broken text for an empty file would overwrite what the user can still repair.
  await expect(updateJson(path, () => ({}))).rejects.toThrow(
    `${path} is not valid JSON. Fix or delete it to let Corvalen recreate it.`,
  );
  expect(await readJsonLeniently(path)).toBeUndefined();
  expect(await readFile(path, 'utf8')).toBe('{"a": 1,}');
});

test('a temporary file left by a crash lends the target neither its mode nor its place', async () => {
  const path = join(folder, 'secret.json');
  const elsewhere = join(folder, 'elsewhere');
  await writeFile(elsewhere, 'mine');
  // Writing through this link would change `elsewhere`, and renaming it would leave a link at
  // `path`.
  await symlink(elsewhere, `${path}.corvalen.tmp`);

  await writeFileAtomic(path, 'text', { mode: 0o600 });

  expect(await readFile(elsewhere, 'utf8')).toBe('mine');
  // `lstat` looks at `path` itself, so a link there couldn't pass with the mode of its target.
  expect((await lstat(path)).mode & 0o777).toBe(0o600);
});

test('neighbours stay, whatever they are called', async () => {
  const path = join(folder, 'notes');
  await writeFile(`${path}.tmp`, 'mine');
  await writeFileAtomic(path, 'text');
  expect(await readFile(`${path}.tmp`, 'utf8')).toBe('mine');
});

test('an existing file keeps its mode and the link that leads to it', async () => {
  const [script, link] = [join(folder, 'script.sh'), join(folder, 'link.sh')];
  await writeFile(script, 'old');
  // The usual umask of 022 takes the group's write bit from a new file, so 775 shows that the mode
  // was carried over.
  await chmod(script, 0o775);
  await symlink(script, link);

  await updateFile(link, (text) => `${text} and new`);

  expect(await readFile(script, 'utf8')).toBe('old and new');
  expect((await stat(script)).mode & 0o777).toBe(0o775);
  // A rename onto the link's own path would have put a plain file here and left the script old.
  expect((await lstat(link)).isSymbolicLink()).toBe(true);
});

test('files that belong together change in one step, or none does', async () => {
  const [one, other] = [join(folder, 'one'), join(folder, 'other')];
  const add = (paths: string[], mark: string) =>
    updateFiles(paths, (now) => new Map(paths.map((path) => [path, (now.get(path) ?? '') + mark])));
  // The first two name the files in opposite order, which could leave each waiting for the other
  // if files were claimed one by one as listed.
  await Promise.all([add([one, other], 'a'), add([other, one], 'b'), add([one], 'c')]);
  // No file can lie in a file.
  await expect(add([one, join(other, 'x')], 'd')).rejects.toThrow();
  // `one` could have taken the `d`, but its partner failed, so it stays `abc`.
  expect([await readFile(one, 'utf8'), await readFile(other, 'utf8')]).toEqual(['abc', 'ab']);
  expect(await readdir(folder)).toEqual(['one', 'other']);
});
