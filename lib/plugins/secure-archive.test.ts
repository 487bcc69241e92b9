/*
 * Packs small archives, unpacks them with extractZipSecurely and compares the error message and
 * the files left on disk. The helper unpack turns a rejection into a value, so that one test can
 * check both the failure and what was written before it. The cases cover file modes, refused
 * entries and the limit on their number.
 */
import { stat } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { writeZip, type ZipEntry } from '../../e2e/harness/zip.ts';
import { extractZipSecurely, MAX_ENTRY_BYTES } from './secure-archive.ts';

/**
 * The type is in the upper four bits of a Unix mode: 0o10 for a file, which the extraction takes,
 * and 0o12 for a link, which it refuses.
 */
const FILE = 0o100000;
const LINK = 0o120000;

/** Unpacks into `out` and answers the folder around it, where an escape would show. */
async function unpack(entries: ZipEntry[]) {
  const folder = await freshProject({ 'out/.keep': '' });
  const archive = await writeZip(folder.at('archive.zip'), entries);
  const failure = await extractZipSecurely(archive, folder.at('out')).then(
    () => null,
    (error: Error) => error.message,
  );
  const files = (await folder.files()).filter((name) => !/archive.zip|\.keep/.test(name));
  return { folder, failure, files };
}

test('files land where their names lead, with the modes that are safe to take over', async () => {
  // A file ends up with 0o600 | (mode & 0o155): 0o666 gives 0o600 | 0o044 = 0o644, and 0o4755
  // loses its set-id bit. Without a mode, 0o600 remains.
  const modes = { 'run.sh': 0o777, 'text.md': 0o666, 'own.md': 0o600, 'set-id': 0o4755, foreign: undefined };
  const { folder, failure, files } = await unpack([
    { name: 'folder/', mode: 0o040755 },
    { name: 'a/../b.txt', content: 'b' },
    { name: 'データ/ü #1%.txt', content: 'named in other scripts' },
    ...Object.entries(modes).map(([name, mode]) => ({ name, ...(mode && { mode: FILE | mode }) })),
  ]);
  expect(failure).toBeNull();
  expect(files).toEqual(
    ['out/b.txt', 'out/データ/ü #1%.txt', ...Object.keys(modes).map((name) => `out/${name}`)].sort(),
  );
  // The mask drops the file type but keeps the set-id bits, so that one taken over would show.
  const written = async (name: string) => ((await stat(folder.at(`out/${name}`))).mode & 0o7777).toString(8);
  expect(await Promise.all([...Object.keys(modes), 'folder'].map(written))).toEqual([
    '755',
    '644',
    '600',
    '755',
    '600',
    '700',
  ]);
});

// "../outside" begins like the destination "out", so comparing bare path prefixes would let it
// pass.
test.each<[string, ZipEntry, string]>([
  ['a climb out of the folder', { name: '../x' }, 'Zip entry ../x escapes the extraction directory.'],
  ['an absolute path', { name: '/tmp/x' }, 'Zip entry /tmp/x escapes the extraction directory.'],
  ['a neighbour with a longer name', { name: '../outside' }, 'Zip entry ../outside escapes the extraction directory.'],
  ['a link inside', { name: 'l', content: 'a', mode: LINK | 0o777 }, 'Zip entry l is a link or unsupported file type.'],
  ['a secret entry', { name: 's', flags: 1 }, 'Encrypted zip entry s is not supported.'],
  ['a damaged file', { name: 'd', content: 'x', checksum: 1 }, 'Zip entry d is damaged. Download the archive again.'],
  ['a file too large', { name: 'l', size: MAX_ENTRY_BYTES + 1 }, 'Zip archive exceeds the safe extraction limit.'],
  ['a second file of the same name', { name: 'a' }, expect.stringContaining('EEXIST') as unknown as string],
])('%s ends the extraction', async (_, entry, sentence) => {
  // The first entry shows that earlier files stay, and "z" that nothing after the bad one is
  // written.
  const { failure, files } = await unpack([{ name: 'a', content: 'first' }, entry, { name: 'z' }]);
  // Unlike toBe, toEqual also takes the matcher in the last row.
  expect(failure).toEqual(sentence);
  // What is damaged shows at its end, when it is written.
  expect(files.filter((name) => name !== 'out/d')).toEqual(['out/a']);
});

test('ten thousand entries are taken, and not one more', async () => {
  // Mostly one folder over and over, which costs no writing.
  const entries = Array.from({ length: 10_000 }, (_, index) => ({ name: index === 9999 ? 'last' : 'a/' }));
  // Entry 10,000 is "last", which still lands; entry 10,001 breaks the limit before it is written.
  const { failure, files } = await unpack([...entries, { name: 'one more' }]);
  expect(failure).toBe('Zip archive exceeds the safe extraction limit.');
  expect(files).toEqual(['out/last']);
});
