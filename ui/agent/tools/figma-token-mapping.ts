/*
 * Compares a design's colours, spacings and radii with the project's tokens and sorts them into
 * matched and unmatched. The tokens of the three layers are flattened into one list, their
 * references are followed to final values, and the list is sorted so that the first hit is the
 * preferred one. Each value then goes through the same placing step, which fills the two lists
 * that the report is written from. Matching is by equal value only: units are not converted, so
 * 0.5rem doesn't match 8.
 */
import type { FigmaDesignContext } from '../../../common/extensions/figma.ts';
import type { TokenFiles } from '../../../common/tokens/token-files.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { flattenTokens, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { type TokenType, tokenTypeOf } from '../../../common/tokens/token-types.ts';

export interface LayerToken {
  path: string;
  value: unknown;
  type: TokenType | undefined;
  layer: string;
}

export interface FigmaTokenMatch {
  figmaValue: string;
  tokenPath: string;
  cssVar: string;
  layer: string;
  /**
   * There is no looser grade, since a value either equals a token's or becomes a suggestion.
   */
  confidence: 'exact';
}

export interface FigmaTokenSuggestion {
  figmaValue: string;
  suggestedPath: string;
  layer: 'primitive';
  type: 'color' | 'dimension';
}

export interface FigmaTokenMapping {
  matched: FigmaTokenMatch[];
  unmatched: FigmaTokenSuggestion[];
  /** In Markdown. */
  report: string;
}

/** What a value is for says more than the value, and a component's own tokens are for that component. */
const BEST_FIRST = ['semantic', 'primitive', 'component'];

/** Finds the tokens that hold a design's values, and suggests tokens for the values that none holds. */
export function mapFigmaValuesToTokens(
  design: FigmaDesignContext,
  { primitive, semantic, component }: Pick<TokenFiles, 'primitive' | 'semantic' | 'component'>,
  cssPrefix = '',
): FigmaTokenMapping {
  // The order primitive, semantic, component matters to the resolver, which takes the first token
  // where two layers have the same path.
  const tokens = Object.entries({ primitive, semantic, component }).flatMap(([layer, tree]) =>
    flattenLayerTokens(tree, layer),
  );
  const resolve = referenceResolver(tokens);
  // Only the value is replaced; type and path stay the token's own. The sort is stable, so within
  // a layer the tokens keep the order of their file tree.
  const resolved = tokens
    .map((token) => ({ ...token, value: resolve(token.value) }))
    .sort((one, other) => BEST_FIRST.indexOf(one.layer) - BEST_FIRST.indexOf(other.layer));
  const matched: FigmaTokenMatch[] = [];
  const unmatched: FigmaTokenSuggestion[] = [];

  // Puts a value into exactly one of the two lists. The suggestion is used only when there is no
  // token.
  function place(
    figmaValue: string,
    token: LayerToken | undefined,
    suggestion: Pick<FigmaTokenSuggestion, 'suggestedPath' | 'type'>,
  ): void {
    if (!token) {
      unmatched.push({ figmaValue, ...suggestion, layer: 'primitive' });
      return;
    }
    const { path, layer } = token;
    matched.push({
      figmaValue,
      tokenPath: path,
      cssVar: tokenPathToCssVar(path, cssPrefix),
      layer,
      confidence: 'exact',
    });
  }
  function placeLengths(lengths: number[], group: string, candidates: LayerToken[]): void {
    for (const length of lengths) {
      // A length may be stored as the number 8 or as the text "8px"; both match the design's 8.
      const token = candidates.find(({ value }) => value === length || value === `${length}px`);
      place(`${length}px`, token, { suggestedPath: `${group}.figma-${length}`, type: 'dimension' });
    }
  }

  const colors = resolved.filter(({ type }) => type === 'color');
  // Both sides are put in lower case, so #2563EB in the design finds #2563eb in the tokens. The
  // report shows the lower-case form.
  for (const { hex } of design.colors) {
    const color = hex.toLowerCase();
    const token = colors.find(({ value }) => typeof value === 'string' && value.toLowerCase() === color);
    place(color, token, { suggestedPath: `color.figma-${color.replace('#', '')}`, type: 'color' });
  }
  // A token without a type still counts as a length if its path has "spacing" in it.
  const lengths = resolved.filter(({ type, path }) => type === 'dimension' || path.includes('spacing'));
  const isSpacing = ({ path }: LayerToken) => /spac|gap|inset|padding/i.test(path);
  // A radius may be as long, and is no distance.
  const spacings = [...lengths.filter(isSpacing), ...lengths.filter((token) => !isSpacing(token))];
  placeLengths(design.spacingValues, 'spacing', spacings);
  // Radii are chosen by path alone, so a token needs no type here, but a spacing of the same
  // length is never offered for a corner.
  placeLengths(
    design.borderRadiusValues,
    'borderRadius',
    resolved.filter(({ path }) => /radius|borderRadius/.test(path)),
  );
  return { matched, unmatched, report: reportOf(design, matched, unmatched) };
}

export function flattenLayerTokens(tree: TokenDocument, layer: string): LayerToken[] {
  return flattenTokens(tree).map(({ path, token }) => ({
    path,
    value: token.$value,
    type: tokenTypeOf(token.$type),
    layer,
  }));
}

/** The value that a reference leads to, or the reference at which the way ends. */
export function resolveFlatReference(value: unknown, tokens: LayerToken[]): unknown {
  return referenceResolver(tokens)(value);
}

function referenceResolver(tokens: LayerToken[]): (value: unknown) => unknown {
  // The first token of a path counts, and a map keeps the last.
  const byPath = new Map(tokens.toReversed().map((token) => [token.path, token]));
  return (value) => {
    // Paths already visited end a circle: with a → {b} and b → {a}, resolving {a} goes to {b},
    // back to {a}, and stops there with "{a}" as the result.
    const followed = new Set<string>();
    let reached = value;
    while (typeof reached === 'string' && reached.startsWith('{')) {
      // Takes off the first and last character, so the text must be one whole reference in braces.
      const path = reached.slice(1, -1);
      const token = byPath.get(path);
      if (!token || followed.has(path)) break;
      followed.add(path);
      reached = token.value;
    }
    return reached;
  };
}

function reportOf(design: FigmaDesignContext, matched: FigmaTokenMatch[], unmatched: FigmaTokenSuggestion[]): string {
  // Gives no lines at all for an empty list, so that its heading is left out too. The blank entry
  // at the end sets the next section apart.
  const section = <Entry>(title: string, entries: Entry[], line: (entry: Entry) => string) =>
    entries.length > 0 ? [title, ...entries.map((entry) => `- ${line(entry)}`), ''] : [];
  return [
    '## Figma Design Token Mapping Report',
    '',
    ...section(
      `### Matched Tokens (${matched.length})`,
      matched,
      ({ figmaValue, cssVar, layer }) => `${figmaValue} → \`var(${cssVar})\` (${layer}, exact)`,
    ),
    ...section(
      `### Unmatched Values (${unmatched.length}) — consider creating tokens`,
      unmatched,
      ({ figmaValue, suggestedPath, layer, type }) =>
        `${figmaValue} → suggested: \`${suggestedPath}\` (${layer} ${type})`,
    ),
    ...section(
      '### Typography',
      design.typography,
      ({ fontFamily, fontWeight, fontSize, lineHeight }) => `${fontFamily} ${fontWeight} ${fontSize}px / ${lineHeight}`,
    ),
    ...section(
      '### Shadows',
      design.shadows,
      ({ type, offsetX, offsetY, blur, spread, color }) =>
        `${type}: ${offsetX}px ${offsetY}px ${blur}px ${spread}px ${color.hex}`,
    ),
  ].join('\n');
}
