import type { GitSwitched } from '../../common/project/git.ts';
import { attempt, failureText, git, gitFields, otherwise, type Repository, refused } from './git-command.ts';
import { pastSharedChanges, stageSharedChanges } from './shared-changes.ts';
import { isClean, newestStash, restoreStash, stashChanges } from './stash.ts';
import { currentGitBranch } from './status.ts';
import { withSubmodules } from './submodules.ts';
import { unfinishedWork } from './unfinished-work.ts';

/**
 * Leaves the branch by `go`, unless that would lose something. With `stash`, uncommitted changes move along, new files
 * included; where they don't fit, they wait for the way back.
 */
export async function leaveGitBranch(
  repository: Repository,
  target: string,
  stash: boolean,
  go: () => Promise<GitSwitched>,
): Promise<GitSwitched> {
  const obstacle = (await unfinishedWork(repository)) ?? (await looseCommits(repository));
  if (obstacle) return refused(obstacle);
  if (!stash) return go();

  const before = await newestStash(repository);
  const left = await attempt(async () => {
    // They would not come back: the files are there already.
    await stageSharedChanges(repository, target).catch(otherwise([]));
    await stashChanges(repository, target);
    return go();
  });
  // Also after a failure: it may have come once the changes were off the disk.
  const isStashed = (await newestStash(repository)) !== before;
  if (!isStashed || (await restoreStash(repository))) return left;
  return left.ok
    ? { ok: true, stashKept: true }
    : { ...left, error: `${left.error}\nYour uncommitted changes are kept in git's stash.` };
}

export async function switchTo(repository: Repository, branch: string): Promise<GitSwitched> {
  try {
    // Without the dashes, git takes the name of a file for just that, and discards its changes. What it ignores, as keys
    // in `.env`, it would replace by the branch's own file, and delete on the way back.
    await withSubmodules(repository, () =>
      pastSharedChanges(repository, branch, () =>
        runCheckout(repository, ['--no-overwrite-ignore', branch, '--'], branch),
      ),
    );
    return { ok: true };
  } catch (failure) {
    const error = failureText(failure);
    const isAboutChanges = /would be overwritten|commit your changes or stash/i.test(error);
    const isInTheWay = isAboutChanges ? !(await isClean(repository)) : await hasChangesInTheWay(repository, branch);
    return { ...refused(error), dirty: isInTheWay };
  }
}

export async function runCheckout(repository: Repository, args: string[], branch: string): Promise<void> {
  const before = await currentGitBranch(repository);
  try {
    await git(repository, ['checkout', ...args]);
  } catch (failure) {
    // Git also reports a hook that fails after the switch, as one does that misses its program.
    const now = await currentGitBranch(repository);
    if (now === before || now !== branch) throw failure;
  }
}

/** Commits that were made without a branch: nothing would lead back to them. */
async function looseCommits(repository: Repository): Promise<string | null> {
  if ((await currentGitBranch(repository)) !== 'HEAD') return null;
  const count = ['rev-list', '--count', 'HEAD', '--not', '--branches', '--tags', '--remotes'];
  return (await git(repository, count)) === '0'
    ? null
    : 'The last commits belong to no branch and would be lost. Create a branch for them first, then switch.';
}

/** For a git that speaks another language: whether a changed file differs between here and the branch. */
async function hasChangesInTheWay(repository: Repository, branch: string): Promise<boolean> {
  const differing = ['diff', '--name-only', '--no-renames', '-z', 'HEAD', branch, '--'];
  const changed = ['diff', '--name-only', '--no-renames', '-z', 'HEAD', '--'];
  const created = ['ls-files', '--others', '--exclude-standard', '--full-name', '-z', '--', ':/'];
  const [there = [], ...here] = await Promise.all(
    [differing, changed, created].map((args) => gitFields(repository, args).catch(otherwise<string[]>([]))),
  );
  const blocked = new Set(there);
  return here.flat().some((path) => blocked.has(path));
}
