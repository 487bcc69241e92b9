import type { GitAnswer, GitSwitched } from '../../common/project/git.ts';
import { inGitTurn, replacingFiles } from './folder-change.ts';
import { attempt, gitLines, isOption, otherwise, type Repository, refused } from './git-command.ts';
import { leaveGitBranch, returnWaitingChanges, switchTo } from './replacing/branch-change.ts';
import { replacedWhole } from './replacing/interrupted-change.ts';
import { unfinishedWork } from './repository/unfinished-work.ts';

const HEADS = 'refs/heads/';

export async function gitBranches(repository: Repository): Promise<{ branches: string[]; current: string }> {
  const lines = await gitLines(repository, ['branch', '--format=%(refname)|%(HEAD)']).catch(otherwise([]));
  // A commit that is checked out without a branch is listed too, in words.
  const found = lines.filter((line) => line.startsWith(HEADS));
  const name = (line: string) => line.slice(HEADS.length, line.lastIndexOf('|'));
  return { branches: found.map(name), current: found.filter((line) => line.endsWith('*')).map(name)[0] ?? '' };
}

/** The branch starts here, and uncommitted changes stay in the files. */
export function createGitBranch(repository: Repository, branch: string): Promise<GitAnswer> {
  return attempt(async () => {
    const refusal = refusedName(branch);
    if (refusal) return refused(refusal);
    return inGitTurn(repository, async () => {
      const obstacle = unfinishedWork(repository);
      if (obstacle) return refused(obstacle);
      // Some people's settings make a new branch follow the one it starts from; a push would then go there.
      await replacedWhole(repository, ['checkout', '--no-track', '-b', branch]);
      return { ok: true };
    });
  });
}

/** With `stash`, uncommitted changes move along. Without it, git refuses where they are in the way. */
export function switchGitBranch(repository: Repository, branch: string, stash = false): Promise<GitSwitched> {
  return attempt(async () => {
    const obstacle = refusedName(branch);
    if (obstacle) return refused(obstacle);
    return replacingFiles(repository, async () => {
      const change = { target: branch, commits: [branch], stash };
      const left = await leaveGitBranch(repository, change, () => switchTo(repository, branch));
      return left.ok && !left.stashKept ? returnWaitingChanges(repository, branch) : left;
    });
  });
}

export function refusedName(branch: string): string | null {
  return isOption(branch) ? `"${branch}" can't be a branch: a name can't begin with "-".` : null;
}
