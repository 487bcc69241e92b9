/*
 * Collects the first font family of each token that holds a font, then drops system fonts and
 * those that the configuration imports or declares. Only if some remain are the libraries' files
 * searched for signs of font loading, and a single sign empties the answer. Names are compared in
 * a normalised form but reported as the tokens spell them.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FontConfig } from '../../../common/tokens/font-config.ts';
import { likelyType, typeOfName } from '../../../common/tokens/likely-type.ts';
import { resolveValue } from '../../../common/tokens/resolved-value.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { tokenTypeOf } from '../../../common/tokens/token-types.ts';
import { mapTokens } from '../../../common/tokens/typed-tokens.ts';
import { isRecord } from '../../../common/values/records.ts';

/** What Windows and macOS bring along, and words that stand for whatever a system has. */
const SYSTEM_FONTS = new Set(
  `serif, sans-serif, monospace, cursive, fantasy, system-ui, ui-serif, ui-sans-serif, ui-monospace, ui-rounded, math, emoji,
  fangsong, inherit, initial, unset, revert, none, -apple-system, BlinkMacSystemFont, San Francisco, SF Pro, SF Pro Text,
  SF Pro Display, SF Mono, SFMono-Regular, New York, Segoe UI, Segoe UI Variable, Arial, Arial Black, Arial Narrow, Helvetica,
  Helvetica Neue, Times, Times New Roman, Courier, Courier New, Georgia, Verdana, Tahoma, Trebuchet MS, Geneva, Menlo, Monaco,
  Consolas, Lucida Console, Lucida Grande, Lucida Sans Unicode, Cambria, Calibri, Candara, Constantia, Corbel, Franklin Gothic,
  Impact, Comic Sans MS, Palatino, Palatino Linotype, Book Antiqua, Garamond, Baskerville, Didot, Bodoni MT, Hoefler Text,
  Futura, Gill Sans, Avenir, Avenir Next, Optima, Century Gothic, Rockwell, American Typewriter, Andale Mono`
    .split(/,\s*/)
    .map(plain),
);

/** "Source Sans 3" is "source-sans-3" for some hosts. */
function plain(family: string): string {
  // Both sides of a comparison must pass through here: "Source Sans 3" and "source-sans-3" each
  // become "sourcesans3".
  return family.toLowerCase().replace(/[\s_+-]/g, '');
}

/**
 * The fonts that tokens name first and nothing of the project loads: whoever hasn't installed them sees others. Where it can't
 * be told what is loaded, there are none.
 */
export async function findUnloadedFonts(
  layers: TokenLayers,
  { imports, faces }: FontConfig,
  libraries: readonly string[],
): Promise<string[]> {
  const hosted = imports.map(({ url }) => familiesIn(url));
  // One import whose address names no family could load anything, so it silences the whole check.
  if (hosted.some((families) => families.length === 0)) return [];
  const loaded = new Set([...hosted.flat(), ...faces.map(({ family }) => family)].map(plain));
  const missing = firstFamilies(layers).filter(
    (family) => !SYSTEM_FONTS.has(plain(family)) && !loaded.has(plain(family)),
  );
  if (missing.length === 0) return [];
  const ownWays = await Promise.all(libraries.map(loadsFontsItself));
  return ownWays.includes(true) ? [] : missing;
}

/** As the hosts of fonts have them: "family=Inter:wght@400&family=Lora", "family=Inter|Lora", "f[]=satoshi@400". */
function familiesIn(address: string): string[] {
  // URL.parse gives null for an address it can't read, which ends as an empty list. Reading
  // searchParams also decodes, so "Source+Sans+3:wght@400" arrives with spaces and is cut to
  // "Source Sans 3" below.
  const { searchParams } = URL.parse(address, 'https://fonts.invalid') ?? {};
  const named = [...(searchParams ?? [])].filter(([name]) => /^(family|f\[\])$/.test(name));
  return named
    .flatMap(([, value]) => value.split('|'))
    .flatMap((value) => value.split(/[:@]/, 1))
    .filter(Boolean);
}

function firstFamilies(layers: TokenLayers): string[] {
  // Keyed by the normalised name, so two spellings of a family give one entry, with the spelling
  // met last.
  const families = new Map<string, string>();
  // Used only to visit the tokens: each is returned as it is and the result is dropped.
  mapTokens(layers, (token, { layer, path, type }) => {
    const { resolved } = resolveValue(token.$value, layers);
    // For some design tools the name of a font is any text.
    const seeming = type ? typeOfName(path) : likelyType(token.$value, path, layer, layers);
    // A declared type that tokenTypeOf recognises wins. Otherwise the path decides if there is a
    // type, and a guess from value and path if there is none.
    const isStack = (tokenTypeOf(type) ?? seeming) === 'fontFamily';
    // A composite value such as a text style gives its fontFamily whatever its type.
    const family = firstOf(isRecord(resolved) ? resolved.fontFamily : isStack ? resolved : undefined);
    if (family) families.set(plain(family), family);
    return token;
  });
  return [...families.values()];
}

/**
 * Takes the first entry of an array or comma list without its quotes: "'Segoe UI', Brand Sans"
 * gives Segoe UI.
 */
function firstOf(stack: unknown): string | undefined {
  const first = Array.isArray(stack) ? stack[0] : stack;
  const family =
    typeof first === 'string'
      ? first
          .split(',', 1)[0]
          ?.trim()
          .replace(/^(['"])(.*)\1$/, '$2')
      : undefined;
  // Functions and references that lead nowhere name none.
  return family && /^[^(){}]+$/.test(family) ? family : undefined;
}

/**
 * Must stay without the g flag, since test() would then carry its position from one file into the
 * next.
 */
const LOADS_FONTS =
  /@font-face|fontsource|next\/font|fonts?\.(googleapis|gstatic|bunny)|typekit|fontshare|new FontFace\(/i;
const SOURCE = /\.(css|s[ac]ss|less|styl|html|json|[cm]?[jt]sx?|vue|svelte)$/;

/** By its stylesheets, its packages, or the pages in which Storybook shows it. */
async function loadsFontsItself(library: string): Promise<boolean> {
  const built = join(library, 'src', 'tokens');
  const folders = await Promise.all([
    sourcesIn(join(library, 'src'), built),
    sourcesIn(join(library, '.storybook'), built),
  ]);
  for (const path of [join(library, 'package.json'), join(library, 'index.html'), ...folders.flat()]) {
    // A file that can't be read counts as empty and matches nothing. The first match ends the
    // search.
    if (LOADS_FONTS.test(await readFile(path, 'utf8').catch(() => ''))) return true;
  }
  return false;
}

async function sourcesIn(folder: string, except: string): Promise<string[]> {
  // A folder that doesn't exist yields no files instead of an error.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile() && SOURCE.test(entry.name) && !entry.parentPath.startsWith(except))
    .map((entry) => join(entry.parentPath, entry.name));
}
