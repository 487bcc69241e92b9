/*
 * Checks when a left-over `index.lock` is offered for removal, and how lists of processes tell
 * whether a git may hold it. Both tests pass in what runs, so the processes of the machine don't
 * matter.
 */
import { utimes } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshRepository } from '../../e2e/harness/repository.ts';
import { switchGitBranch } from './branches.ts';
import { commit } from './commits.ts';
import { mayHoldLock, removeStaleLock, withLockHint } from './index-lock.ts';

test('a lock is offered for removal once it is old and no git runs, which may wait in an editor', async () => {
  const { project, repository, run } = await freshRepository({ 'a.json': '' });
  await run('branch', 'side');
  await project.lay({ 'a.json': 'mine', '.git/index.lock': '' });
  // The lock stops both commands, and the hint depends on each refusal naming `index.lock`.
  const refusals = [await commit(repository, 'Mine'), await switchGitBranch(repository, 'side', true)];
  const hints = (isRunning: boolean) =>
    Promise.all(
      refusals.map(
        async (refusal) => 'hasStaleLock' in (await withLockHint(repository, refusal, async () => isRunning)),
      ),
    );
  // The lock has only just been written, so it isn't stale even when no git runs.
  expect(await hints(false)).toEqual([false, false]);
  // `utimes` takes seconds. Ten minutes back is well past the three of `STALE_MS`.
  const earlier = Date.now() / 1000 - 600;
  await utimes(project.at('.git/index.lock'), earlier, earlier);
  expect([await hints(false), await hints(true)]).toEqual([
    [true, true],
    [false, false],
  ]);
  expect(await removeStaleLock(repository, async () => true)).toMatchObject({ ok: false });
  expect(await removeStaleLock(repository, async () => false)).toEqual({ ok: true });
  expect(await commit(repository, 'Mine')).toMatchObject({ ok: true });
});

// Each row has a name, the list of programs, the list with arguments, and whether a lock may be
// held.
test.each<[string, string, string, boolean]>([
  ['none', '  7 node\n  8 git-lfs\n', '', false],
  ['a commit', '  9 git\n', '  9 git commit -m credential-cache--daemon\n', true],
  ['the memory of passwords', ' 10 git\n', ' 10 /usr/lib/git-core/git credential-cache--daemon /a/socket\n', false],
  [
    'the watcher of files on Windows',
    '11 git.exe\r\n',
    '11 "C:\\Program Files\\Git\\git.exe" fsmonitor--daemon run --detach\r\n',
    false,
  ],
  ['one that has just begun', '12 /usr/bin/git\n', '', true],
])('a lock can belong to a git that runs, but not to its lasting helpers: %s', async (_, programs, commands, holds) => {
  // In the last row the second list is empty, so nothing shows number 12 to be a helper, and it
  // counts.
  expect(await mayHoldLock(programs, async () => commands)).toBe(holds);
});
