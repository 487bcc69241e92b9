import { lstatSync, type Stats } from 'node:fs';
import { uptime } from 'node:os';

/**
 * Whether nothing is in a file, and the computer was started after its last change. Where it held something before, a power
 * cut has emptied it: the names of new files are on the disk half a minute before their contents.
 */
export function isLeftEmpty(file: string | Pick<Stats, 'size' | 'mtimeMs'>): boolean {
  const stats = typeof file === 'string' ? lstatSync(file, { throwIfNoEntry: false }) : file;
  return stats?.size === 0 && stats.mtimeMs < Date.now() - uptime() * 1000;
}
