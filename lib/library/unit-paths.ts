import { isAbsolute, join, relative, sep } from 'node:path';

/** Where a file of a version belongs in the unit's folder; null for a key that would lead anywhere else. */
export function manifestKeyPath(folder: string, key: string): string | null {
  if (key === '' || key.includes('\\') || /^(?:\/|\.\.)/.test(key) || isAbsolute(key)) return null;
  if (key.split('/').some((segment) => ['', '.', '..'].includes(segment))) return null;
  return join(folder, key);
}

/** From a folder down to another one in it, that one included. */
export function foldersBetween(folder: string, inner: string): string[] {
  const segments = relative(folder, inner).split(sep);
  return segments.map((_, index) => join(folder, ...segments.slice(0, index + 1)));
}

/** What the disks of macOS and Windows take for one name. */
export function spelling(name: string): string {
  return name.normalize('NFC').toLowerCase();
}
