import type { GitAnswer, GitSwitched } from '../../../common/project/git.ts';
import { noted } from '../folder-change.ts';
import { attempt, git, gitFields, otherwise, type Repository, refused } from '../git-command.ts';
import { openOwnWriting } from '../own-writing.ts';
import { stage } from '../repository/staging.ts';
import { unfinishedWork } from '../repository/unfinished-work.ts';
import { currentGitBranch, fromTop, readWorkTree } from '../repository/work-tree.ts';
import { readNote } from './change-note.ts';
import { differingFiles, type FileVersions } from './differing-files.ts';
import { replacedWhole } from './interrupted-change.ts';
import { pastSharedChanges } from './shared-changes.ts';
import { changesFitOnto, changesWaitingFor, isClean, newestStash, restoreStash, stashChanges } from './stash.ts';

/**
 * Leaves the branch by `go`, which takes the files to `commits`, unless that would lose something. With `stash`,
 * uncommitted changes move along, new files included; where they don't fit, they wait for the way back. What the studio
 * writes itself is no reason to ask for that.
 */
export async function leaveGitBranch(
  repository: Repository,
  { target, commits, stash }: { target: string; commits: string[]; stash: boolean },
  go: () => Promise<GitSwitched>,
): Promise<GitSwitched> {
  const obstacle = unfinishedWork(repository) ?? (await looseCommits(repository));
  if (obstacle) return refused(obstacle);
  const left = await noted(repository, { target, commits }, async () => {
    const movesAlong = stash || (await fitsOnto(repository, commits.at(-1) ?? target, 'own writing'));
    return movesAlong ? carryingChanges(repository, target, go) : go();
  });
  if (left.ok || (await currentGitBranch(repository)) === target || (await readNote(repository))) return left;
  // Asked only once the files are as they were.
  return { ...left, dirty: !stash && (await hasChangesInTheWay(repository, target, left.error)) };
}

/**
 * Whether the uncommitted changes that are in the way fit onto a commit; for "own writing", whether it is also only there
 * that they meet. Belongs into a change that is noted, as `carryingChanges` does.
 */
export async function fitsOnto(repository: Repository, commit: string, where: 'anywhere' | 'own writing') {
  const met = (await readNote(repository))?.own ?? [];
  if (met.length === 0) return false;
  const [writing, top] = await Promise.all([openOwnWriting(repository), fromTop(repository)]);
  const isOwn = await Promise.all(met.map(writing.isAllOf));
  if (where === 'own writing' && !isOwn.every(Boolean)) return false;
  const { changes } = await readWorkTree(top, 'all');
  const isNew = (path: string) => changes.some((change) => change.state === '??' && change.path === path);
  // Git merges what it knows on both sides, and brings back no new file over another.
  const created = met.filter((path, index) => isOwn[index] && isNew(path));
  if (created.length > 0) await stage(top, created);
  const fits = await changesFitOnto(repository, commit);
  if (!fits && created.length > 0) await git(top, ['--literal-pathspecs', 'reset', '--quiet', '--', ...created]);
  return fits;
}

/** Belongs into a change that is noted: after a failure, the changes come back once the files are as they were. */
export async function carryingChanges(
  repository: Repository,
  target: string,
  go: () => Promise<GitSwitched>,
): Promise<GitSwitched> {
  const before = await newestStash(repository);
  await stashChanges(repository, target);
  const gone = await go();
  const entry = await newestStash(repository);
  if (!gone.ok || entry === before || (await bringBack(repository, entry)).ok) return gone;
  return { ok: true, stashKept: true };
}

export async function switchTo(repository: Repository, branch: string): Promise<GitSwitched> {
  return attempt(async () => {
    // Without the dashes, git takes the name of a file for just that, and discards its changes. What it ignores, as keys
    // in `.env`, it would replace by the branch's own file, and delete on the way back.
    await pastSharedChanges(repository, branch, () =>
      replacedWhole(repository, ['checkout', '--no-overwrite-ignore', branch, '--']),
    );
    return { ok: true };
  });
}

/** Brings back what didn't fit when this branch was left, once no other file is being changed. */
export async function returnWaitingChanges(repository: Repository, branch: string): Promise<GitSwitched> {
  const entry = await changesWaitingFor(repository, branch);
  if (entry === null || !(await isClean(repository, 'no'))) return { ok: true };
  return (await bringBack(repository, entry)).ok ? { ok: true, stashReturned: true } : { ok: true, stashKept: true };
}

/** Refuses where the changes don't fit onto the files as they are. */
export function bringBack(repository: Repository, entry: string): Promise<GitAnswer> {
  const change = { target: 'the changes', commits: [], returning: entry };
  return noted(repository, change, async (): Promise<GitAnswer> => {
    if (await restoreStash(repository, entry)) return { ok: true };
    return refused(
      'These changes don’t fit onto the files as they are, since both have changed the same. They can come back on a new branch.',
    );
  });
}

/** Commits that were made without a branch: nothing would lead back to them. */
async function looseCommits(repository: Repository): Promise<string | null> {
  if ((await currentGitBranch(repository)) !== 'HEAD') return null;
  const count = ['rev-list', '--count', 'HEAD', '--not', '--branches', '--tags', '--remotes'];
  return (await git(repository, count)) === '0'
    ? null
    : 'The last commits belong to no branch and would be lost. Create a branch for them first, then switch.';
}

async function hasChangesInTheWay(repository: Repository, branch: string, error: string): Promise<boolean> {
  if (/would be overwritten|commit your changes or stash/i.test(error)) return !(await isClean(repository));
  // For a git that speaks another language: whether a changed file differs between here and the branch.
  const changed = ['diff', '--name-only', '--no-renames', '-z', 'HEAD', '--'];
  const created = ['ls-files', '--others', '--exclude-standard', '--full-name', '-z', '--', ':/'];
  const [there, ...here] = await Promise.all([
    differingFiles(repository, 'HEAD', branch).catch(otherwise(new Map<string, FileVersions>())),
    ...[changed, created].map((args) => gitFields(repository, args).catch(otherwise<string[]>([]))),
  ]);
  return here.flat().some((path) => there.has(path));
}
