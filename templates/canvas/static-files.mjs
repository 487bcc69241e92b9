/** Serves what the project has its Storybook serve beside the stories, such as images and fonts. */
import { existsSync, statSync } from 'node:fs';
import { basename, join, posix, resolve, sep } from 'node:path';
import { portable } from './paths.mjs';

/**
 * A file or folder, and the address that it is served at, without a "/" at its end.
 * @typedef {{ path: string, address: string }} StaticEntry
 */

/**
 * Reads `staticDirs` of Storybook's `main` file: "folder", "folder:/address", or a record of both.
 * @param {unknown} entries
 * @param {string} configDir
 * @returns {StaticEntry[]}
 */
export function staticEntries(entries, configDir) {
  return (Array.isArray(entries) ? entries : []).flatMap((entry) => {
    const { from, to } = typeof entry === 'string' ? splitEntry(entry) : entry;
    const path = resolve(configDir, from);
    if (!existsSync(path)) return [];
    const address = posix.join('/', to || (statSync(path).isFile() ? basename(path) : ''));
    return { path, address: address.replace(/\/$/, '') };
  });
}

/** @param {string} entry */
function splitEntry(entry) {
  // On Windows the first colon may belong to the drive.
  const [, from = entry, to = ''] = /^(.{2,}):(.*)$/.exec(entry) ?? [];
  return { from, to };
}

/**
 * @param {StaticEntry[]} entries
 * @returns {import('vite').Plugin}
 */
export function staticPlugin(entries) {
  return {
    name: 'corvalen-canvas:static-files',
    configureServer({ middlewares }) {
      middlewares.use((request, _, next) => {
        const file = findFile(entries, URL.parse(request.url ?? '', 'http://localhost')?.pathname ?? '/');
        // Vite knows the types of files, and which of them are nobody's business.
        if (file) request.url = encodeURI(`/@fs/${portable(file).replace(/^\//, '')}`);
        next();
      });
    },
  };
}

/**
 * @param {StaticEntry[]} entries
 * @param {string} pathname
 */
function findFile(entries, pathname) {
  const wanted = decode(pathname);
  for (const { path, address } of entries) {
    const file = join(path, wanted.slice(address.length));
    const isServed = wanted === address || (wanted.startsWith(`${address}/`) && file.startsWith(path + sep));
    if (isServed && statSync(file, { throwIfNoEntry: false })?.isFile()) return file;
  }
  return null;
}

/** @param {string} pathname */
function decode(pathname) {
  try {
    return decodeURI(pathname);
  } catch {
    return pathname;
  }
}
