import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { stampOf } from '../../files/file-stamp.ts';
import { gitFolder } from './head-file.ts';

/**
 * Another one once git has put anything into the project's folder: it writes its index with that. Undefined while git may be
 * about to, and where nobody can tell.
 */
export function readIndexStamp(folder: string): string | undefined {
  const own = gitFolder(folder);
  if (own === null) return undefined;
  const index = join(own, 'index');
  try {
    // Git holds it from before it touches the first file.
    return existsSync(`${index}.lock`) ? undefined : stampOf(statSync(index));
  } catch {
    return undefined;
  }
}
