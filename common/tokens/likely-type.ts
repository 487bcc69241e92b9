import { isRecord } from '../values/records.ts';
import { COLOR_NAMES } from './css-color.ts';
import { isCssShadow } from './css-shadow.ts';
import { referencesIn } from './left-out-tokens.ts';
import { resolveValue } from './resolved-value.ts';
import { groupsType } from './token-changes.ts';
import type { TokenLayers } from './token-layers.ts';
import { valueText } from './token-notation.ts';
import {
  getByDotPath,
  isTokenLeaf,
  parentPaths,
  referenceTarget,
  type TokenDocument,
  type TokenLeaf,
} from './token-tree.ts';
import { standardType, type TokenType, tokenTypeOf, valueFormOf } from './token-types.ts';
import { mapTokens } from './typed-tokens.ts';
import { findFault, findValueFault, isWritten, needsType, type ValueFault } from './value-faults.ts';

/** What the token says it is, or its groups for it. */
export function declaredType(
  token: Record<string, unknown>,
  path: string,
  layer: string,
  layers: TokenLayers,
): unknown {
  return token.$type ?? groupsType(layers.get(layer) ?? {}, path);
}

/**
 * What a token without a type seems to be: what all others in its group are, what its value looks like, what its groups are
 * called, or what the groups around them hold. The first of these that the value fits, else the first.
 */
export function likelyType(value: unknown, path: string, layer: string, layers: TokenLayers): TokenType | undefined {
  const document = layers.get(layer) ?? {};
  const [own, ...around] = parentPaths(path)
    .reverse()
    .map((parent) => getByDotPath(document, parent))
    .map((group) => (isRecord(group) ? typeOfGroup(group) : undefined));
  const ofValue = typeOfValue(value) ?? typeOfSum(value, layers);
  const types = [own, ofValue, typeOfName(path), ...around, isNumber(value) ? ('number' as const) : undefined];
  const possible = types.filter((type) => type !== undefined);
  return possible.find((type) => isWritten(value, type)) ?? possible[0];
}

/**
 * The type to write beside a value that is made here. A reference has that of the token it leads to, and one that would be
 * wrong is worse than none.
 */
export function typeToWrite(value: unknown, likely: TokenType | undefined): TokenType | undefined {
  return likely && referenceTarget(value) === null && findValueFault(value, likely) === null ? likely : undefined;
}

/** What is wrong with a value that is made here, once its likely type stands beside it. */
export function faultOfMade(value: unknown, declared: unknown, likely: TokenType | undefined): ValueFault | null {
  return findFault(value, declared || typeToWrite(value, likely), likely);
}

/** An edit replaces the groups that it touches. */
const known = new WeakMap<TokenDocument, TokenType | undefined>();

function typeOfGroup(group: TokenDocument): TokenType | undefined {
  if (known.has(group)) return known.get(group);
  const said = new Set<TokenType | undefined>();
  const seeming = new Set<TokenType | undefined>();
  mapTokens(new Map([['', group]]), (token, { type }) => {
    if (type === undefined) seeming.add(typeOfValue(token.$value) ?? (isNumber(token.$value) ? 'number' : undefined));
    else said.add(tokenTypeOf(type));
    return token;
  });
  // A slip that was just added would speak for itself.
  const types = said.size > 0 ? said : seeming;
  types.delete(undefined);
  const [first, ...others] = types;
  const type = others.length === 0 ? first : undefined;
  known.set(group, type);
  return type;
}

const isNumber = (value: unknown) => /^[+-]?\d*[.,]?\d+$/.test(valueText(value).trim());

/** Slips of the fingers included: "FF8800", "0,5 s". */
const FORMS: [RegExp, TokenType][] = [
  [/^(#|(rgb|hsl|hwb|(ok)?(lab|lch)|color)a?\()/i, 'color'],
  [/^(?=.*[a-f])([\da-f]{6}|[\da-f]{8})$/i, 'color'],
  [/^[+-]?\d*[.,]?\d+\s*m?s$/i, 'duration'],
  [/^[+-]?\d*[.,]?\d+\s*(px|r?em)$/i, 'dimension'],
  // Without the sizes of a whole text style.
  [/^(?!.*\d(px|r?em|pt|%)).*\b(serif|monospace|cursive|fantasy|system-ui|ui-rounded)$/i, 'fontFamily'],
  // "Exo 2" and "Press Start 2P": nothing else in CSS has a number behind words that begin with capitals.
  [/^\p{Lu}[\p{L}\d-]*( \p{Lu}[\p{L}\d-]*)* \d+\p{Lu}?$/u, 'fontFamily'],
];

function typeOfValue(value: unknown): TokenType | undefined {
  const text = valueText(value).trim();
  if (COLOR_NAMES.has(text.toLowerCase())) return 'color';
  return FORMS.find(([form]) => form.test(text))?.[1] ?? (isCssShadow(text) ? 'shadow' : undefined);
}

/** A sum is what its parts are, and a number where all of them are numbers. */
function typeOfSum(value: unknown, layers: TokenLayers): TokenType | undefined {
  if (!needsType(value)) return undefined;
  const referred = referencesIn(value).map((path) => typeOfToken(path, layers));
  const written =
    (value as string)
      .match(/(?<![\w.{-])[\d.]+[a-z%]*/gi)
      ?.map((part) => typeOfValue(part) ?? (isNumber(part) ? 'number' : undefined)) ?? [];
  const types = new Set([...referred, ...written]);
  const [telling] = [...types].filter((type) => type !== undefined && type !== 'number');
  return telling ?? (types.has(undefined) ? undefined : 'number');
}

function typeOfToken(path: string, layers: TokenLayers): TokenType | undefined {
  const holders = [...layers].filter(([, document]) => isTokenLeaf(getByDotPath(document, path)));
  const [layer, document] = holders.at(-1) ?? [];
  if (layer === undefined) return undefined;
  const token = getByDotPath(document, path) as TokenLeaf;
  const type = tokenTypeOf(declaredType(token, path, layer, layers));
  const { resolved } = resolveValue(token.$value, layers);
  return type
    ? standardType(type)
    : (typeOfValue(resolved) ?? typeOfName(path) ?? (isNumber(resolved) ? 'number' : undefined));
}

/** "font.size.4" is a font's size, "spacing.4" a distance. What only other types would say of a value, names don't. */
export function typeOfName(path: string): TokenType | undefined {
  const keys = path.split('.');
  const names = keys.flatMap((key, index) => [key, (keys[index - 1] ?? '') + key]);
  const type = names.map(tokenTypeOf).findLast((one) => one !== undefined && valueFormOf(one) !== null);
  return type && standardType(type);
}
