import { join } from 'node:path';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { definedCustomProperties } from '../../common/tokens/token-names.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { previewFiles } from './library-storybook.ts';
import { addImports } from './library-tokens.ts';

/**
 * Shows a library's stories in the stylesheets that the project's own token build writes, for that build knows nothing
 * of a new library. Answers what the library still lacks.
 */
export async function connectProjectStylesheets(
  { builtCss, projectRoot }: TokenLayout,
  libraryDir: string,
): Promise<string | null> {
  const own = await readTextFile(join(libraryDir, 'src', 'tokens', 'variables.css'));
  if (definedCustomProperties(own ?? '').length > 0) return null;
  const folder = join(libraryDir, '.storybook');
  if (builtCss.length === 0) {
    return `Warning: the project's own token build wrote nothing into this library, so that its components have no tokens. Import the stylesheet that it writes in ${portableRelative(projectRoot, folder)}/preview.ts.`;
  }
  // A plain import of one that isn't built yet would keep every story from showing.
  const patterns = JSON.stringify(builtCss.map((path) => portableRelative(folder, path)));
  const line = `import.meta.glob(${patterns}, { eager: true });`;
  await addImports(previewFiles(libraryDir), `${line}\n`, line);
  const names = builtCss.map((path) => portableRelative(projectRoot, path)).join(' and ');
  return `Warning: this library's package will hold no tokens, since the project builds them itself. Its stories take them from ${names}.`;
}
