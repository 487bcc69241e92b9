import { git, gitFields, type Repository } from '../git-command.ts';
import { inBatches } from './many-paths.ts';

/**
 * Fails in git's own words where a program is missing that some of these files go through, as Git LFS is. Git itself finds
 * that out once it has removed the files, and couldn't bring them back either. `top` is the repository from its top folder.
 */
export async function requireFilters(top: Repository, paths: string[]): Promise<void> {
  // For each path: the path, "filter", and its value.
  const fields = await inBatches(paths, (batch) => gitFields(top, ['check-attr', '-z', 'filter', '--', ...batch]));
  const places = new Map(paths.map((path, index) => [fields[3 * index + 2] ?? 'unspecified', path]));
  places.delete('unspecified');
  // Cleans an empty text, which starts the program and needs nothing from the network.
  for (const path of places.values()) await git(top, ['hash-object', '--stdin', `--path=${path}`]);
}
