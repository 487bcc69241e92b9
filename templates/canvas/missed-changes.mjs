/**
 * Looks once more at a file that has changed. Vite's watcher misses what replaces a file again right after it was
 * replaced, and the page would show the older text until the next edit.
 */
import { stat } from 'node:fs/promises';

const LOOKS_MS = [250, 1000];

/** @returns {import('vite').Plugin} */
export function missedChangesPlugin() {
  return {
    name: 'corvalen-canvas:missed-changes',
    configureServer({ watcher }) {
      /** @type {Map<string, number>} */
      const told = new Map();
      /** @param {string} path */
      const timeOf = async (path) => (await stat(path).catch(() => null))?.mtimeMs ?? 0;
      /** @param {string} path */
      const look = async (path) => {
        const time = await timeOf(path);
        if (time > 0 && time !== told.get(path)) watcher.emit('change', path);
      };
      watcher.on('change', async (path) => {
        told.set(path, await timeOf(path));
        for (const delay of LOOKS_MS) setTimeout(look, delay, path).unref();
      });
    },
  };
}
