import { relative, sep } from 'node:path';

/** The way from a folder to a path with "/" on every system: for people, and for files that other machines read. */
export function portableRelative(folder: string, path: string): string {
  return relative(folder, path).split(sep).join('/');
}
