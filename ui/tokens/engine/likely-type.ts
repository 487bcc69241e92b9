import { COLOR_NAMES } from '../../../common/tokens/css-color.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { getByDotPath, parentPaths, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { type TokenType, tokenTypeOf } from '../../../common/tokens/token-types.ts';
import { mapTokens } from '../../../common/tokens/typed-tokens.ts';
import { isRecord } from '../../../common/values/records.ts';

/** What a token without a type seems to be: what all others in its group are, else what its value looks like. */
export function likelyType(document: TokenDocument, path: string, value: unknown): TokenType | undefined {
  const groups = parentPaths(path).map((parent) => getByDotPath(document, parent));
  return groups.filter(isRecord).map(typeOfGroup).findLast(Boolean) ?? typeOfValue(value);
}

/** An edit replaces the groups that it touches. */
const known = new WeakMap<TokenDocument, TokenType | undefined>();

function typeOfGroup(group: TokenDocument): TokenType | undefined {
  if (known.has(group)) return known.get(group);
  const said = new Set<TokenType | undefined>();
  const seeming = new Set<TokenType | undefined>();
  mapTokens(new Map([['', group]]), (token, { type }) => {
    if (type === undefined) seeming.add(typeOfValue(token.$value));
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

/** Slips of the fingers included: "FF8800", "0,5". */
const FORMS: [RegExp, TokenType][] = [
  [/^(#|(rgb|hsl|hwb|(ok)?(lab|lch)|color)a?\()/i, 'color'],
  [/^[+-]?\d*[.,]?\d+$/, 'number'],
  [/^([\da-f]{6}|[\da-f]{8})$/i, 'color'],
  [/^[+-]?\d*[.,]?\d+\s*m?s$/i, 'duration'],
  [/^[+-]?\d*[.,]?\d+\s*(px|r?em)$/i, 'dimension'],
];

function typeOfValue(value: unknown): TokenType | undefined {
  const text = valueText(value).trim();
  return COLOR_NAMES.has(text.toLowerCase()) ? 'color' : FORMS.find(([form]) => form.test(text))?.[1];
}
