import type { LiteralPart } from '../../../common/canvas/css-value-parts.ts';
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';
import type { CanvasTokenEntry, CanvasTokenIndex, LayerTests } from './token-tools.ts';

/** Which tokens could take the place of what a declaration has now. */

export type TokenSuggestion = Pick<CanvasTokenEntry, 'varName' | 'path' | 'layerLabel' | 'value'>;

const LITERAL_TOKEN_TYPES = {
  color: ['color'],
  dimension: ['dimension', 'spacing', 'sizing', 'borderRadius', 'borderWidth', 'fontSize', 'letterSpacing'],
};
const WHOLE_VALUE_TOKEN_TYPES: Record<string, string[]> = {
  'box-shadow': ['shadow', 'boxShadow'],
  'text-shadow': ['shadow', 'boxShadow'],
  'font-family': ['fontFamily', 'fontFamilies'],
  'font-weight': ['fontWeight', 'fontWeights', 'number'],
  'line-height': ['lineHeight', 'lineHeights', 'number', 'dimension'],
  opacity: ['number', 'opacity'],
};

/** What the path of a token for a property says, by the first line that the property fits. */
const PATH_FOR_PROPERTY: [property: RegExp, path: RegExp][] = [
  [/color|background|fill|stroke|outline/, /colou?r/],
  [/font-size/, /size/],
  [/font-weight/, /weight/],
  [/line-height/, /line-?height|leading/],
  [/radius/, /radius|round/],
  [/shadow/, /shadow|elevation/],
  [/padding|margin|gap|inset|top|left|right|bottom|width|height/, /space|spacing|size|gap/],
];
/** The same for one length in the value. */
const PATH_FOR_LENGTH: [property: RegExp, path: RegExp][] = [
  [/radius/, /radius|round/],
  [/^(?:padding|margin|gap|row-gap|column-gap|inset)/, /space|spacing|gap/],
  [/^(?:border|outline)/, /width|stroke/],
  [/^font-size$/, /size/],
  [/^letter-spacing$/, /letter|tracking/],
  ...PATH_FOR_PROPERTY,
];

const fits = (rules: [property: RegExp, path: RegExp][], property: string, path: string) =>
  rules.find(([asked]) => asked.test(property))?.[1].test(path.toLowerCase()) ?? true;

export const tokenPathFitsProperty = (property: string, path: string) => fits(PATH_FOR_PROPERTY, property, path);

export function tokenPathFitsPart(property: string, { kind }: Pick<LiteralPart, 'kind'>, path: string): boolean {
  if (kind === 'color') return /colou?r/i.test(path);
  return kind === 'whole' ? tokenPathFitsProperty(property, path) : fits(PATH_FOR_LENGTH, property, path);
}

/** In the names of sizes that are there for text. */
const ABOUT_TEXT = /font|typ[eo]|line-?height|leading|letter|tracking/i;

/** What the path names for the property stands before others of its kind. Lengths of text are for text. */
function rankOf(property: string, kind: LiteralPart['kind'], path: string): number {
  if (kind === 'dimension' && ABOUT_TEXT.test(property) !== ABOUT_TEXT.test(path)) return 2;
  return tokenPathFitsPart(property, { kind }, path) ? 0 : 1;
}

export function suggestTokensForDeclaration(
  {
    property,
    varName,
    chain = [],
  }: Pick<CanvasInspectedDeclaration, 'property' | 'varName'> & Partial<Pick<CanvasInspectedDeclaration, 'chain'>>,
  tokens: CanvasTokenIndex,
  layerTests: LayerTests,
  componentName: string,
  part?: Pick<LiteralPart, 'kind'>,
): TokenSuggestion[] {
  if (varName === null) return suggestTokensForLiteral(property, part, tokens, layerTests, componentName);
  // A custom property of the library's own can stand before the token.
  const current = [varName, ...chain.map(({ name }) => name)].map((name) => tokens.get(name)).find(Boolean);
  const type = current?.token.$type;
  const candidates = offeredTokens(tokens, layerTests, componentName).filter(
    (entry) => entry.varName !== varName && (!type || entry.token.$type === type),
  );
  const fitting = candidates.filter(({ path }) => tokenPathFitsProperty(property, path));
  const offered = type === 'color' || (type && fitting.length === 0) ? candidates : fitting;
  // The names for one length tell more. A token that isn't there, or has no type, may be one.
  const isLength = !type || LITERAL_TOKEN_TYPES.dimension.includes(String(type));
  const kind = type === 'color' ? 'color' : isLength ? 'dimension' : 'whole';
  const group = current?.path.includes('.') ? current.path.slice(0, current.path.lastIndexOf('.') + 1) : null;
  const rank = ({ path }: CanvasTokenEntry) =>
    group !== null && path.startsWith(group) ? -1 : rankOf(property, kind, path);
  return offered.sort((one, other) => rank(one) - rank(other) || byPath(one, other));
}

export function suggestTokensForLiteral(
  property: string,
  part: Pick<LiteralPart, 'kind'> | undefined,
  tokens: CanvasTokenIndex,
  layerTests: LayerTests,
  componentName: string,
): TokenSuggestion[] {
  if (!part) return [];
  const types = part.kind === 'whole' ? (WHOLE_VALUE_TOKEN_TYPES[property] ?? []) : LITERAL_TOKEN_TYPES[part.kind];
  const isFitting = ({ path }: CanvasTokenEntry) => tokenPathFitsPart(property, part, path);
  const kept = offeredTokens(tokens, layerTests, componentName).filter((entry) => {
    const { $type } = entry.token;
    return $type ? types.includes(String($type)) : isFitting(entry);
  });
  const fitting = kept.filter(isFitting);
  const rank = ({ path }: CanvasTokenEntry) => rankOf(property, part.kind, path);
  // Lengths and numbers are of many kinds, which only their names tell apart.
  const offered = part.kind !== 'color' && fitting.length > 0 ? fitting : kept;
  return offered.sort((one, other) => rank(one) - rank(other) || byPath(one, other));
}

/** The steps of a scale in their order. */
const collator = new Intl.Collator(undefined, { numeric: true });
const byPath = (one: CanvasTokenEntry, other: CanvasTokenEntry) => collator.compare(one.path, other.path);

/** Raw values are for other tokens to refer to, and a component's tokens are its own. */
function offeredTokens(
  tokens: CanvasTokenIndex,
  { isBaseLayer, isTopLayer }: LayerTests,
  componentName: string,
): CanvasTokenEntry[] {
  const own = compactName(componentName);
  return [...tokens.values()].filter(({ layer, path, token }) => {
    if (isBaseLayer(layer, token.$type)) return false;
    return !isTopLayer(layer) || compactName(path.split('.', 1)[0] ?? '') === own;
  });
}

/** The same for IconButton and icon-button. */
export const compactName = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '');
