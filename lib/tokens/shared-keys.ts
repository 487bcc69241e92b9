import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { passOverInvalidJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { tokenFilePath } from '../layout/token-paths.ts';
import { inFormOf } from './older-form.ts';

/**
 * Gives every other brand the top-level keys that a coming write adds to the active brand's document, and takes those
 * that it removes. Values of keys that both have stay each brand's own.
 */
export async function syncComponentTokensToOtherBrands(
  layout: TokenLayout,
  activeBrand: string,
  layerId: string,
  next: TokenDocument,
): Promise<void> {
  const pathOf = (brand: string) => tokenFilePath(layout, brand, layerId);
  const activePath = pathOf(activeBrand);
  const { brands } = await readBrandsManifest(layout);
  // Brands may have one document in common.
  const others = new Set(brands.map(pathOf).filter((path) => path !== null && path !== activePath));
  if (activePath === null || others.size === 0) return;

  const stored = await readJsonLeniently(activePath);
  const current = fieldsOf(stored);
  const added = Object.entries(next).filter(([key]) => !Object.hasOwn(current, key));
  const removed = Object.keys(current).filter((key) => !Object.hasOwn(next, key));
  if (added.length === 0 && removed.length === 0) return;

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
