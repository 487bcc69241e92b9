/*
 * Checks that `differingFiles` returns every entry when git's answer is very large.
 */
import { expect, test } from 'vitest';
import { freshRepository } from '../../../e2e/harness/repository.ts';
import { differingFiles } from './differing-files.ts';

test('the list of what two branches have otherwise may be long', async () => {
  const names = Array.from({ length: 250 }, (_, index) => `icons/${index}.svg`);
  const here = await freshRepository(Object.fromEntries(names.map((name) => [name, ''])));
  // Only in git, where a path may be as long as it likes.
  const folder = 'a-long-name/'.repeat(300);
  // Each copy adds 250 paths of over 3600 characters to the index, so 12 copies make a list of
  // more than ten million.
  for (let copy = 0; copy < 12; copy += 1) await here.run('read-tree', `--prefix=${folder}${copy}`, 'HEAD:icons');
  const other = await here.run('commit-tree', '-m', 'Copies', await here.run('write-tree'));
  expect((await differingFiles(here.repository, 'HEAD', other)).size).toBe(12 * names.length);
});
