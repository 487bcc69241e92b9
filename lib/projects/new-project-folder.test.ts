/*
 * Takes a new project's folder through its life on disk: opened, filled in staging, then finished
 * or discarded, with a look at what is left. The folders under way are remembered in the module,
 * so a test whose `open` succeeds also ends that folder.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { closeAtQuit, closeEverything } from '../process/quitting.ts';
import { NewProjectFolder } from './new-project-folder.ts';

test('a new project appears in one go and replaces nothing', async () => {
  const project = await freshProject({ '.git/HEAD': 'ref', '.DS_Store': '' });
  const folder = await NewProjectFolder.open(project.root);
  // `CLAUDE.md` lies both in staging and in the project, so `finish` has to settle a clash.
  await project.lay({
    '.corvalen/new-project/platforms/react/platform.yml': 'name: React',
    '.corvalen/new-project/.corvalen/pending.json': '{}',
    '.corvalen/new-project/CLAUDE.md': 'ours',
    'CLAUDE.md': 'written meanwhile',
  });
  // Refused by the set of folders under way, before the disk is looked at. The first opening keeps
  // its claim.
  await expect(NewProjectFolder.open(project.root)).rejects.toThrow('Directory is not empty');
  await folder.finish();
  expect(await project.files()).toEqual([
    '.DS_Store',
    '.corvalen/pending.json',
    '.git/HEAD',
    'CLAUDE.md',
    'platforms/react/platform.yml',
  ]);
  expect(await project.text('CLAUDE.md')).toBe('written meanwhile');
});

test('what an ended application left of a project is in nobody’s way', async () => {
  const project = await freshProject({ '.corvalen/new-project/tokens/brands.json': '{' });
  const folder = await NewProjectFolder.open(project.root);
  await folder.discard();
  expect(await project.files()).toEqual([]);
});

// `.corvalen` may hold nothing but `new-project`, so `git.json` in it counts as content.
test.each(['README.md', '.corvalen/git.json', 'tokens/brands.json'])('a folder with %s is not empty', async (path) => {
  const project = await freshProject({ [path]: '' });
  await expect(NewProjectFolder.open(project.root)).rejects.toThrow(
    'Directory is not empty. Please choose an empty directory for a new project.',
  );
  expect(await project.files()).toEqual([path]);
});

test('quitting waits until what isn’t finished is gone', async () => {
  const parent = await freshProject();
  const folder = await NewProjectFolder.open(parent.at('Acme'));
  // Not awaited: the work stands still until `closeEverything` leads to `resolve`, and `discard`
  // has to be done before that call returns.
  void folder.make(async () => {
    await new Promise<void>((resolve) => closeAtQuit(resolve));
    await folder.discard();
  });
  await closeEverything();
  expect(existsSync(parent.at('Acme'))).toBe(false);
});

test('a file in the place of the folder is named', async () => {
  const parent = await freshProject({ Acme: 'notes' });
  // The check for a file comes first, since `readdir` fails on one and `isEmpty` takes that for an
  // empty folder.
  await expect(NewProjectFolder.open(parent.at('Acme'))).rejects.toThrow(`${parent.at('Acme')} is a file.`);
});

test('a folder that was made for a project goes with it', async () => {
  const parent = await freshProject();
  const folder = await NewProjectFolder.open(parent.at('Acme'));
  expect(existsSync(folder.staging)).toBe(true);
  await folder.discard();
  expect(existsSync(parent.at('Acme'))).toBe(false);
});
