/**
 * Puts a new file into a place where others may save at any moment, as an editor does. A rename over theirs would end their
 * save, however short before it one has looked.
 */
import { linkSync, renameSync, unlinkSync } from 'node:fs';
import { onceFree } from './held-files.ts';

/**
 * In one go, so that nobody finds the place empty for longer than that takes. Answers where the files are that gave way, to
 * which somebody may still be writing.
 */
export function takePlace(temporary: string, target: string, asideAs: (count: number) => string): Promise<string[]> {
  const aside: string[] = [];
  const moveAside = () => {
    const place = asideAs(aside.length);
    try {
      renameSync(target, place);
      aside.push(place);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  };
  return onceFree(async () => {
    try {
      for (let isThere = false; !isThere; ) {
        moveAside();
        isThere = linkInto(temporary, target);
      }
      return aside;
    } catch (error) {
      const last = aside.pop();
      if (last) renameSync(last, target);
      throw error;
    }
  });
}

/** Answers false where a file has appeared meanwhile. */
function linkInto(temporary: string, target: string): boolean {
  try {
    linkSync(temporary, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    // Some disks know no links.
    renameSync(temporary, target);
    return true;
  }
  unlinkSync(temporary);
  return true;
}
