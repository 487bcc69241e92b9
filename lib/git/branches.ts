import type { GitAnswer, GitSwitched } from '../../common/git.ts';
import { attempt, failureText, git, gitFields, isOption, otherwise, type Repository, refused } from './git-command.ts';
import { changesWaitingFor, KEPT_IN_STASH, restoreStash, stashChanges } from './stash.ts';
import { currentBranch } from './status.ts';
import { unfinishedWork } from './unfinished-work.ts';

const HEADS = 'refs/heads/';

export async function branches(repository: Repository): Promise<{ branches: string[]; current: string }> {
  const list = ['branch', '--format=%(refname)|%(HEAD)'];
  const lines = (await git(repository, list).catch(otherwise(''))).split('\n');
  // A commit that is checked out without a branch is listed too, in words.
  const found = lines.filter((line) => line.startsWith(HEADS));
  const name = (line: string) => line.slice(HEADS.length, line.lastIndexOf('|'));
  return { branches: found.map(name), current: found.filter((line) => line.endsWith('*')).map(name)[0] ?? '' };
}

/** The branch starts here, and uncommitted changes stay in the files. */
export function createBranch(repository: Repository, branch: string): Promise<GitAnswer> {
  return attempt(async () => {
    const obstacle = refusedName(branch) ?? (await unfinishedWork(repository));
    if (obstacle) return refused(obstacle);
    // Some people's settings make a new branch follow the one it starts from; a push would then go there.
    await changeBranch(repository, ['--no-track', '-b', branch], branch);
    return { ok: true };
  });
}

/** With `stash`, uncommitted changes move along, new files included. Without it, git refuses where they are in the way. */
export async function checkout(repository: Repository, branch: string, stash = false): Promise<GitSwitched> {
  const obstacle = refusedName(branch) ?? (await unfinishedWork(repository)) ?? (await looseCommits(repository));
  if (obstacle) return refused(obstacle);

  let isStashed = false;
  try {
    isStashed = stash && (await stashChanges(repository, branch));
    // Without the dashes, git takes the name of a file for just that, and discards its changes.
    await changeBranch(repository, [branch, '--'], branch);
  } catch (failure) {
    const error = failureText(failure);
    const dirty = isAboutChanges(error) || (!isStashed && (await hasChangesInTheWay(repository, branch)));
    const isKept = isStashed && !(await restoreStash(repository));
    return { ...refused(isKept ? `${error}\n${KEPT_IN_STASH}` : error), dirty };
  }
  if (isStashed) return (await restoreStash(repository)) ? { ok: true } : { ok: true, stashKept: true };
  return returnWaitingChanges(repository, branch);
}

export function refusedName(branch: string): string | null {
  return isOption(branch) ? `"${branch}" can't be a branch: a name can't begin with "-".` : null;
}

/** Commits that were made without a branch; leaving them, nothing would lead back. */
async function looseCommits(repository: Repository): Promise<string | null> {
  if ((await currentBranch(repository)) !== 'HEAD') return null;
  const count = ['rev-list', '--count', 'HEAD', '--not', '--branches', '--tags', '--remotes'];
  return (await git(repository, count).catch(otherwise('0'))) === '0'
    ? null
    : 'The last commits belong to no branch and would be lost. Create a branch for them first, then switch.';
}

async function changeBranch(repository: Repository, args: string[], branch: string): Promise<void> {
  const before = await currentBranch(repository);
  try {
    await git(repository, ['checkout', ...args]);
  } catch (failure) {
    // Git also reports a hook that fails after the switch, as one does that misses its program.
    const now = await currentBranch(repository);
    if (now === before || now !== branch) throw failure;
  }
}

function isAboutChanges(error: string): boolean {
  return /would be overwritten|commit your changes or stash/i.test(error);
}

/** For a git that speaks another language: whether a changed file differs between here and the branch. */
async function hasChangesInTheWay(repository: Repository, branch: string): Promise<boolean> {
  const differing = ['diff', '--name-only', '--no-renames', '-z', 'HEAD', branch, '--'];
  const changed = ['diff', '--name-only', '--no-renames', '-z', 'HEAD', '--'];
  const created = ['ls-files', '--others', '--exclude-standard', '--full-name', '-z', '--', ':/'];
  const [there, ...here] = await Promise.all(
    [differing, changed, created].map((args) => gitFields(repository, args).catch(otherwise<string[]>([]))),
  );
  return here.flat().some((path) => there?.includes(path));
}

async function returnWaitingChanges(repository: Repository, branch: string): Promise<GitSwitched> {
  const place = await changesWaitingFor(repository, branch);
  if (place === null) return { ok: true };
  const isClean = (await git(repository, ['status', '--porcelain', '--ignore-submodules=dirty'])) === '';
  if (!isClean) return { ok: true };
  return (await restoreStash(repository, place)) ? { ok: true, stashReturned: true } : { ok: true, stashKept: true };
}
