import { join } from 'node:path';
import { ProcessFailure } from '../../process/run-process.ts';
import { git, NETWORK_TIMEOUT, otherwise, type Repository } from '../git-command.ts';
import { fromTop } from '../repository/work-tree.ts';
import { listChanges, SUBMODULE } from './differing-files.ts';

/**
 * Has submodules follow a change of the files. Git leaves them at the commit that the old files named, and the next
 * commit would take back what a colleague has updated there. One that had left its commit `before` stays where it is.
 */
export async function updateSubmodules(
  repository: Repository,
  before: string[],
  options: string[] = [],
): Promise<void> {
  const behind = (await movedSubmodules(repository)).filter((path) => !before.includes(path));
  if (behind.length === 0) return;
  const places = behind.map((path) => `:(top,literal)${path}`);
  // A submodule whose uncommitted work is in the way stays, too.
  const update = ['submodule', 'update', '--recursive', ...options, '--', ...places];
  await git(repository, update, NETWORK_TIMEOUT).catch(otherwise(''));
}

/** The submodules that have another commit open than the one recorded here. */
export async function movedSubmodules(repository: Repository): Promise<string[]> {
  return [...(await recordedCommits(repository)).keys()];
}

/**
 * Those that haven't followed: work in them was in the way, or their remote couldn't be reached. A commit that took their
 * state would take back what a colleague has updated.
 */
export async function submodulesLeftBehind(repository: Repository): Promise<string[]> {
  const moved = [...(await recordedCommits(repository))];
  if (moved.length === 0) return [];
  const top = await fromTop(repository);
  const areBehind = await Promise.all(
    moved.map(([path, recorded]) =>
      git({ ...top, folder: join(top.folder, path) }, ['merge-base', '--is-ancestor', 'HEAD', recorded]).then(
        () => true,
        // With 1 git says no. Otherwise it doesn't know the recorded commit, so that nothing here can build on it.
        (failure) => !(failure instanceof ProcessFailure && failure.code === 1),
      ),
    ),
  );
  return moved.flatMap(([path], index) => (areBehind[index] ? [path] : []));
}

/** By the paths of the submodules that have another one open. */
async function recordedCommits(repository: Repository): Promise<Map<string, string>> {
  // Those that somebody has removed or put in a file's place aren't among them.
  const list = ['diff', '--diff-filter=M', '--ignore-submodules=dirty'];
  const changes = await listChanges(repository, list).catch(otherwise([]));
  return new Map(changes.flatMap(([path, { here, mode }]) => (here && mode === SUBMODULE ? [[path, here]] : [])));
}
