/*
 * Lists, creates, switches and deletes the brands of a project, and keeps the manifest with their
 * names in step with the token files on disk. Creating and deleting take the same way: a locked
 * list is refused, the change waits its turn for the project, the files are done first, and the
 * new list is stored only once that has worked. Switching uses the same turns for the manifest,
 * but rebuilds the stylesheets after its turn is over.
 */
import { cp, mkdir, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { BrandList } from '../../common/tokens/brands.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { inTurn, readTextFile, updateFile } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { flushTree } from '../files/flush.ts';
import { rm } from '../files/held-files.ts';
import { isWithin } from '../files/portable-path.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { type BrandsManifest, readBrandsManifest, updateBrandsManifest } from '../layout/brands-manifest.ts';
import { syncableScopes, syncDocumentPath, syncLayerIds } from '../layout/sync-documents.ts';
import { requireTokenLayout } from '../layout/token-layout.ts';
import { brandDirPath, findLayer, layerIds, tokenFilePath } from '../layout/token-paths.ts';
import { ensureBrandFontConfig, FONT_CONFIG_FILENAME, hasOwnFontConfig } from './font-support.ts';
import { rebuildTokensAllPlatforms } from './token-build.ts';

export async function listBrands(projectRoot: string): Promise<BrandList> {
  const layout = requireTokenLayout(projectRoot);
  return { ...(await readBrandsManifest(layout)), locked: layout.brandsLocked };
}

/** Adds a brand that starts as a copy of another, by default the active one. Files that it already has are kept. */
export async function createBrand(projectRoot: string, name: string, fromBrand?: string): Promise<void> {
  await changeBrands(projectRoot, 'created', async ({ layout, active, brands }) => {
    if (brands.includes(name)) throw new Error(`Brand "${name}" already exists`);
    // A `fromBrand` that isn't listed is passed over without an error, and the active brand is
    // copied.
    await copyBrand(layout, fromBrand && brands.includes(fromBrand) ? fromBrand : active, name);
    return [...brands, name];
  });
}

/** Makes a brand the active one and rebuilds the stylesheets; a failed build leaves it active. */
export async function switchBrand(projectRoot: string, name: string): Promise<{ buildError?: string }> {
  const layout = requireTokenLayout(projectRoot);
  const activate = (manifest: BrandsManifest) => {
    // Checked against the manifest that is being updated, so a brand deleted by a change just
    // before is refused.
    requireListed(manifest.brands, name);
    return { ...manifest, active: name };
  };
  await inTurn(layout.baseDir, () => updateBrandsManifest(layout, activate));
  try {
    await rebuildTokensAllPlatforms(projectRoot, name);
    return {};
  } catch (error) {
    console.error('[brands] token rebuild after brand switch failed:', error);
    return { buildError: (error as Error).message };
  }
}

/** Removes a brand with the files that belong to it alone. */
export async function deleteBrand(projectRoot: string, name: string): Promise<void> {
  await changeBrands(projectRoot, 'deleted', async ({ layout, active, brands }) => {
    requireListed(brands, name);
    if (name === active) throw new Error('Cannot delete the active brand. Switch to another brand first.');
    const others = brands.filter((brand) => brand !== name);
    // If this fails halfway, the brand is still listed and can be deleted again; files that are
    // already gone don't matter then.
    await removeBrandFiles(layout, name, others);
    return others;
  });
}

/** Stores the brands that `change` answers. Two changes of one project never mix. */
async function changeBrands(
  projectRoot: string,
  verb: 'created' | 'deleted',
  change: (current: BrandsManifest & { layout: TokenLayout }) => Promise<string[]>,
): Promise<void> {
  const layout = requireTokenLayout(projectRoot);
  if (layout.brandsLocked) {
    throw new Error(`This project's brands come from its token layout config, so they cannot be ${verb} here.`);
  }
  // The list is read within the turn. Of two calls that create the same brand, the second
  // therefore reads a list that already has it.
  await inTurn(layout.baseDir, async () => {
    const brands = await change({ layout, ...(await readBrandsManifest(layout)) });
    await updateBrandsManifest(layout, (manifest) => ({ ...manifest, brands }));
  });
}

function requireListed(brands: string[], name: string): void {
  if (!brands.includes(name)) throw new Error(`Brand "${name}" not found`);
}

/** Keeps files that are already there. After a failure only those are left. */
async function copyBrand(layout: TokenLayout, source: string, name: string): Promise<void> {
  const [from, to] = [brandDirPath(layout, source), brandDirPath(layout, name)];
  const own = layout.layers.filter((layer) => !layer.shared);
  // One document of its own is enough. With an empty `brandDir` and no brand in the file name,
  // both paths are the same, such as tokens/base.tokens.json. Without the check of the length, a
  // layout with shared layers alone would be refused too, since `every` is true for an empty list.
  if (own.length > 0 && own.every(({ id }) => tokenFilePath(layout, source, id) === tokenFilePath(layout, name, id))) {
    throw new Error(
      'The new brand would share all token files of the others, so that editing it would change them too. Give each brand a folder (brandDir) or file names of its own in corvalen.yml first.',
    );
  }
  const created: string[] = [];
  const makeFolder = async (path: string) => {
    // Answers the topmost folder that had to be made, or undefined if all were there. For
    // tokens/brands/new with only tokens present that is tokens/brands, so undoing removes it too.
    const first = await mkdir(path, { recursive: true });
    if (first) created.push(first);
  };
  try {
    await makeFolder(to);
    for (const { layer } of syncableScopes(layout, [name])) {
      const path = syncDocumentPath(layout, name, layer);
      const text = path && (await readTextFile(syncDocumentPath(layout, source, layer) as string));
      if (!path || text === null) continue;
      await makeFolder(dirname(path));
      await updateFile(path, (present) => {
        if (present !== null) return null;
        // Noted before the text is written, so that a failed write is cleaned up as well. A file
        // that was present doesn't get on the list.
        created.push(path);
        return text;
      });
    }
    // A brand does without the other's font files sooner than not be made.
    for (const fonts of [FONT_CONFIG_FILENAME, 'fonts']) {
      const copy = cp(join(from, fonts), join(to, fonts), { recursive: true, force: false });
      await copy.then(() => flushTree(join(to, fonts))).catch(() => {});
    }
    // Has to follow the copying, which would pass over the source's configuration if one were
    // already there.
    await ensureBrandFontConfig(to, layout);
  } catch (error) {
    // Newest first, so files go before the folder that was made for them.
    for (const path of created.reverse()) await rm(path, { recursive: true, force: true });
    throw error;
  }
}

async function removeBrandFiles(layout: TokenLayout, name: string, others: string[]): Promise<void> {
  const folder = brandDirPath(layout, name);
  // What must outlast the brand: the manifest, the other brands' files and folders, and the
  // documents of shared layers.
  const needed = new Set([
    layout.brandsManifestPath,
    ...others.flatMap((brand) => [...filesOf(layout, brand, true), brandDirPath(layout, brand)]),
    ...layout.layers.filter((layer) => layer.shared).map(({ id }) => tokenFilePath(layout, name, id) as string),
  ]);
  // False for default as long as its folder is the place of the shared primitive document: then
  // files are removed one by one.
  const isItsOwn = ![...needed].some((path) => isWithin(folder, path));
  if (isItsOwn && !layout.hostOwned) {
    // A recursive removal below a linked folder would delete files somewhere else.
    if ((await resolveInsideThroughLinks(dirname(folder), layout.baseDir)) === null) {
      throw new Error(`${folder} leads out of this project through a link. Remove the brand's files there yourself.`);
    }
    await rm(folder, { recursive: true, force: true });
    return;
  }
  // A fonts.json that isn't a font configuration may be a token file of the host, so it is kept.
  if (!(await hasOwnFontConfig(folder))) needed.add(join(folder, FONT_CONFIG_FILENAME));
  for (const path of filesOf(layout, name, layout.hostOwned)) {
    if (!needed.has(path)) await rm(path, { force: true });
  }
  // The host repository may keep more than tokens there.
  if (isItsOwn) await rmdir(folder).catch(passOver('ENOTEMPTY', 'ENOENT', 'EEXIST'));
}

/** The brand's documents; with `all`, also its mode overlays and font configuration. */
function filesOf(layout: TokenLayout, brand: string, all: boolean): string[] {
  // An id without a layer counts as not shared and stays in.
  const ids = (all ? syncLayerIds : layerIds)(layout).filter((id) => !findLayer(layout, id)?.shared);
  return [
    ...ids.map((id) => syncDocumentPath(layout, brand, id)),
    all ? join(brandDirPath(layout, brand), FONT_CONFIG_FILENAME) : null,
  ].filter((path) => path !== null);
}
