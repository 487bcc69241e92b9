import { lstatSync } from 'node:fs';
import { join } from 'node:path';

/**
 * For a disk that ignores capital letters, where a file that was renamed only by them has both names at once: finds the one
 * among `paths` that leads to the same file as another name.
 */
export function otherSpellingIn(folder: string, paths: Iterable<string>): (path: string) => string | undefined {
  const byLetters = new Map([...paths].map((path) => [lettersOf(path), path]));
  return (path) => {
    const other = byLetters.get(lettersOf(path));
    return other !== undefined && other !== path && isSameFile(join(folder, path), join(folder, other))
      ? other
      : undefined;
  };
}

const lettersOf = (path: string) => path.normalize().toLowerCase();

function isSameFile(one: string, other: string): boolean {
  const [first, second] = [one, other].map((path) => lstatSync(path, { bigint: true, throwIfNoEntry: false }));
  return first !== undefined && first.ino === second?.ino && first.dev === second.dev;
}
