import { git, otherwise, type Repository } from '../git-command.ts';

/** Makes a commit that no branch leads to yet. `message` has its paragraphs. */
export async function commitTree(
  repository: Repository,
  tree: string,
  parents: string[],
  ...message: string[]
): Promise<string> {
  // Only this command doesn't ask the settings by itself.
  const signs = await git(repository, ['config', '--type=bool', '--get', 'commit.gpgSign']).catch(otherwise(''));
  return git(repository, [
    'commit-tree',
    ...(signs === 'true' ? ['-S'] : []),
    ...parents.flatMap((parent) => ['-p', parent]),
    ...message.flatMap((text) => ['-m', text]),
    tree,
  ]);
}
