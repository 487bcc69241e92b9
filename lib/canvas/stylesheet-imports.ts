import { readFile, stat } from 'node:fs/promises';
import { dirname, extname, join, parse, resolve } from 'node:path';
import { withoutComments } from '../../common/canvas/css-token-swap.ts';

const IMPORT = /@(?:import|use|forward)\b[^;{}]*/g;
const NAME = /url\(\s*([^"')\s]+)|["']([^"']+)["']/g;

/**
 * The files whose rules a stylesheet brings along, by whatever many steps. In the browser they all go by its own name.
 * Packages and a bundler's own short names are left out.
 */
export async function importedStylesheets(path: string): Promise<string[]> {
  const found = new Set([path]);
  // Grows while it is gone through.
  for (const file of found) {
    const text = withoutComments(await readFile(file, 'utf8').catch(() => ''));
    for (const name of importedNames(text)) {
      const imported = await locate(name, file);
      if (imported) found.add(imported);
    }
  }
  found.delete(path);
  return [...found];
}

function importedNames(text: string): string[] {
  const imports = text.match(IMPORT)?.join(' ') ?? '';
  return [...imports.matchAll(NAME)].map(([, address, quoted]) => address ?? quoted ?? '');
}

/** Preprocessors let the extension go, and Sass the "_" of a file that is only there to be imported. */
async function locate(name: string, importer: string): Promise<string | null> {
  const { dir, base } = parse(resolve(dirname(importer), name));
  const extension = extname(importer);
  const spellings = [base, `_${base}`, `${base}/_index`, `${base}/index`].flatMap((one) => [one, one + extension]);
  for (const spelling of [...spellings, `${base}.css`]) {
    const path = join(dir, spelling);
    const found = await stat(path).catch(() => null);
    if (found?.isFile()) return path;
  }
  return null;
}
