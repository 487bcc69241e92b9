import { git, gitFields, NETWORK_TIMEOUT, otherwise, type Repository } from './git-command.ts';

/**
 * Makes a change to the files, and submodules follow. Git leaves them at the commit that the old files named, and the next
 * commit would take back what a colleague has updated there. One that had left its commit before stays where it is.
 */
export async function withSubmodules<Answer>(repository: Repository, change: () => Promise<Answer>): Promise<Answer> {
  const before = await movedSubmodules(repository);
  const answer = await change();
  const behind = (await movedSubmodules(repository)).filter((path) => !before.includes(path));
  if (behind.length > 0) {
    const places = behind.map((path) => `:(top,literal)${path}`);
    // One with uncommitted work that is in the way stays, too.
    await git(repository, ['submodule', 'update', '--recursive', '--', ...places], NETWORK_TIMEOUT).catch(
      otherwise(''),
    );
  }
  return answer;
}

/** Those that have another commit open than the one recorded here. */
async function movedSubmodules(repository: Repository): Promise<string[]> {
  const list = ['diff', '--raw', '--no-renames', '--ignore-submodules=dirty', '-z'];
  const fields = await gitFields(repository, list).catch(otherwise<string[]>([]));
  // ":160000 160000 <recorded> <open> M", then the path.
  return fields.filter((_, index) => fields[index - 1]?.startsWith(':160000 160000 '));
}
