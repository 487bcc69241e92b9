import { resolve } from 'node:path';
import { ignoreIn } from '../../layout/ignored-folders.ts';
import { git, type Repository } from '../git-command.ts';

/** What the studio keeps for itself, what a save is about to put in its place, and what npm puts into its libraries. */
const OWN_FILES = ['.corvalen/', '*.corvalen.tmp', 'node_modules/'];

/**
 * A branch from before the studio has no `.gitignore` that names these files. A commit there would take them in, and the
 * way back to another branch would delete them from the disk, work orders included. This list holds for every branch.
 */
export async function keepOwnFilesOut(repository: Repository): Promise<void> {
  const path = await git(repository, ['rev-parse', '--git-path', 'info/exclude']);
  await ignoreIn(resolve(repository.folder, path), OWN_FILES);
}
