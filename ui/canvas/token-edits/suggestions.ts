/** Which tokens could take the place of what a declaration has now. */
import type { LiteralPart } from '../../../common/canvas/css-value-parts.ts';
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';
import { compactName } from '../../../common/components/component-names.ts';
import type { TokenType } from '../../../common/tokens/token-types.ts';
import type { CanvasTokenEntry, CanvasTokenIndex, LayerTests } from './token-tools.ts';

export interface TokenSuggestion extends Pick<CanvasTokenEntry, 'varName' | 'path' | 'value'> {
  /** What the value comes to where it refers to other tokens. */
  resolved: string;
}

const LITERAL_TOKEN_TYPES: Record<'color' | 'dimension', TokenType[]> = {
  color: ['color'],
  dimension: ['dimension', 'spacing', 'sizing', 'borderRadius', 'borderWidth', 'fontSize', 'letterSpacing'],
};
const WHOLE_VALUE_TOKEN_TYPES: Record<string, TokenType[]> = {
  'box-shadow': ['shadow'],
  'text-shadow': ['shadow'],
  'font-family': ['fontFamily'],
  'font-weight': ['fontWeight', 'number'],
  'line-height': ['lineHeight', 'number', 'dimension'],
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
  [/padding|margin|gap|inset|top|left|right|bottom|width|height/, /space|spacing|size|gap|padding|margin|inset/],
];
/** The same for one length in the value. */
const PATH_FOR_LENGTH: [property: RegExp, path: RegExp][] = [
  [/radius/, /radius|round/],
  [/^(?:padding|margin|gap|row-gap|column-gap|inset)/, /space|spacing|gap|padding|margin|inset/],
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

/** Other things have widths, too, such as a column of text. */
const LINE_WIDTH = /^(?:border|outline)(?!.*radius)/;
const ABOUT_LINES = /border|outline|stroke|divider|hairline/i;

/** What the path names for the property stands before others of its kind. Lengths of text are for text. */
function rankOf(property: string, kind: LiteralPart['kind'], path: string): number {
  if (kind === 'dimension' && ABOUT_TEXT.test(property) !== ABOUT_TEXT.test(path)) return 2;
  if (kind === 'dimension' && LINE_WIDTH.test(property) && !ABOUT_LINES.test(path)) return 1;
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
  const type = current?.type;
  const candidates = offeredTokens(tokens, layerTests, componentName).filter(
    (entry) => entry.varName !== varName && (!type || entry.type === type),
  );
  const fitting = candidates.filter(({ path }) => tokenPathFitsProperty(property, path));
  const offered = type === 'color' || (type && fitting.length === 0) ? candidates : fitting;
  // The names for one length tell more. A token that isn't there, or has no type, may be one.
  const isLength = !type || LITERAL_TOKEN_TYPES.dimension.includes(type as TokenType);
  const kind = type === 'color' ? 'color' : isLength ? 'dimension' : 'whole';
  const group = current?.path.includes('.') ? current.path.slice(0, current.path.lastIndexOf('.') + 1) : null;
  return inOrder(offered, tokens, ({ path }) => {
    const isSibling = kind !== 'dimension' && group !== null && path.startsWith(group);
    return isSibling ? -1 : rankOf(property, kind, path);
  });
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
  const kept = offeredTokens(tokens, layerTests, componentName).filter((entry) =>
    entry.type ? types.includes(entry.type as TokenType) : isFitting(entry),
  );
  const fitting = kept.filter(isFitting);
  // Lengths and numbers are of many kinds, which only their names tell apart.
  const offered = part.kind !== 'color' && fitting.length > 0 ? fitting : kept;
  return inOrder(offered, tokens, ({ path }) => rankOf(property, part.kind, path));
}

const collator = new Intl.Collator(undefined, { numeric: true });

/** Of the same rank, lengths go by what they come to and all others by their names. */
function inOrder(
  entries: CanvasTokenEntry[],
  tokens: CanvasTokenIndex,
  rankOf: (entry: CanvasTokenEntry) => number,
): TokenSuggestion[] {
  const values = new Map([...tokens.values()].map(({ path, value }) => [path, value]));
  return entries
    .map((entry) => ({ ...entry, rank: rankOf(entry), resolved: resolvedValue(entry.value, values) }))
    .map((entry) => ({ ...entry, length: pixelsOf(entry.resolved) }))
    .sort((one, other) => one.rank - other.rank || one.length - other.length || collator.compare(one.path, other.path));
}

const MAX_REFERENCES = 12;

function resolvedValue(value: string, values: ReadonlyMap<string, string>): string {
  let last = value;
  for (let step = 0; step < MAX_REFERENCES && last.includes('{'); step += 1) {
    last = last.replace(/\{([^{}]+)\}/g, (reference, path) => values.get(path.trim()) ?? reference);
  }
  return last;
}

function pixelsOf(value: string): number {
  const [, number, unit = ''] = /^(-?[\d.]+)(px|r?em)$/.exec(value) ?? [];
  return number === undefined ? Number.POSITIVE_INFINITY : Number(number) * (unit === 'px' ? 1 : 16);
}

/** Raw values are for other tokens to refer to, and a component's tokens are its own. */
function offeredTokens(
  tokens: CanvasTokenIndex,
  { isBaseLayer, isTopLayer }: LayerTests,
  componentName: string,
): CanvasTokenEntry[] {
  const own = compactName(componentName);
  return [...tokens.values()].filter(({ layer, path, type }) => {
    if (isBaseLayer(layer, type)) return false;
    return !isTopLayer(layer) || compactName(path.split('.', 1)[0] ?? '') === own;
  });
}
