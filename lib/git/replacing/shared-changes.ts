import { git, otherwise, type Repository } from '../git-command.ts';
import { projectPrefix, stage } from '../repository/staging.ts';
import { readWorkTree } from '../repository/work-tree.ts';
import { differingFiles, type FileVersions } from './differing-files.ts';

/** What one command has room for. Where more files changed alike, somebody has copied a branch by hand. */
const MOST = 100;

/**
 * Does what git refuses while changes are in the way, also where `target` holds the very same ones: the studio makes a
 * few files in every project that lacks them, whatever the branch and on every colleague's machine.
 */
export async function pastSharedChanges(
  repository: Repository,
  target: string,
  work: () => Promise<unknown>,
): Promise<void> {
  try {
    await work();
  } catch (failure) {
    const shared = await stageSharedChanges(repository, target).catch(otherwise<string[]>([]));
    if (shared.length === 0) throw failure;
    try {
      await work();
    } catch (other) {
      await git(repository, ['--literal-pathspecs', 'reset', '--quiet', '--', ...shared]);
      throw other;
    }
  }
}

/** Git minds none of them once they are staged. Answers their paths in the project. */
export async function stageSharedChanges(repository: Repository, target: string): Promise<string[]> {
  const { changes } = await readWorkTree(repository, 'all');
  // What is staged already may differ from the file.
  const loose = changes.filter(({ state }) => state === ' M' || state === '??');
  const theirs = loose.length > 0 ? await differingFiles(repository, 'HEAD', target) : new Map<string, FileVersions>();
  const both = loose.filter(({ path }) => theirs.has(path));
  if (both.length === 0 || both.length > MOST) return [];
  const prefix = await projectPrefix(repository);
  const paths = both.map(({ path }) => path.slice(prefix.length));
  const ours = (await git(repository, ['hash-object', '--', ...paths])).split('\n');
  const shared = paths.filter((_, index) => ours[index] === theirs.get(both[index]?.path ?? '')?.there);
  if (shared.length > 0) await stage(repository, shared);
  return shared;
}
