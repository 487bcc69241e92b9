import { utimes } from 'node:fs/promises';

/** Longer than a busy dev server takes to look at a change, and short enough to pass for at once. */
const BURST_MS = 300;
const written = new Map<string, NodeJS.Timeout>();

/**
 * Dev servers watch files with chokidar, which misses a change that follows another one too closely: the page would stay
 * as the first one left it. So after several in a row the file's time moves once more.
 */
export function announceWrite(path: string): void {
  const isBurst = written.has(path);
  clearTimeout(written.get(path));
  const timer = setTimeout(() => {
    written.delete(path);
    const now = new Date();
    if (isBurst) utimes(path, now, now).catch(() => {});
  }, BURST_MS);
  written.set(path, timer.unref());
}
