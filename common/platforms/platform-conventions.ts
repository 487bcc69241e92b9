import { filledText } from '../text/filled-text.ts';
import { isRecord } from '../values/records.ts';

/** The parsed `platform.yml` of a platform. People write it by hand, so any key may be missing or hold anything. */
export type PlatformConventions = Readonly<Record<string, unknown>>;

export const DEFAULT_COMPONENTS_DIR = 'src/components';
export const DEFAULT_RECIPES_DIR = 'src/recipes';

/** What stands under a path of keys: `conventionValue(conventions, 'features', 'disabled')`. */
export function conventionValue(conventions: PlatformConventions, ...keys: string[]): unknown {
  return keys.reduce<unknown>(
    (value, key) => (isRecord(value) && Object.hasOwn(value, key) ? value[key] : undefined),
    conventions,
  );
}

/** The groups of the agent's tools and of the studio's own work that a platform goes without. */
export function disabledFeatures(conventions: PlatformConventions): string[] {
  const declared = conventionValue(conventions, 'features', 'disabled');
  return Array.isArray(declared) ? declared.filter((feature) => typeof feature === 'string') : [];
}

/** Whether the platform leaves its tokens to the studio. */
export function managesTokens(conventions: PlatformConventions): boolean {
  return !disabledFeatures(conventions).includes('token-management');
}

/** The text as written; null when nothing is declared there, or something blank or of another type. */
export function conventionText(conventions: PlatformConventions, ...keys: string[]): string | null {
  return filledText(conventionValue(conventions, ...keys));
}
