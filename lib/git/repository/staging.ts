import { git, type Repository } from '../git-command.ts';
import { withPathList } from './many-paths.ts';
import type { Change } from './work-tree.ts';

/**
 * Stages the project's changes, of which every file is listed. One stays out when it is among those `left`, when its path
 * in the project begins with an excluded text, or matches it as a regular expression.
 */
export async function stageChanges(
  repository: Repository,
  changes: Change[],
  excluded: string[] = [],
  left: string[] = [],
): Promise<void> {
  if (excluded.length + left.length === 0 && !changes.some(isRepository)) {
    await git(repository, ['add', '-A', '--', '.']);
    return;
  }
  const patterns = excluded.map((text) => ({ text, expression: new RegExp(text) }));
  const prefix = await projectPrefix(repository);
  const paths = changes
    // A deletion that is staged already: git no longer knows the path.
    .filter((change) => change.state !== 'D ' && !isRepository(change) && !left.includes(change.path))
    .map(({ path }) => path.slice(prefix.length))
    .filter((path) => !patterns.some(({ text, expression }) => path.startsWith(text) || expression.test(path)));
  if (paths.length > 0) await stage(repository, paths);
}

/**
 * A new folder that is a repository by itself. Git would only note which commit is open there: the history would seem to
 * hold the files, and a colleague would get an empty folder.
 */
export function isRepository({ path }: Change): boolean {
  return path.endsWith('/');
}

/** The project's folder within the repository, with a "/" at its end; empty for the top folder. */
export function projectPrefix(repository: Repository): Promise<string> {
  return git(repository, ['rev-parse', '--show-prefix']);
}

export async function stage(repository: Repository, paths: string[]): Promise<void> {
  await withPathList(paths, (list) => git(repository, ['--literal-pathspecs', 'add', ...list]));
}
