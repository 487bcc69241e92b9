import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readTextFile, writeFileAtomic } from '../files/atomic-file.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { STYLE_DICTIONARY_CONFIG } from '../tokens/build/style-dictionary.ts';

const TOKEN_IMPORTS = "@import './tokens/variables.css';\n@import './tokens/fonts.css';\n\n";

/** Empty token stylesheets, so that every import of them resolves before the first token build. */
export async function ensureTokensFile(libraryDir: string): Promise<void> {
  for (const name of ['variables.css', 'fonts.css']) {
    const path = join(libraryDir, 'src', 'tokens', name);
    if (!existsSync(path)) await writeFileAtomic(path, ':root {}\n');
  }
}

/** Shows the tokens in the library's own demo page. */
export async function ensureAppTokenImports(libraryDir: string): Promise<void> {
  for (const name of ['index.css', 'style.css', 'app.css']) {
    const path = join(libraryDir, 'src', name);
    const text = await readTextFile(path);
    if (text === null) continue;
    if (!text.includes("@import './tokens/fonts.css';")) await writeFileAtomic(path, TOKEN_IMPORTS + text);
    return;
  }
}

/** Takes over the token build configuration of the project's react library, which its owner may have changed. */
export async function copyStyleDictionaryConfig(platformsDir: string, libraryDir: string): Promise<void> {
  const text = await readTextFile(join(platformLibraryDir(platformsDir, 'react', {}), STYLE_DICTIONARY_CONFIG));
  if (text !== null) await writeFileAtomic(join(libraryDir, STYLE_DICTIONARY_CONFIG), text);
}
