import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';
import { passOverInvalidJson, updateJson } from '../files/json-file.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { tokenFilePath } from '../layout/token-paths.ts';
import { inFormOf } from './older-form.ts';

/**
 * Gives every other brand the top-level keys that a coming write adds to a brand's document of a layer, and takes those
 * that it removes. Values of keys that both have stay each brand's own.
 */
export async function shareKeys(
  layout: TokenLayout,
  brand: string,
  layerId: string,
  { before, after }: Record<'before' | 'after', TokenDocument>,
): Promise<void> {
  const added = Object.entries(after).filter(([key]) => !Object.hasOwn(before, key));
  const removed = Object.keys(before).filter((key) => !Object.hasOwn(after, key));
  if (added.length === 0 && removed.length === 0) return;

  const pathOf = (one: string) => tokenFilePath(layout, one, layerId);
  const { brands } = await readBrandsManifest(layout);
  // Brands may have one document in common.
  const others = new Set(brands.map(pathOf).filter((path) => path !== null && path !== pathOf(brand)));
  for (const path of others) {
    await updateJson(path as string, (document) => {
      if (!isRecord(document)) return undefined;
      const missing = added.filter(([key]) => !Object.hasOwn(document, key));
      const kept = Object.entries(document).filter(([key]) => !removed.includes(key));
      const changed = missing.length > 0 || kept.length < Object.keys(document).length;
      const joined = inFormOf(document, Object.fromEntries(missing));
      return changed ? { ...Object.fromEntries(kept), ...joined } : undefined;
    }).catch(passOverInvalidJson);
  }
}
