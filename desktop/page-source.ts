import { readFileSync } from 'node:fs';
import { createRequire, stripTypeScriptTypes } from 'node:module';
import { dirname, join } from 'node:path';

/** What runs in the browser: the scripts put into pages, and the shell's own pages. */
const PAGES_FOLDER = join(import.meta.dirname, 'pages');

/** The interface's own fonts. Its build holds them too, though under names that change. */
export const FONT_PACKAGES = ['@fontsource-variable/archivo', '@fontsource-variable/bricolage-grotesque'];

/** Where the shell's own pages are served from. */
export function deskFolders(): Record<string, string> {
  const { resolve } = createRequire(import.meta.url);
  const fonts = FONT_PACKAGES.map((name) => [`/${name}/`, dirname(resolve(`${name}/wght.css`))]);
  return { ...Object.fromEntries(fonts), '/': PAGES_FOLDER };
}

/** A TypeScript module as the browser reads it. */
export function pageModule(path: string): string {
  const source = readFileSync(path, 'utf8');
  const { emitWarning } = process;
  // Node still warns at the first use, which would be the application's first line on every start.
  process.emitWarning = () => {};
  try {
    return stripTypeScriptTypes(source);
  } finally {
    process.emitWarning = emitWarning;
  }
}

/**
 * A script that runs before a page's own: calls the one function that a module of `pages/` exports. Such a
 * module imports types only.
 */
export function injectedScript(name: string, setting: unknown): string {
  const source = pageModule(join(PAGES_FOLDER, name));
  const entry = /^export function (\w+)/m.exec(source)?.[1];
  if (!entry) throw new Error(`${name} exports no function.`);
  return `(() => {\n${source.replace(/^export /gm, '')}\n${entry}(${JSON.stringify(setting)});\n})();`;
}
