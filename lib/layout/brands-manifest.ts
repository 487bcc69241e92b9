import { join } from 'node:path';
import { filledText } from '../../common/text/filled-text.ts';
import { DEFAULT_BRAND, type TokenLayout } from '../../common/tokens/token-layout.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { InvalidJsonError, readJson, updateJson, writeJson } from '../files/json-file.ts';
import { readCorvalenConfig } from './corvalen-config.ts';
import { resolveProjectPaths } from './project-paths.ts';
import { brandDirPath, tokenFilePath } from './token-paths.ts';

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
export async function readBrandsManifest(manifestPath: string, layout?: TokenLayout): Promise<BrandsManifest> {
  let stored: unknown;
  try {
    stored = await readJson(manifestPath);
  } catch (error) {
    if (error instanceof InvalidJsonError) throw error;
    return inEffect(null, layout);
  }
  if ((stored ?? null) !== null) return inEffect(stored, layout);
  // While `corvalen.yml` is broken, the layout is a guess and so is the manifest's place.
  const mayCreate = !layout || readCorvalenConfig(layout.projectRoot).fault === null;
  return mayCreate ? updateBrandsManifest(manifestPath, layout, (manifest) => manifest) : inEffect(null, layout);
}

export function writeBrandsManifest(manifestPath: string, manifest: BrandsManifest): Promise<void> {
  return writeJson(manifestPath, manifest);
}

/** For a change that depends on what is stored; `change` gets the brands in effect. */
export function updateBrandsManifest(
  manifestPath: string,
  layout: TokenLayout | undefined,
  change: (manifest: BrandsManifest) => BrandsManifest,
): Promise<BrandsManifest> {
  return updateJson(manifestPath, (stored) => {
    const kept = fieldsOf(stored);
    const { active, brands } = change(inEffect(stored, layout));
    // A list that the project's own replaces counts again on a branch without that.
    const isReplaced = layout?.fixedBrands && Array.isArray(kept.brands);
    return { ...kept, active, brands: isReplaced ? (kept.brands as string[]) : brands };
  });
}

/** For a brand that was named a while ago. */
export function requireBrand({ brands }: BrandsManifest, brand: string): void {
  if (!brands.includes(brand)) throw new Error(`The brand “${brand}” is gone. Choose another one on the Tokens page.`);
}

/** Where the active brand's documents lie. */
export async function getActiveBrandDir(projectRoot: string): Promise<string> {
  const { brandsJsonPath, tokenLayout } = resolveProjectPaths(projectRoot);
  return brandDirPath(tokenLayout, (await readBrandsManifest(brandsJsonPath, tokenLayout)).active);
}

/** The document of the first layer that all brands share, or null. */
export function sharedLayerPath(layout: TokenLayout): string | null {
  const shared = layout.layers.find((layer) => layer.shared);
  return shared ? tokenFilePath(layout, layout.defaultBrand, shared.id) : null;
}

/** The shared palette of the built-in layout, for callers without a shared layer to go by. */
export function sharedPrimitivePath(tokensDir: string): string {
  return join(tokensDir, DEFAULT_BRAND, 'primitive.tokens.json');
}

function inEffect(stored: unknown, layout?: TokenLayout): BrandsManifest {
  const { active, brands: listed } = fieldsOf(stored);
  const preferred = layout?.preferredBrand ?? DEFAULT_BRAND;
  const names = Array.isArray(listed) ? listed.filter((name) => filledText(name) !== null) : [];
  const brands: string[] = layout?.fixedBrands ?? (names.length > 0 ? names : [preferred]);
  const choice = [active, preferred].find((name) => brands.includes(name as string));
  return { active: (choice ?? brands[0]) as string, brands: [...brands] };
}
