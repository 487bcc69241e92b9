import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { asciiSlug } from '../../common/text/ascii-slug.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { DEFAULT_LIBRARY_DIR } from '../layout/library-root.ts';

/** npm installs nothing into a package that bears the name of something in it. */
const TOOLS =
  /^(react|react-dom|vue|svelte|lit|vite|vitest|storybook|playwright|typescript|eslint|sass|globals|axe-core|style-dictionary)$/;

/**
 * The name of a new library's package: that of its project, so that two projects' packages can be installed side by side.
 * A further library of the project has its platform's name added.
 */
export async function packageNameFor(projectName: string, libraryDir: string): Promise<string> {
  const slug = asciiSlug(projectName);
  if (slug === '') return DEFAULT_LIBRARY_DIR;
  const platformDir = dirname(libraryDir);
  const siblings = await readdir(dirname(platformDir)).catch(() => []);
  const manifests = await Promise.all(
    siblings.map((id) => readJsonLeniently(join(dirname(platformDir), id, DEFAULT_LIBRARY_DIR, 'package.json'))),
  );
  const isTaken = TOOLS.test(slug) || manifests.some((manifest) => isRecord(manifest) && manifest.name === slug);
  return isTaken ? `${slug}-${basename(platformDir)}` : slug;
}
