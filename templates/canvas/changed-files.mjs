/** Tells the page which files have changed. One that was kept busy or wasn't there yet gets to know it when it loads. */
import { relative } from 'node:path';
import { normalizePath } from 'vite';
import { portable } from './paths.mjs';

/** @typedef {import('./src/endless-files.ts').FileChange} FileChange */

/**
 * @param {import('./canvas-config.mjs').CanvasOptions} options
 * @param {string | null} previewFile
 * @returns {import('vite').Plugin}
 */
export function changedFilesPlugin({ dsLibDir }, previewFile) {
  const startedAt = Date.now();
  /**
   * The newest of each file.
   * @type {Map<string, FileChange>}
   */
  const changes = new Map();
  const preview = previewFile && normalizePath(previewFile);
  return {
    name: 'corvalen-canvas:changed-files',
    configureServer({ watcher, moduleGraph, ws }) {
      watcher.on('change', (path) => {
        const file = normalizePath(path);
        const modules = withImporters(moduleGraph.getModulesByFile(file) ?? new Set());
        const files = new Set([file, ...[...modules].flatMap((module) => module.file ?? [])]);
        const importPaths = [...files].map((one) => portable(relative(dsLibDir, one)));
        const change = { at: Date.now(), importPaths, isForAll: preview !== null && files.has(preview) };
        changes.set(file, change);
        ws.send('corvalen-canvas:changed', change);
      });
    },
    transformIndexHtml: () => {
      const known = JSON.stringify({ startedAt, changes: [...changes.values()] }).replaceAll('<', '\\u003c');
      return [{ tag: 'script', children: `globalThis.corvalenFiles = ${known};`, injectTo: 'head-prepend' }];
    },
  };
}

/**
 * @param {Set<import('vite').ModuleNode>} modules
 */
function withImporters(modules) {
  const found = new Set(modules);
  // A set goes on with what is added meanwhile.
  for (const { importers } of found) for (const importer of importers) found.add(importer);
  return found;
}
