import { isRecord } from '../values/records.ts';
import { isCssColor, withCssOpacity } from './css-color.ts';
import { isWholeCssValue } from './css-value.ts';
import { isMeasure, valueText } from './token-notation.ts';
import { type TokenType, tokenTypeOf } from './token-types.ts';
import { parseColorValue } from './token-values.ts';

/**
 * The one rule for what a token may hold: the page marks a value by it, the agent's writes are refused by it, and the build
 * leaves out what breaks it, whoever wrote that.
 */

export interface ValueFault {
  /** What is wrong, as a sentence. */
  reason: string;
  /** What was probably meant. */
  meant?: string;
  /** The stylesheet gets the value all the same: it does no harm, and may be meant so. */
  isKept?: true;
}

type Kind = 'color' | 'size' | 'duration' | 'number' | 'weight' | 'family';

/** What a token of any other type may hold is its owner's affair. */
const KINDS: Record<TokenType, Kind | null> = {
  color: 'color',
  dimension: 'size',
  spacing: 'size',
  sizing: 'size',
  borderRadius: 'size',
  borderWidth: 'size',
  fontSize: 'size',
  letterSpacing: 'size',
  lineHeight: 'number',
  number: 'number',
  opacity: 'number',
  duration: 'duration',
  fontWeight: 'weight',
  fontFamily: 'family',
  shadow: null,
};

const WORDS: Record<Exclude<Kind, 'color' | 'family'>, RegExp> = {
  size: /^(auto|normal|(fit|min|max)-content|stretch|content|thin|medium|thick|(x{0,3}-)?(small|large)|smaller|larger)$/i,
  duration: /^(auto|linear|ease(-in)?(-out)?|step-(start|end))$/i,
  number: /^(auto|normal|infinite)$/i,
  weight:
    /^(thin|hairline|(extra|ultra)[ -]?(light|bold|black)|light|normal|regular|book|roman|medium|(semi|demi)[ -]?bold|bold|black|heavy|lighter|bolder)?([ -]?(italic|oblique))?$/i,
};
/** Whatever takes a value takes these. */
const ANYWHERE = /^(none|inherit|initial|unset|revert(-layer)?)$/i;

const UNIT = '(?:%|px|r?(?:em|ex|ch|cap|ic|lh)|[sld]?v(?:w|h|i|b|min|max)|cq(?:w|h|i|b|min|max)|cm|mm|q|in|pt|pc|fr)';
const NUMBER = /^[+-]?\d*\.?\d+(e[+-]?\d+)?$/i;
const SIZE = new RegExp(`^[+-]?\\d*\\.?\\d+(e[+-]?\\d+)?${UNIT}$`, 'i');
const TIME = /^[+-]?\d*\.?\d+(e[+-]?\d+)?m?s$/i;
const BARE_HEX = /^\s*([\da-f]{3}|[\da-f]{6}|[\da-f]{8})\s*$/i;
const DECIMAL_COMMA = /^[+-]?\d+,\d+[a-z%]*$/i;
/** "12 px", "1,5rem", "#12345". */
const SLIP = new RegExp(
  String.raw`^[+-]?\d*[.,]?\d+\s+(${UNIT}|m?s)$|^\d+,\d+(${UNIT}|m?s)$|^#(?!(.{3,4}|.{6}|.{8})$)[\da-f]+$`,
  'i',
);

/** A sum needs blanks on both sides of its sign. */
const NO_SUM = /(\d(?!e[+-]\d)[a-z%]*|\))[+-]\s*[\d.(]|\([^()]*\d[a-z%]*\s+[+-][\d.(]/i;
/** Builds quote names of several words. Any other is an identifier, or quoted by its owner. */
const FAMILY = /^\s*(-?[a-z_\u0080-\uffff][\w\u0080-\uffff-]*\s*$|\S+\s+\S)/i;
/** "var(--a)", but not "Sans (Bold)". */
const FUNCTION = /[\w-]\(/;

const FORMS = { size: SIZE, duration: TIME, number: SIZE, weight: NUMBER };

const NAMES: Record<Kind, string> = {
  color: 'a color',
  size: 'a size',
  duration: 'a duration',
  number: 'a number',
  weight: 'a font weight',
  family: 'a font family',
};

/** References count as values of the right kind. Null for a value that does what it says. */
export function findValueFault(value: unknown, type?: unknown): ValueFault | null {
  if (typeof value === 'string' || typeof value === 'number') return faultOfText(String(value), type);
  if (isMeasure(value)) return faultOfText(`${value.value}${value.unit}`, type);
  if (parseColorValue(value)) return faultOfText(valueText(value), 'color');
  if (Array.isArray(value)) return firstFault(value.map((one) => findValueFault(one, type)));
  if (!isRecord(value)) return null;
  const faults = Object.entries(value).map(([name, part]) => findValueFault(part, name));
  // Design tools write plain numbers there, which the build takes for pixels.
  return firstFault(faults.filter((fault) => !fault?.isKept));
}

/**
 * What a value certainly means: a colour without its "#", or with the ";" that stood behind it where it was copied, and
 * a reference with blanks inside, which no build finds.
 */
export function asMeant(value: unknown, type?: unknown): unknown {
  if (typeof value !== 'string') return value;
  const text = value.replace(/\s*;[\s;]*$/, '').replace(/\{\s*([^{}]+?)\s*\}/g, '{$1}');
  return kindOf(type) === 'color' && BARE_HEX.test(text) ? `#${text.trim()}` : text;
}

function kindOf(type: unknown): Kind | null {
  const known = tokenTypeOf(type);
  return known ? KINDS[known] : null;
}

const firstFault = (faults: (ValueFault | null)[]) => faults.find((fault) => fault !== null) ?? null;

function faultOfText(text: string, type: unknown): ValueFault | null {
  const wrong = whatIsWrong(text, type);
  if (wrong === null) return null;
  const meant = guesses(text, kindOf(type)).find((guess) => guess !== text && whatIsWrong(guess, type) === null);
  return { ...wrong, ...(meant !== undefined && { meant }) };
}

function whatIsWrong(text: string, type: unknown): ValueFault | null {
  const kind = kindOf(type);
  // A reference becomes the other token's custom property.
  const css = withCssOpacity(text)
    .replace(/\{[^{}]+\}/g, 'var(--x)')
    .trim();
  if (css === '') return { reason: 'It has no value' };
  if (!isWholeCssValue(kind === 'family' ? withQuotes(css) : css)) {
    return { reason: `“${text}” is not one complete CSS value` };
  }
  if (ANYWHERE.test(css)) return null;
  // Without a type only what nothing in CSS takes is wrong for sure.
  if (kind === null) return !type && SLIP.test(css) ? { reason: `“${text}” is not a CSS value` } : null;
  const isWrong = { reason: `“${text}” is not ${NAMES[kind]}` };
  if (kind === 'color') return isCssColor(css) ? null : isWrong;
  if (kind === 'family') return areFamilies(css) ? null : isWrong;
  const isReckoned = /\(|\S\s+[-+*/]\s+\S/.test(css);
  if (isReckoned) return canBeReckoned(css) ? null : isWrong;
  if (WORDS[kind].test(css)) return null;
  const parts = kind === 'size' || kind === 'duration' ? css.split(/[\s,]\s*/) : [css];
  const isOfKind = (part: string) => NUMBER.test(part) || WORDS[kind].test(part) || FORMS[kind].test(part);
  if (!parts.every(isOfKind) || DECIMAL_COMMA.test(css)) return isWrong;
  const hasUnits = kind === 'size' || kind === 'duration';
  const isBare = hasUnits && parts.some((part) => NUMBER.test(part) && Number(part) !== 0);
  return isBare ? { reason: `“${text}” has no unit`, isKept: true } : null;
}

/** Also false for the "-{gap}" of design tools. */
function canBeReckoned(formula: string): boolean {
  return !/[+-]var\(/.test(formula) && !NO_SUM.test(formula.replace(/var\([^()]*\)/g, '1px'));
}

function areFamilies(css: string): boolean {
  const names = css.replace(/(['"]).*?\1/gs, 'x').split(',');
  return FUNCTION.test(css) || names.every((name) => FAMILY.test(name));
}

/** As builds write the names of fonts. */
function withQuotes(families: string): string {
  // A function has names of its own inside.
  if (FUNCTION.test(families)) return families;
  const names = families.split(',').map((name) => {
    const family = name.trim();
    if (/^(['"]).*\1$/s.test(family)) return family;
    const escaped = family.replaceAll("'", "\\'");
    return /\s/.test(family) ? `'${escaped}'` : escaped;
  });
  return names.join(', ');
}

/** Nobody means a fraction of a millisecond. */
export const timeUnitOf = (number: string) => (number.includes('.') && Math.abs(Number(number)) < 10 ? 's' : 'ms');

/** Slips of the fingers, the smallest first. */
function guesses(text: string, kind: Kind | null): string[] {
  const value = text.trim();
  const joined = (one: string) => one.replace(/(\d)\s+(?=[a-z%]+$)/i, '$1');
  const withPoint = value.replace(/(\d),(?=\d)/, '$1.');
  const withoutGaps = value.replace(/[\s,]*,[\s,]*/g, ', ').replace(/^, |, $/g, '');
  // Names may have such signs, too.
  const sign = /\{[^{}]*\}|--[\w-]+|(?<=[\w%)}])\s*([+-])\s*(?=[\d.({])/g;
  const withBlanks = value.replace(sign, (all, found) => (found ? ` ${found} ` : all));
  const quote = /^['"]/.exec(value)?.[0];
  return [
    joined(value),
    joined(withPoint),
    value.split(/[;!]/, 1)[0]?.trim() ?? '',
    ...(value.includes('(') ? [`${value})`, `${value}))`] : []),
    ...(quote ? [value + quote] : []),
    ...(kind === 'color' ? [`#${value}`] : []),
    ...(kind === 'family' ? [withoutGaps, `"${value}"`] : []),
    withBlanks,
    value.replace(/^-(\{[^{}]+\})$/, '$1 * -1'),
    ...(NUMBER.test(value) ? [value + (kind === 'duration' ? timeUnitOf(value) : 'px')] : []),
  ];
}
