import { isAbsolute, relative, sep } from 'node:path';
import { fitsWindows } from '../../common/project/file-names.ts';

/** The way from a folder to a path with "/" on every system: for people, and for files that other machines read. */
export function portableRelative(folder: string, path: string): string {
  return relative(folder, path).split(sep).join('/');
}

/** Whether a path lies in a folder, which doesn't lie in itself. */
export function isBelow(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Whether a path lies in a folder or is that folder. */
export function isWithin(folder: string, path: string): boolean {
  return relative(folder, path) === '' || isBelow(folder, path);
}

/** Whether this system can have a file at a path that is written with "/". */
export function fitsHere(path: string, platform = process.platform): boolean {
  return platform !== 'win32' || fitsWindows(path);
}
