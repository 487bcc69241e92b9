import { isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Where a file of a version belongs in the unit's folder; null for a key that would lead anywhere else. */
export function manifestKeyPath(folder: string, key: string): string | null {
  if (key === '' || key.includes('\\') || key.startsWith('/') || isAbsolute(key)) return null;
  if (key.split('/').some((segment) => ['', '.', '..'].includes(segment))) return null;
  const path = join(folder, key);
  return isBelow(folder, path) ? path : null;
}

/** Whether a path lies in a folder, which doesn't lie in itself. */
export function isBelow(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && !way.startsWith('..') && !isAbsolute(way);
}

/** Whether a path lies in a folder or is that folder. */
export function isWithin(folder: string, path: string): boolean {
  return resolve(folder) === resolve(path) || isBelow(folder, path);
}

/** From a folder down to another one in it, that one included. */
export function foldersBetween(folder: string, inner: string): string[] {
  const segments = relative(folder, inner).split(sep);
  return segments.map((_, index) => join(folder, ...segments.slice(0, index + 1)));
}
