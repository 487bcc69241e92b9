import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { readTextFile, writeFileAtomic } from '../files/atomic-file.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { STYLE_DICTIONARY_CONFIG } from '../tokens/library-configuration.ts';

const FONTS_IMPORT = "@import './tokens/fonts.css';";
const TOKEN_IMPORTS = `@import './tokens/variables.css';\n${FONTS_IMPORT}\n\n`;

/** Empty token stylesheets, so that every import of them resolves before the first token build. */
export async function ensureTokensFile(libraryDir: string): Promise<void> {
  for (const name of ['variables.css', 'fonts.css']) {
    const path = join(libraryDir, 'src', 'tokens', name);
    if (!existsSync(path)) await writeFileAtomic(path, ':root {}\n');
  }
}

/** Shows the tokens in the library's own demo page. */
export async function ensureAppTokenImports(libraryDir: string): Promise<void> {
  const paths = ['index.css', 'style.css', 'app.css'].map((name) => join(libraryDir, 'src', name));
  await addImports(paths, TOKEN_IMPORTS, FONTS_IMPORT);
}

/** Puts the imports into the first of the files that exists, unless `sign` is there. Answers whether one exists. */
export async function addImports(paths: readonly string[], imports: string, sign: string): Promise<boolean> {
  for (const path of paths) {
    const text = await readTextFile(path);
    if (text === null) continue;
    if (!text.includes(sign)) await writeFileAtomic(path, inLineEndsOf(text, imports + text));
    return true;
  }
  return false;
}

/** Takes over the token build configuration of the project's react library, which its owner may have changed. */
export async function copyStyleDictionaryConfig(projectRoot: string, libraryDir: string): Promise<void> {
  const text = await readTextFile(join(platformLibraryDir(projectRoot, 'react', {}), STYLE_DICTIONARY_CONFIG));
  if (text !== null) await writeFileAtomic(join(libraryDir, STYLE_DICTIONARY_CONFIG), text);
}
