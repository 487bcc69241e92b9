import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import { hasKeyName, KEY_BEGINNING } from '../../../common/project/private-keys.ts';
import { isSecretFile } from '../../../common/project/secret-files.ts';
import type { Repository } from '../git-command.ts';
import { projectPrefix } from './staging.ts';
import type { Change } from './work-tree.ts';

/** Of files that git doesn't know yet. Once it does, somebody has decided about them. */
export async function newSecrets(repository: Repository, changes: Change[]): Promise<string[]> {
  const prefix = await projectPrefix(repository);
  const secrets: string[] = [];
  // One after another: the first commit of a project has thousands, and a system lets nobody open that many.
  for (const { state, path } of changes) {
    if (state !== '??') continue;
    const file = join(repository.folder, path.slice(prefix.length));
    if (isSecretFile(path) || hasKeyName(path) || (await beginsAsKey(file))) secrets.push(path);
  }
  return secrets;
}

async function beginsAsKey(path: string): Promise<boolean> {
  // A link stays one in the repository. Another repository is a folder.
  if (!(await lstat(path).catch(() => null))?.isFile()) return false;
  const file = await open(path).catch(() => null);
  if (!file) return false;
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(100), 0, 100, 0);
    return KEY_BEGINNING.test(buffer.toString('latin1', 0, bytesRead));
  } finally {
    await file.close();
  }
}
