import { referencesIn } from './left-out-tokens.ts';
import type { TokenDocuments } from './token-changes.ts';
import { flattenTokens } from './token-tree.ts';

/** What would lose its value with a token: another token of some brand, or what is built with it. */
export type TokenUse =
  | { layer: string; path: string /** Set for a mode's overlay. */; mode?: string; brand: string }
  | { platform: string /** A component, a recipe or a file. */; name: string };

/** The other tokens of one brand that refer to a path, in every mode. */
export function usesInBrand({ base, overlays }: TokenDocuments, path: string, brand: string): TokenUse[] {
  const places = [
    ...[...base].map(([layer, document]) => ({ layer, document })),
    ...Object.entries(overlays).flatMap(([mode, varied]) =>
      Object.entries(varied).map(([layer, document]) => ({ layer, mode, document })),
    ),
  ];
  return places.flatMap(({ document, ...place }) =>
    flattenTokens(document)
      .filter(({ path: own, token }) => own !== path && referencesIn(token.$value).includes(path))
      .map((token) => ({ ...place, path: token.path, brand })),
  );
}
