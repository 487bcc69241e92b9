import { utimes } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshRepository } from '../../e2e/harness/repository.ts';
import { commit } from './commits.ts';
import { removeStaleLock, withLockHint } from './index-lock.ts';

test('a lock is offered for removal once it is old and no git runs, which may wait in an editor', async () => {
  const { project, repository } = await freshRepository({ 'a.json': '' });
  await project.lay({ 'a.json': 'mine', '.git/index.lock': '' });
  const refusal = await commit(repository, 'Mine');
  const hint = async (isRunning: boolean) => {
    const answer = await withLockHint(repository, refusal, async () => isRunning);
    return 'hasStaleLock' in answer;
  };
  expect(await hint(false)).toBe(false);
  const earlier = Date.now() / 1000 - 600;
  await utimes(project.at('.git/index.lock'), earlier, earlier);
  expect([await hint(false), await hint(true)]).toEqual([true, false]);
  expect(await removeStaleLock(repository, async () => true)).toMatchObject({ ok: false });
  expect(await removeStaleLock(repository, async () => false)).toEqual({ ok: true });
  expect(await commit(repository, 'Mine')).toMatchObject({ ok: true });
});
