/** Moving and removing files that other programs look into. */
import { renameSync as moveSync, type RmOptions } from 'node:fs';
import { rename as move, rm as remove } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { requireRemovable } from './outward-links.ts';

/** Growing, and two seconds in all. */
const PAUSES_MS = [10, 20, 40, 80, 150, 300, 600, 800];

/** As Node's, once nobody holds the file, what it replaces, or anything in the folder. */
export const rename = (from: string, to: string): Promise<void> => onceFree(() => move(from, to));

/** As Node's, once nobody holds anything of it. */
export async function rm(path: string, options?: RmOptions): Promise<void> {
  requireRemovable(path, { isFolder: options?.recursive === true });
  await onceFree(() => remove(path, options));
}

/** As `rename`, for the moments before the end, when nothing waits any more. */
export function renameSync(from: string, to: string): void {
  for (const pause of PAUSES_MS) {
    try {
      moveSync(from, to);
      return;
    } catch (error) {
      if (!mayBeHeld(error, process.platform)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
    }
  }
  moveSync(from, to);
}

/**
 * Windows moves and removes nothing that a program has open, and virus scanners, synchronised folders and development
 * servers open every file that has just changed. They let go of it soon.
 */
export async function onceFree<Result>(work: () => Promise<Result>, platform = process.platform): Promise<Result> {
  for (const pause of PAUSES_MS) {
    try {
      return await work();
    } catch (error) {
      if (!mayBeHeld(error, platform)) throw error;
      await wait(pause);
    }
  }
  return work().catch((error) => {
    // Whatever code the system gave it: the folder's permissions are the least likely cause.
    throw mayBeHeld(error, platform) ? Object.assign(error, { code: 'EBUSY' }) : error;
  });
}

function mayBeHeld(error: unknown, platform: NodeJS.Platform): boolean {
  return platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');
}
