/** Who would miss a token that is deleted. */
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { tokenPathToCssVar } from '../../common/tokens/token-names.ts';
import { type TokenUse, usesInBrand } from '../../common/tokens/token-uses.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { getPlatformContext, type PlatformContext } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { findLayer } from '../layout/token-paths.ts';
import { readBrandDocuments } from '../tokens/read-document.ts';

/**
 * The end of the name decides, so "Button.module.css" and "Button.stories.tsx" pass, while
 * "Button.json" doesn't.
 */
const SOURCE = /\.(css|s[ac]ss|less|styl|[cm]?[jt]sx?|vue|svelte|html|mdx?)$/;

/** Tokens of every brand and mode, and the sources of every library. */
export async function findTokenUses(projectRoot: string, layerId: string, path: string): Promise<TokenUse[]> {
  const layout = resolveTokenLayout(projectRoot);
  const { active, brands } = await readBrandsManifest(layout);
  // What each brand has for itself goes in one of them only.
  const losing = findLayer(layout, layerId)?.shared ? brands : [active];
  // Nothing is awaited yet, so brands and libraries are read side by side.
  const tokens = losing.map(async (brand) => {
    const { layers, overlays = {} } = await readBrandDocuments(layout, brand);
    return usesInBrand({ base: new Map(Object.entries(layers)), overlays }, path, brand);
  });
  // Whatever could have a meaning in a pattern is escaped and stands for itself.
  const name = tokenPathToCssVar(path, layout.cssPrefix).replace(/[^\w\u0080-\uffff-]/g, '\\$&');
  // A plain word boundary would accept "--ds-color-brand" inside "--ds-color-brand-dark", as a
  // hyphen ends a word. Without the g flag the pattern keeps no position, so one can serve all
  // files.
  const property = new RegExp(`(?<![\\w\\u0080-\\uffff-])${name}(?![\\w\\u0080-\\uffff-])`);
  const { platforms } = await readPlatformsManifest(projectRoot);
  // A platform that is listed twice would otherwise have its uses reported twice.
  const sources = [...new Set(platforms)].map(async (id) => {
    // A platform without a usable context adds no uses, but doesn't end the search.
    const context = await getPlatformContext(projectRoot, id).catch(() => null);
    return context ? usesInLibrary(context, property) : [];
  });
  // Token uses come first, in the order of the brands, then those in the libraries, whichever is
  // read first.
  return (await Promise.all([...tokens, ...sources])).flat();
}

async function usesInLibrary(context: PlatformContext, property: RegExp): Promise<TokenUse[]> {
  const { id, dsLibDir, componentsDir, recipesDir } = context;
  // The separator at the end keeps a neighbour such as "src/tokens-old" in the search.
  const built = join(dsLibDir, 'src', 'tokens') + sep;
  // These folders may lie within one another; the set in the loop below lets a file that is found
  // twice count once.
  const found = await Promise.all([componentsDir, recipesDir, join(dsLibDir, 'src')].map(sourcesIn));
  const names = new Set<string>();
  for (const file of new Set(found.flat())) {
    if (file.startsWith(built) || !property.test(await readTextLeniently(file))) continue;
    // The separator again keeps "components-old" from passing for "components". What lies in
    // neither folder is named from the library's root.
    const folder = [componentsDir, recipesDir].find((one) => file.startsWith(one + sep)) ?? dsLibDir;
    const inside = relative(folder, file).split(sep);
    // "Button/Button.css" and a lone "Button.module.css" both give "Button", and the set makes one
    // use of them. A file elsewhere keeps its path, as in "src/App.tsx", with forward slashes on
    // all systems.
    names.add(folder === dsLibDir ? inside.join('/') : (inside[0] as string).replace(/\..*$/, ''));
  }
  return [...names].map((name) => ({ platform: id, name }));
}

/**
 * A folder that can't be read counts as empty. Symbolic links are neither directory nor file here,
 * so they are not followed and can't lead in circles.
 */
async function sourcesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = entries.map((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return entry.name === 'node_modules' ? [] : sourcesIn(path);
    return entry.isFile() && SOURCE.test(entry.name) ? [path] : [];
  });
  return (await Promise.all(found)).flat();
}
