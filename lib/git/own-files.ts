import { resolve } from 'node:path';
import { updateFile } from '../files/atomic-file.ts';
import { withLines } from '../layout/ignored-folders.ts';
import { git, type Repository } from './git-command.ts';

const OWN_FILES = '.corvalen/';

/**
 * A branch from before the studio has no `.gitignore` that names these files. A commit there would take them in, and the
 * way back to another branch would delete them from the disk, work orders included. This list holds for every branch.
 */
export async function keepOwnFilesOut(repository: Repository): Promise<void> {
  const path = await git(repository, ['rev-parse', '--git-path', 'info/exclude']);
  await updateFile(resolve(repository.folder, path), (text) =>
    withLines(text, text?.split(/\r?\n/).includes(OWN_FILES) ? [] : [OWN_FILES]),
  );
}
