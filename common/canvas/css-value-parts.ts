import { COLOR_NAMES } from '../tokens/css-color.ts';

/**
 * The parts of a stylesheet value that a token can stand in for. The studio lists them from what the browser says, the
 * service finds them again in the file: `#ccc` there is `rgb(204, 204, 204)` here, so a part goes by its kind and
 * place.
 */

export interface LiteralPart {
  /** The whole value, where single parts of it can't be tokens: shadows, fonts. */
  kind: 'color' | 'dimension' | 'whole';
  /** The part's place among the value's parts of its kind, from 0. */
  nth: number;
  text: string;
}

export interface Slice {
  text: string;
  /** Offsets into the whole. */
  start: number;
  end: number;
}

export type ValuePart = LiteralPart & Slice;

/** Properties in which a token can only stand for the whole value. */
const WHOLE_VALUE = new Set(['box-shadow', 'text-shadow', 'font-family', 'font-weight', 'line-height', 'opacity']);
const DIMENSION = /^-?(?:\d+\.?\d*|\.\d+)(?:px|rem|em|%|vh|vw|vmin|vmax|ch|ex|pt|lh|rlh)?$/i;
const ZERO = /^-?0(?:\.0*)?(?:[a-z]+|%)?$/i;
const COLOR_FUNCTION = /^(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch|color|color-mix|light-dark)\(/i;
const IMPORTANT = /\s*!\s*important\s*$/i;
/** What lies between separators outside brackets and quotes. Separators in a row make no empty slices. */
export function splitTopLevel(value: string, separator: RegExp): Slice[] {
  const slices: Slice[] = [];
  let start = -1;
  let depth = 0;
  let quote = '';
  const finish = (end: number) => {
    if (start >= 0) slices.push({ text: value.slice(start, end), start, end });
    start = -1;
  };
  for (let at = 0; at < value.length; at += 1) {
    const character = value.charAt(at);
    if (!quote && depth === 0 && separator.test(character)) {
      finish(at);
      continue;
    }
    if (start < 0) start = at;
    if (character === '\\') at += 1;
    else if (quote) {
      if (character === quote) quote = '';
    } else if (character === '"' || character === "'") quote = character;
    else if (character === '(' || character === '[') depth += 1;
    else if (character === ')' || character === ']') depth = Math.max(0, depth - 1);
  }
  finish(value.length);
  return slices;
}

export function splitSelectorList(selectorText: string): string[] {
  return splitTopLevel(selectorText, /,/)
    .map(({ text }) => text.trim())
    .filter(Boolean);
}

export function componentKind(text: string): 'color' | 'dimension' | null {
  const isColor = /^#[\da-f]{3,8}$/i.test(text) || COLOR_FUNCTION.test(text) || COLOR_NAMES.has(text.toLowerCase());
  if (isColor) return 'color';
  return DIMENSION.test(text) ? 'dimension' : null;
}

export const withoutImportant = (value: string) => value.replace(IMPORTANT, '').trimEnd();

/** The words of a value, whatever they are. */
export const valueComponents = (value: string) => splitTopLevel(withoutImportant(value), /[\s,]/);

export function locateParts(property: string, value: string): ValuePart[] {
  if (WHOLE_VALUE.has(property.toLowerCase())) {
    const body = withoutImportant(value);
    const text = body.trimStart();
    return text ? [{ kind: 'whole', nth: 0, text, start: body.length - text.length, end: body.length }] : [];
  }
  const seen = { color: 0, dimension: 0 };
  return valueComponents(value).flatMap((component) => {
    const kind = componentKind(component.text);
    if (!kind) return [];
    seen[kind] += 1;
    return [{ kind, nth: seen[kind] - 1, ...component }];
  });
}

/** What a designer can put a token in place of. Zeros need none, but count where the others stand. */
export function literalParts(property: string, value: string): LiteralPart[] {
  return locateParts(property, value)
    .filter(({ kind, text }) => kind !== 'dimension' || !ZERO.test(text))
    .map(({ kind, nth, text }) => ({ kind, nth, text }));
}

/** Null when the value has no such part. */
export function replaceLiteralPart(
  property: string,
  value: string,
  part: Pick<LiteralPart, 'kind' | 'nth'>,
  replacement: string,
): string | null {
  const found = locateParts(property, value).find(({ kind, nth }) => kind === part.kind && nth === part.nth);
  return found ? value.slice(0, found.start) + replacement + value.slice(found.end) : null;
}
