/*
 * Runs checkedInstall on a throwaway project, with a callback in npm's place that lays files and
 * then returns a stderr text or throws. The number of files left tells whether node_modules was
 * kept or removed as a whole. The last test makes two runs on one project, since the second acts
 * on the mark that the first leaves.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { checkedInstall } from './checked-install.ts';
import { ProcessFailure } from './run-process.ts';

/**
 * The linked package gets no package.json in WHOLE and needs none: entries with `link` are passed
 * over in the search for missing ones.
 */
const LIST = { packages: { 'node_modules/vite': {}, 'node_modules/ui': { link: true } } };
const WHOLE = { 'node_modules/.package-lock.json': LIST, 'node_modules/vite/package.json': '{}' };
const SPACE = 'npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device, write\n';

test.each<[string, Record<string, string | object>, string, string | null]>([
  ['with all packages', WHOLE, '', null],
  ['without files of some', WHOLE, SPACE, 'ENOSPC: no space left'],
  ['with a part of one', { ...WHOLE, 'node_modules/vite/package.json': '' }, '', '(node_modules/vite)'],
])('an installation that ends well, %s', async (_, files, stderr, fault) => {
  const library = await freshProject({ 'package.json': {} });
  const install = checkedInstall(library.root, async () => {
    await library.lay(files);
    return { stderr };
  });
  if (fault === null) await install;
  else await expect(install).rejects.toThrow(fault);
  expect(await library.files()).toHaveLength(fault === null ? 3 : 1);
});

test('one that fails leaves no part of new packages, and the earlier ones', async () => {
  for (const earlier of [{}, WHOLE]) {
    const library = await freshProject({ 'package.json': {}, ...earlier });
    const install = checkedInstall(library.root, async () => {
      await library.lay({ 'node_modules/vite/index.js': '' });
      throw new Error('offline');
    });
    await expect(install).rejects.toThrow('offline');
    // Over {} the folder is new and goes as a whole, which leaves 1 file. Over WHOLE it stays: 3
    // files and the index.js make 4.
    expect(await library.files()).toHaveLength(earlier === WHOLE ? 4 : 1);
  }
});

test('after one that was killed, the next begins with no packages', async () => {
  const library = await freshProject({ 'package.json': {}, ...WHOLE });
  const cutOff = checkedInstall(library.root, async () => {
    await library.lay({ 'node_modules/half/package.json': '{}' });
    // Both `killed` and the signal are set, so this counts as a kill on Windows and elsewhere, and
    // the mark stays.
    const end = { stdout: '', stderr: '', killed: true, signal: 'SIGKILL', code: 'SIGKILL' } as const;
    throw new ProcessFailure('npm was cancelled', end);
  });
  await expect(cutOff).rejects.toThrow('cancelled');
  await checkedInstall(library.root, async () => {
    expect(await library.files()).not.toContain('node_modules/half/package.json');
    await library.lay(WHOLE);
    return { stderr: '' };
  });
  expect(await library.files()).toHaveLength(3);
});
