import { git, gitFields, NETWORK_TIMEOUT, otherwise, type Repository } from '../git-command.ts';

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
  const list = ['diff', '--raw', '--no-renames', '--ignore-submodules=dirty', '-z'];
  const fields = await gitFields(repository, list).catch(otherwise<string[]>([]));
  // ":160000 160000 <recorded> <open> M", then the path.
  return fields.filter((_, index) => fields[index - 1]?.startsWith(':160000 160000 '));
}
