/*
 * Reads the stylesheets that the layout names as built, or those of the active platform's library
 * when it names none, and gathers the custom properties they define.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { definedCustomProperties } from '../../common/tokens/token-names.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';

/** The custom properties that the project's built stylesheets define, each once. Never fails. */
export async function readBuiltCssVariables(projectRoot: string): Promise<string[]> {
  const { builtCss } = resolveTokenLayout(projectRoot);
  const paths = builtCss.length > 0 ? builtCss : await libraryStylesheets(projectRoot);
  // A stylesheet that is missing or unreadable counts as empty, so the others still contribute.
  const texts = await Promise.all(paths.map((path) => readFile(path, 'utf8').catch(() => '')));
  return [...new Set(texts.flatMap(definedCustomProperties))];
}

async function libraryStylesheets(projectRoot: string): Promise<string[]> {
  try {
    const { dsLibDir } = await getActivePlatformContext(projectRoot);
    return ['variables.css', 'fonts.css'].map((name) => join(dsLibDir, 'src', 'tokens', name));
  } catch {
    // Without a platform context there are no paths, and the caller ends with an empty list.
    return [];
  }
}
