import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { jsonRecord } from '../../../common/text/json-text.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { flattenTokens, isMetadata, isTokenLeaf, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { readTextFile } from '../../files/atomic-file.ts';
import { readJsonLeniently, updateJson, writeJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { brandDirPath, layerFileName, tokenFilePath } from '../../layout/token-paths.ts';

/**
 * Brands made before the palette was shared may still hold a copy of it, with tokens that only their other layers know.
 * Those are added to the shared palette; answers how many. Each state of a copy is folded in once, so that a token that
 * is deleted from the palette afterwards stays deleted.
 */
export async function mergeLegacyPrimitivesIntoShared(layout: TokenLayout, brand: string): Promise<number> {
  const layer = layout.layers.find((one) => one.shared);
  const sharedPath = layer && tokenFilePath(layout, layout.defaultBrand, layer.id);
  if (!layer || !sharedPath || brand === layout.defaultBrand) return 0;
  const copyPath = join(brandDirPath(layout, brand), layerFileName(layer, brand));
  const text = copyPath === sharedPath ? null : await readTextFile(copyPath);
  const copy = text === null ? null : jsonRecord(text);
  if (text === null || copy === null) return 0;

  const recordPath = join(layout.projectRoot, '.corvalen', 'folded-palettes.json');
  const key = portableRelative(layout.projectRoot, copyPath);
  const hash = createHash('sha256').update(text).digest('hex');
  const folded = await readJsonLeniently(recordPath);
  if (isRecord(folded) && folded[key] === hash) return 0;

  let added = 0;
  await updateJson(sharedPath, (shared) => {
    if (!isRecord(shared)) throw new Error(`${sharedPath} holds no tokens, but every brand needs them. Restore it.`);
    const merged = addMissing(shared, copy);
    added = merged.added;
    return added > 0 ? merged.tree : undefined;
  });
  await writeJson(recordPath, { ...fieldsOf(folded), [key]: hash });
  return added;
}

function addMissing(shared: TokenDocument, copy: TokenDocument): { tree: TokenDocument; added: number } {
  const changes = Object.entries(copy).flatMap(([key, value]) => {
    if (isMetadata(key, value) || !isRecord(value)) return [];
    const current = Object.hasOwn(shared, key) ? shared[key] : undefined;
    if (current === undefined) return [{ key, tree: value, added: flattenTokens({ [key]: value }).length }];
    const bothGroups = isRecord(current) && !isTokenLeaf(current) && !isTokenLeaf(value);
    return bothGroups ? [{ key, ...addMissing(current, value) }] : [];
  });
  return {
    tree: { ...shared, ...Object.fromEntries(changes.map(({ key, tree }) => [key, tree])) },
    added: changes.reduce((sum, { added }) => sum + added, 0),
  };
}
