import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { jsonRecord } from '../../../common/text/json-text.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { flattenTokens, isMetadata, isTokenLeaf, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord, isSameValue } from '../../../common/values/records.ts';
import { readTextFile } from '../../files/atomic-file.ts';
import { readJsonLeniently, updateJson, writeJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { brandDirPath, layerFileName, tokenFilePath } from '../../layout/token-paths.ts';

/**
 * Brands made before the palette was shared may still hold a copy of it, with tokens that only their other layers know.
 * Those are added to the shared palette. Each state of a copy is folded in once, so that a token that is deleted from the
 * palette afterwards stays deleted.
 */
export async function mergeLegacyPrimitivesIntoShared(layout: TokenLayout, brand: string): Promise<void> {
  const layer = layout.layers.find((one) => one.shared);
  const sharedPath = layer && tokenFilePath(layout, layout.defaultBrand, layer.id);
  if (!layer || !sharedPath || brand === layout.defaultBrand) return;
  const copyPath = join(brandDirPath(layout, brand), layerFileName(layer, brand));
  const text = copyPath === sharedPath ? null : await readTextFile(copyPath);
  const copy = text === null ? null : jsonRecord(text);
  if (text === null || copy === null) return;

  const recordPath = join(layout.projectRoot, '.corvalen', 'folded-palettes.json');
  const key = portableRelative(layout.projectRoot, copyPath);
  const hash = createHash('sha256').update(text).digest('hex');
  const folded = fieldsOf(await readJsonLeniently(recordPath));
  if (folded[key] === hash) return;

  await updateJson(sharedPath, (shared) => {
    if (!isRecord(shared)) throw new Error(`${sharedPath} holds no tokens, but every brand needs them. Restore it.`);
    const joined = withMissing(shared, copy);
    return isSameValue(joined, shared) ? undefined : joined;
  });
  await writeJson(recordPath, { ...folded, [key]: hash });
}

/** The palette with the tokens that only the copy has. */
function withMissing(shared: TokenDocument, copy: TokenDocument): TokenDocument {
  const added = Object.entries(copy).flatMap(([key, value]) => {
    if (isMetadata(key, value) || !isRecord(value)) return [];
    const current = Object.hasOwn(shared, key) ? shared[key] : undefined;
    if (current === undefined) return flattenTokens({ [key]: value }).length > 0 ? [[key, value]] : [];
    const areGroups = isRecord(current) && !isTokenLeaf(current) && !isTokenLeaf(value);
    return areGroups ? [[key, withMissing(current, value)]] : [];
  });
  return { ...shared, ...Object.fromEntries(added) };
}
