/*
 * Walks a component's folder depth first, in name order, and collects the texts of its source
 * files with paths relative to that folder. All levels share one list, so the limit on files holds
 * for the whole walk.
 */
import { readdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ExtraComponentFile } from '../../common/components/components.ts';
import { readSmallTextFile } from '../files/atomic-file.ts';

/** A component's further files are read into a prompt, so there have to be limits. */
const MAX_EXTRA_FILES = 30;
const MAX_EXTRA_FILE_BYTES = 100 * 1024;
const MAX_EXTRA_FILE_DEPTH = 3;
const EXTRA_SOURCE_EXTENSIONS = new Set(
  '.ts .tsx .js .jsx .mjs .cjs .vue .svelte .css .scss .sass .less .html .json .yaml .yml .md'.split(' '),
);

/** The component's source files beside those that were read already. What can't be read is left out. */
export async function collectExtraComponentFiles(
  componentDir: string,
  alreadyRead: readonly string[],
): Promise<ExtraComponentFile[]> {
  // Brought into the form the walk builds: `.\sub\Card.tsx` becomes `sub/Card.tsx`.
  const skipped = new Set(alreadyRead.map((path) => path.replaceAll('\\', '/').replace(/^(\.?\/)+/, '')));
  const found: ExtraComponentFile[] = [];

  const walk = async (folder: string, depth: number): Promise<void> => {
    // The component's folder is depth 0, so files in a/b/c/ are still read and those in a/b/c/d/
    // aren't.
    if (depth > MAX_EXTRA_FILE_DEPTH) return;
    const entries = await readdir(join(componentDir, folder), { withFileTypes: true }).catch(() => []);
    for (const entry of entries.sort((one, other) => one.name.localeCompare(other.name))) {
      if (found.length >= MAX_EXTRA_FILES) return;
      if (entry.name.startsWith('.') || entry.name === 'node_modules') continue;
      const path = folder + entry.name;
      if (entry.isDirectory()) await walk(`${path}/`, depth + 1);
      else if (entry.isFile() && !skipped.has(path) && EXTRA_SOURCE_EXTENSIONS.has(extname(path).toLowerCase())) {
        // A null content isn't added, so it uses up none of the limit.
        const content = await readSmallTextFile(join(componentDir, path), MAX_EXTRA_FILE_BYTES);
        if (content !== null) found.push({ path, content });
      }
    }
  };
  await walk('', 0);
  return found;
}
