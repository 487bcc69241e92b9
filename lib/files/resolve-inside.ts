import { lstat, realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { isWithin } from './portable-path.ts';

/**
 * The absolute path of a name from outside, or null when it leaves the base folder. Compares text only:
 * for a recursive delete, or for writing what comes from outside, use `resolveInsideThroughLinks`.
 */
export function resolveAndValidatePath(relativePath: string, baseDir: string): string | null {
  const base = resolve(baseDir);
  const path = resolve(base, relativePath);
  return isWithin(base, path) ? path : null;
}

/** As `resolveAndValidatePath`, and null as well when a link on the way leads out of the base folder. */
export async function resolveInsideThroughLinks(relativePath: string, baseDir: string): Promise<string | null> {
  const path = resolveAndValidatePath(relativePath, baseDir);
  if (path === null) return null;
  const [realBase, realPath] = await Promise.all([whereItLies(resolve(baseDir)), whereItLies(path)]);
  return realBase !== null && realPath !== null && isWithin(realBase, realPath) ? path : null;
}

/** Where a path lies with all links followed, its end possibly not there yet; null when that can't be told. */
export async function whereItLies(path: string): Promise<string | null> {
  try {
    return await realpath(path);
  } catch (error) {
    // The latter where a file lies in whose place a folder is to come.
    if (!['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')) return null;
  }
  const found = await lstat(path).catch(() => null);
  // A link to nothing yet: a write would create the file that it points to.
  if (found?.isSymbolicLink()) return null;
  // Somebody has just made it.
  if (found) return whereItLies(path);
  const parent = dirname(path);
  const realParent = parent === path ? null : await whereItLies(parent);
  return realParent === null ? null : join(realParent, basename(path));
}
