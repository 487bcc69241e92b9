/*
 * Brings one stash entry back into the project's files, either onto them as they are or onto a new
 * branch. The entry is looked up and the index checked before anything moves; `bringBack` comes
 * last, and a failed move to the new branch ends the work before it.
 */
import type { GitAnswer } from '../../common/project/git.ts';
import { replacingFiles } from './folder-change.ts';
import { attempt, type Repository, refused, tipOf } from './git-command.ts';
import { bringBack, leaveGitBranch } from './replacing/branch-change.ts';
import { replacedWhole } from './replacing/interrupted-change.ts';
import { requireIndex, waitingChanges } from './replacing/stash.ts';

/** Puts back changes that wait in the stash; `apart`, on a new branch at the commit that they were made on, where they fit. */
export function returnStashed(repository: Repository, id: string, apart = false): Promise<GitAnswer> {
  return attempt(() =>
    replacingFiles(repository, async () => {
      const waiting = (await waitingChanges(repository)).find((entry) => entry.id === id);
      if (!waiting) return refused('These changes aren’t in git’s stash any more.');
      await requireIndex(repository);
      if (apart) {
        const branch = await freeName(repository, waiting.branch || 'changes');
        // The first parent of a stash entry is the commit that was checked out when it was made.
        const change = { target: branch, commits: [`${id}^1`], stash: false };
        const left = await leaveGitBranch(repository, change, async () => {
          const create = ['checkout', '--no-overwrite-ignore', '--no-track', '-b', branch, `${id}^1`];
          await replacedWhole(repository, create);
          return { ok: true };
        });
        if (!left.ok) return left;
      }
      return bringBack(repository, id);
    }),
  );
}

/** For what is put aside from a branch. */
export async function freeName(repository: Repository, branch: string): Promise<string> {
  const name = `${branch}-put-aside`;
  for (let count = 1; ; count += 1) {
    const candidate = count === 1 ? name : `${name}-${count}`;
    // An empty tip means that no branch has the name. For "card" the tries are "card-put-aside",
    // then "card-put-aside-2".
    if ((await tipOf(repository, `refs/heads/${candidate}`)) === '') return candidate;
  }
}
