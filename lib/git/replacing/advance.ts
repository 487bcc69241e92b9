import type { GitAnswer } from '../../../common/project/git.ts';
import { attempt, failureText, type Repository, refused } from '../git-command.ts';
import { carryingChanges, fitsOnto } from './branch-change.ts';
import { readNote } from './change-note.ts';
import { replacedWhole } from './interrupted-change.ts';
import { pastSharedChanges } from './shared-changes.ts';

const FORWARD = ['merge', '--ff-only', '--no-stat'];

/**
 * Takes the branch and its files to `target`, which is built on the current commit, or else by another command of git's.
 * Belongs into a change that is noted.
 */
export async function advance(
  repository: Repository,
  target: string,
  [command = '', ...args]: string[] = [...FORWARD, target],
  overtaken: readonly string[] = [],
): Promise<GitAnswer> {
  // What is left takes as long as the files do, and the hooks that install packages after a merge. A file that git
  // ignores here, such as a key, may be in a colleague's commit.
  const replace = () => replacedWhole(repository, [command, '--no-overwrite-ignore', ...args]);
  try {
    await pastSharedChanges(repository, target, replace, overtaken);
  } catch (failure) {
    const said = failureText(failure);
    const ignored = (await readNote(repository))?.ignored.filter((path) => said.includes(path)) ?? [];
    if (ignored.length === 0) throw failure;
    return refused(
      `Git ignores ${ignored.join(', ')} here, but somebody has committed it on the remote. Yours would be lost: move or rename it, then pull again.`,
    );
  }
  return { ok: true };
}

/** Git refuses where a file was changed on both sides, as while somebody goes on typing. What fits moves along. */
export async function advancingWithChanges(
  repository: Repository,
  target: string,
  go: () => Promise<GitAnswer>,
): Promise<GitAnswer> {
  const gone = await attempt(go);
  if (gone.ok || gone.hasParted || !(await fitsOnto(repository, target, 'anywhere'))) return gone;
  return carryingChanges(repository, target, () => attempt(go));
}
