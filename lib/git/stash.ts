import type { GitSwitched } from '../../common/project/git.ts';
import { git, otherwise, type Repository, tipOf } from './git-command.ts';

const MESSAGE = 'corvalen: auto-stash before switching to ';
const LEFTOVERS = 'corvalen: what was left of restoring a stash';

/** Empty when there is none. */
export function newestStash(repository: Repository): Promise<string> {
  return tipOf(repository, 'refs/stash');
}

/** Takes the uncommitted changes off the disk, new files included. A clean tree makes no entry. */
export async function stashChanges(repository: Repository, target: string): Promise<void> {
  await pushStash(repository, `${MESSAGE}${target}`);
}

/** Puts stashed changes back. Where they don't fit, they stay in the stash and the files as they were. */
export async function restoreStash(repository: Repository, entry = 0): Promise<boolean> {
  // By a hook, an editor or the studio itself, since the branch changed.
  const written = await git(repository, ['stash', 'create']).catch(otherwise(''));
  // What was staged comes back as staged, unless that is what doesn't fit.
  for (const how of [['--index'], []]) {
    try {
      await git(repository, ['stash', 'pop', ...how, `stash@{${entry}}`]);
      return true;
    } catch {
      await undoHalfRestored(repository, entry).catch(otherwise(undefined));
      if (written) await git(repository, ['stash', 'apply', written]).catch(otherwise(''));
    }
  }
  return false;
}

/** The stash's place of changes that didn't fit when this branch was left, or null. */
export async function changesWaitingFor(repository: Repository, branch: string): Promise<number | null> {
  const subjects = (await git(repository, ['stash', 'list', '--format=%gs']).catch(otherwise(''))).split('\n');
  const placeOf = (name: string) => subjects.findIndex((subject) => subject.startsWith(`On ${name}: ${MESSAGE}`));
  const place = placeOf(branch);
  if (place !== -1) return place;
  // Before 2.36, git noted "card" for "component/card".
  const lastPart = branch.slice(branch.lastIndexOf('/') + 1);
  const shortPlace = placeOf(lastPart);
  const isOther = shortPlace === -1 || (await tipOf(repository, `refs/heads/${lastPart}`)) !== '';
  return isOther ? null : shortPlace;
}

/** Brings back what didn't fit when this branch was left, once no other file is being changed. */
export async function returnWaitingChanges(repository: Repository, branch: string): Promise<GitSwitched> {
  const place = await changesWaitingFor(repository, branch);
  if (place === null || !(await isClean(repository, 'no'))) return { ok: true };
  return (await restoreStash(repository, place)) ? { ok: true, stashReturned: true } : { ok: true, stashKept: true };
}

/** Nothing is uncommitted, in the project or around it. New files count unless the answer is "no". */
export async function isClean(repository: Repository, newFiles: 'normal' | 'no' = 'normal'): Promise<boolean> {
  const list = ['status', '--porcelain', '--ignore-submodules=dirty', `--untracked-files=${newFiles}`];
  return (await git(repository, list)) === '';
}

async function pushStash(repository: Repository, message: string): Promise<void> {
  await git(repository, ['stash', 'push', '--include-untracked', '-m', message]);
}

/** Git leaves conflict markers in the files, and the new files that it had written by then. The stash has them all. */
async function undoHalfRestored(repository: Repository, entry: number): Promise<void> {
  await git(repository, ['reset', '--hard', '--no-recurse-submodules']);
  const before = await newestStash(repository);
  await pushStash(repository, LEFTOVERS);
  if ((await newestStash(repository)) === before) return;
  const newFiles = [`stash@{${entry + 1}}^3`, 'stash@{0}^3'];
  const others = ['diff', '--name-only', '--no-renames', '--diff-filter=d', ...newFiles];
  // Something that was written in this very moment goes back to its place.
  const isRepeated = (await git(repository, others).catch(otherwise('?'))) === '';
  await git(repository, ['stash', isRepeated ? 'drop' : 'pop']);
}
