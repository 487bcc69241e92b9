/*
 * Runs ReplacedFiles on real files with a clock passed in, so that folder names and the limit of
 * 30 days come out exactly. The steps of the first test share one project and build on the folders
 * that earlier ones left. The second test holds keep to rejecting, since the replacement comes
 * right after it.
 */
import { readlink, symlink } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { ReplacedFiles } from './replaced-files.ts';

const NOON = Date.UTC(2027, 0, 31, 12);
const DAY = 24 * 60 * 60_000;

test('what a pass replaces lies together, in a folder of its own that stays for 30 days', async () => {
  const project = await freshProject({ 'lib/Button.tsx': 'mine', 'notes.md': 'ours' });
  const first = new ReplacedFiles(project.root, () => NOON);
  await first.keep(project.at('lib/Missing.tsx'));
  // A path below a file fails with ENOTDIR, not ENOENT; both count as missing, and no folder is
  // opened.
  await first.keep(project.at('lib/Button.tsx/below'));
  expect([first.folder, await project.files('.corvalen')]).toEqual([null, []]);

  // Both calls start before a folder exists and must share the one being opened.
  await Promise.all([first.keep(project.at('lib/Button.tsx')), first.keep(project.at('notes.md'))]);
  await project.lay({ 'lib/Button.tsx': 'mine again' });
  await first.keep(project.at('lib/Button.tsx'));
  expect(first.folder).toBe('.corvalen/replaced/2027-01-31T12-00-00');
  expect(await project.files(String(first.folder))).toEqual(['lib/Button.tsx', 'lib/Button.tsx~', 'notes.md']);
  expect(await project.text(`${first.folder}/lib/Button.tsx`)).toBe('mine');

  const second = new ReplacedFiles(project.root, () => NOON);
  await symlink('notes.md', project.at('link.md'));
  await second.keep(project.at('link.md'));
  expect(second.folder).toBe(`${first.folder}-2`);
  expect(await readlink(project.at(`${second.folder}/link.md`))).toBe('notes.md');

  const later = new ReplacedFiles(project.root, () => NOON + 30 * DAY);
  await later.keep(project.at('notes.md'));
  // The limit is now this folder's own name, and only names that sort below it go. A day later it
  // is 2027-02-01T12-00-00, and both January folders go.
  expect(await project.files(String(first.folder))).toHaveLength(3);
  await new ReplacedFiles(project.root, () => NOON + 31 * DAY).keep(project.at('notes.md'));
  expect(await project.files('.corvalen/replaced')).toEqual([
    '2027-03-02T12-00-00/notes.md',
    '2027-03-03T12-00-00/notes.md',
  ]);
});

test('a file that can not be copied is not replaced', async () => {
  const project = await freshProject({ 'notes.md': 'ours', '.corvalen': 'in the way' });
  await expect(new ReplacedFiles(project.root).keep(project.at('notes.md'))).rejects.toThrow();
  // Seen from this root the file is ../notes.md, which is refused before any folder is opened.
  await expect(new ReplacedFiles(project.at('.corvalen')).keep(project.at('notes.md'))).rejects.toThrow('outside');
});
