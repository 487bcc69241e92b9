import { filledText } from '../../common/text/filled-text.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { InvalidJsonError, readJson, updateJson, writeJson } from '../files/json-file.ts';
import { readCorvalenConfig } from './corvalen-config.ts';
import { requireTokenLayout } from './token-layout.ts';
import { layoutOfBrand } from './token-paths.ts';

export interface BrandsManifest {
  /** The brand that reads and writes of tokens, fonts and the token build mean. */
  active: string;
  /** In the order in which they were added. */
  brands: string[];
}

/**
 * The brands in effect. Creates a missing file; one that holds no JSON fails the read. What the file says of brands
 * that the project doesn't have is corrected in the answer only.
 */
export async function readBrandsManifest(layout: TokenLayout): Promise<BrandsManifest> {
  let stored: unknown;
  try {
    stored = await readJson(layout.brandsManifestPath);
  } catch (error) {
    if (error instanceof InvalidJsonError) throw error;
    return inEffect(null, layout);
  }
  if ((stored ?? null) !== null) return inEffect(stored, layout);
  // While `corvalen.yml` is broken, the layout is a guess and so is the manifest's place.
  const mayCreate = readCorvalenConfig(layout.projectRoot).fault === null;
  return mayCreate ? updateBrandsManifest(layout, (manifest) => manifest) : inEffect(null, layout);
}

export function writeBrandsManifest(layout: TokenLayout, manifest: BrandsManifest): Promise<void> {
  return writeJson(layout.brandsManifestPath, manifest);
}

/** For a change that depends on what is stored; `change` gets the brands in effect. */
export function updateBrandsManifest(
  layout: TokenLayout,
  change: (manifest: BrandsManifest) => BrandsManifest,
): Promise<BrandsManifest> {
  return updateJson(layout.brandsManifestPath, (stored) => {
    const kept = fieldsOf(stored);
    const { active, brands } = change(inEffect(stored, layout));
    // A list that the project's own replaces counts again on a branch without that.
    const isReplaced = layout.fixedBrands && Array.isArray(kept.brands);
    return { ...kept, active, brands: isReplaced ? (kept.brands as string[]) : brands };
  });
}

/** For a brand that was named a while ago. */
export function requireBrand({ brands }: BrandsManifest, brand: string): void {
  if (!brands.includes(brand)) throw new Error(`The brand “${brand}” is gone. Choose another one on the Tokens page.`);
}

/** The brand that the designer works on, and the layout as it has it. Refuses while `corvalen.yml` can't be read. */
export async function openActiveBrand(projectRoot: string): Promise<{ brand: string; layout: TokenLayout }> {
  const layout = requireTokenLayout(projectRoot);
  const { active } = await readBrandsManifest(layout);
  return { brand: active, layout: layoutOfBrand(layout, active) };
}

function inEffect(stored: unknown, { preferredBrand, fixedBrands }: TokenLayout): BrandsManifest {
  const { active, brands: listed } = fieldsOf(stored);
  const names = Array.isArray(listed) ? listed.filter((name) => filledText(name) !== null) : [];
  const brands: string[] = fixedBrands ?? (names.length > 0 ? names : [preferredBrand]);
  const choice = [active, preferredBrand].find((name) => brands.includes(name as string));
  return { active: (choice ?? brands[0]) as string, brands: [...brands] };
}
