import type { Stats } from 'node:fs';

/** Some disks tell the time in steps of two seconds: within them a file may change and look the same. */
const SETTLED_MS = 2100;

/** Another one once a file or folder has changed. */
export function stampOf({ size, mtimeMs, ctimeMs, ino }: Stats): string {
  return `${size} ${mtimeMs} ${ctimeMs} ${ino}`;
}

/** Whether a change from now on is certain to show in the stamp. */
export function isSettled({ mtimeMs, ctimeMs }: Stats, now: number): boolean {
  return Math.abs(now - Math.max(mtimeMs, ctimeMs)) > SETTLED_MS;
}
