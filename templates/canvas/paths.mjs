import { existsSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';

/**
 * Whether Node would find the package from that folder, with the file in it.
 * @param {string} fromDir
 * @param {string} name
 */
export function hasPackage(fromDir, name, file = 'package.json') {
  for (let folder = resolve(fromDir); ; folder = dirname(folder)) {
    if (existsSync(join(folder, 'node_modules', name, file))) return true;
    if (folder === dirname(folder)) return false;
  }
}

/**
 * @param {string} fromDir
 * @param {string} target
 */
export function relativeImport(fromDir, target) {
  const path = portable(relative(fromDir, target));
  return path.startsWith('.') ? path : `./${path}`;
}

/**
 * @param {string} folder
 * @param {string} name
 * @param {string[]} extensions
 */
export function firstFile(folder, name, extensions) {
  return extensions.map((extension) => join(folder, `${name}.${extension}`)).find((file) => existsSync(file)) ?? null;
}

/**
 * Empty for a file that isn't there.
 * @param {string} file
 */
export const readText = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

/** @param {string} path */
export const portable = (path) => path.replaceAll('\\', '/');

/** @param {unknown} error */
export const messageOf = (error) => (error instanceof Error ? error.message : String(error));
