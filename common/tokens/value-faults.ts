import { isRecord } from '../values/records.ts';
import { withCalc } from './css-calc.ts';
import { colorOfChannels, isCssColor, withCssOpacity } from './css-color.ts';
import { isCssShadow } from './css-shadow.ts';
import { isSum } from './css-sum.ts';
import { isWholeCssValue } from './css-value.ts';
import { isMeasure, valueText } from './token-notation.ts';
import { tokenTypeOf, type ValueForm, valueFormOf } from './token-types.ts';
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

const WORDS: Record<Exclude<ValueForm, 'color' | 'family'>, RegExp> = {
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
/** With those inside of them. */
const FUNCTIONS = /[\w-]+\((?:[^()]|\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\))*\)/g;
/** Such as "16 / 9", which CSS knows. */
const RATIO = /^\s*[\d.]+(\s*\/\s*-?[\d.]+)+\s*$/;
/** "600 16px/1.5 Inter, sans-serif" and "16px Exo 2", with their fonts. */
const TEXT_STYLE =
  /^.*\d(?:px|r?em|pt|%)(?:\s*\/\s*[\d.]+[a-z%]*)?\s+([A-Za-z].*(?:serif|monospace|system-ui)|[A-Z][^()]*)$/;
const BARE_CURVE = /^[\d.]+(\s*,\s*-?[\d.]+){3}$/;
/** "{scale.4}px", "-{gap}": a custom property is never a part of a word. */
const GLUED = /[\w%-]\{[^{}]+\}|\{[^{}]+\}[\w%-]/;
const GLUED_REFERENCE = /^([+-]?)(\{[^{}]+\})([a-z]*|%)$/i;
const QUOTED = /(['"]).*?\1|url\([^()]*\)/gis;
/** A number on its own in a shadow, or one that is added in a sum; what is a function's or a reference's is passed over. */
const BARE_OPERAND = new RegExp(
  String.raw`${FUNCTIONS.source}|\{[^{}]*\}|(?<=^|[\s,(])(?<![*/]\s*)(-?(?!0+(?:\.0+)?(?:[\s,)]|$))[\d.]+)(?=[\s,)]|$)(?!\s*[*/])`,
  'g',
);
const BARE_LENGTH = /(^|[\s,])-?(?!0+(\.0+)?([\s,]|$))[\d.]+(?=[\s,]|$)/;

const FORMS = { size: SIZE, duration: TIME, number: SIZE, weight: NUMBER };

const NAMES: Record<ValueForm, string> = {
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
  const faults = Object.entries(value).map(([name, part]) => {
    const fault = findValueFault(part, name);
    // Design tools write plain numbers there, which the build takes for pixels. Channels are of no use among other parts.
    return fault?.isKept ? (valueFormOf(name) === 'color' ? { reason: fault.reason } : null) : fault;
  });
  return firstFault(faults);
}

/** Whether stylesheets get the value, marked or not. */
export function isWritten(value: unknown, type: unknown): boolean {
  const fault = findValueFault(asMeant(value, type), type);
  return fault === null || fault.isKept === true;
}

/**
 * What is wrong with a value that is made here. Where no type says what it has to be, only the slips count for which there is
 * a correction, and among colors what is none.
 */
export function findFault(value: unknown, type: unknown, likely: unknown): ValueFault | null {
  if (type) return findValueFault(value, type);
  if (needsType(value, likely)) return { reason: 'Choose a type', meant: withoutType(value as string) };
  const slip = findValueFault(value, likely);
  if (slip?.meant !== undefined) return slip;
  return slip && valueFormOf(likely) === 'color' ? { ...slip, isKept: true } : findValueFault(value);
}

/**
 * Whether browsers make nothing of a value as it stands, which the build writes for them once it knows the type: sums, and
 * fonts with a number in their name.
 */
export function needsType(value: unknown, likely?: unknown): boolean {
  if (typeof value !== 'string') return false;
  if (isSum(value)) return !RATIO.test(value);
  return valueFormOf(likely) === 'family' && /(^|[\s,])\d/.test(value.replace(/(['"]).*?\1/gs, ''));
}

const withoutType = (value: string) => (isSum(value) ? `calc(${value})` : withQuotes(value));

/**
 * What a value certainly means: a colour without its "#", or with the ";" that stood behind it where it was copied, and
 * a reference with blanks inside, which no build finds.
 */
export function asMeant(value: unknown, type?: unknown): unknown {
  if (typeof value !== 'string') return value;
  const text = value.replace(/\s*;[\s;]*$/, '').replace(/\{\s*([^{}]+?)\s*\}/g, '{$1}');
  return valueFormOf(type) === 'color' && BARE_HEX.test(text) ? `#${text.trim()}` : text;
}

const firstFault = (faults: (ValueFault | null)[]) => faults.find((fault) => fault !== null) ?? null;

function faultOfText(text: string, type: unknown): ValueFault | null {
  const wrong = whatIsWrong(text, type);
  if (wrong === null) return null;
  const meant = guesses(text, valueFormOf(type)).find((guess) => guess !== text && whatIsWrong(guess, type) === null);
  return { ...wrong, ...(meant !== undefined && { meant }) };
}

function whatIsWrong(text: string, type: unknown): ValueFault | null {
  const kind = valueFormOf(type);
  // A reference becomes the other token's custom property.
  const css = withCssOpacity(text)
    .replace(/\{[^{}]+\}/g, 'var(--x)')
    .trim();
  if (css === '') return { reason: 'It has no value' };
  if (!isWholeCssValue(kind === 'family' ? withQuotes(css) : css)) {
    return { reason: `“${text}” is not one complete CSS value` };
  }
  if (ANYWHERE.test(css)) return null;
  if (kind === null) return faultOfOther(text, css, type);
  const isWrong = { reason: `“${text}” is not ${NAMES[kind]}` };
  if (kind === 'color') return isCssColor(css) ? null : (otherColorFault(text, css) ?? isWrong);
  if (kind === 'family') return areFamilies(css) ? null : isWrong;
  if (!canBeReckoned(css)) return isWrong;
  const noUnit = { reason: `“${text}” has no unit`, isKept: true as const };
  const needsUnit = kind === 'size' || kind === 'duration';
  if (isSum(css)) {
    const result = resultOf(css, FORMS[kind]);
    return result === null ? isWrong : result === 'n' && needsUnit ? noUnit : null;
  }
  if (WORDS[kind].test(css)) return null;
  const flat = css.replace(FUNCTIONS, 'var()');
  // Two radii stand on both sides of a "/".
  const parts = needsUnit ? flat.split(/\s*[\s,/]\s*/) : [flat];
  const isOfKind = (part: string) =>
    part === 'var()' || NUMBER.test(part) || WORDS[kind].test(part) || FORMS[kind].test(part);
  if (!parts.every(isOfKind) || DECIMAL_COMMA.test(css)) return isWrong;
  return needsUnit && parts.some((part) => NUMBER.test(part) && Number(part) !== 0) ? noUnit : null;
}

/** Without a type only what nothing in CSS takes is wrong for sure. */
function faultOfOther(text: string, css: string, type: unknown): ValueFault | null {
  if (!type && SLIP.test(css)) return { reason: `“${text}” is not a CSS value` };
  if (type && !tokenTypeOf(type)) return null;
  if (BARE_CURVE.test(css)) return { reason: `“${text}” is not a curve`, isKept: true };
  if (GLUED.test(text.replace(QUOTED, ''))) return { reason: `“${text}” is not a CSS value`, isKept: true };
  if (withCalc(css) !== css) return { reason: `“${text}” has a sum without its calc`, isKept: true };
  const [, families] = TEXT_STYLE.exec(css) ?? [];
  if (families && needsType(families, 'fontFamily'))
    return { reason: `“${text}” has a font without its quotes`, isKept: true };
  return BARE_LENGTH.test(css.replace(FUNCTIONS, 'var()')) && isCssShadow(css)
    ? { reason: `“${text}” has no units`, isKept: true }
    : null;
}

/** Published systems have such values under "color", and stylesheets that know what to do with them. */
function otherColorFault(text: string, css: string): ValueFault | null {
  const color = colorOfChannels(css);
  if (color) return { reason: `“${text}” holds only the channels of a color`, isKept: true };
  return isCssShadow(css) ? { reason: `“${text}” is a shadow and not a color`, isKept: true } : null;
}

/** Also false for the "-{gap}" of design tools. */
function canBeReckoned(formula: string): boolean {
  return !/[+-]var\(/.test(formula) && !NO_SUM.test(formula.replace(/var\([^()]*\)/g, '1px'));
}

/** In the order in which CSS reckons. "n" is a number, "u" one with a unit, "x" what a reference or a function may be. */
const STEPS: [RegExp, string][] = [
  [/\((\w)\)/, '$1'],
  [/n[*/]n/, 'n'],
  [/u[*/]n|n\*u/, 'u'],
  [/x[*/]\w|\w[*/]x/, 'x'],
  [/(?<![*/])(?:u[+-][ux]|x[+-]u)(?![*/])/, 'u'],
  [/(?<![*/])(?:n[+-][nx]|x[+-]n)(?![*/])/, 'n'],
  [/(?<![*/])x[+-]x(?![*/])/, 'x'],
];

/** What a sum comes to. Null for one that CSS can't reckon, such as "16px + 4". */
function resultOf(sum: string, form: RegExp): string | null {
  let rest = sum
    .replace(FUNCTIONS, 'var()')
    .replace(/var\(\)|[+-]?[\d.][\w.%]*/g, (one) =>
      one === 'var()' ? 'x' : NUMBER.test(one) ? 'n' : form.test(one) ? 'u' : '?',
    )
    .replace(/\s/g, '');
  for (let before = ''; before !== rest; ) {
    before = rest;
    const [step, result] = STEPS.find(([found]) => found.test(rest)) ?? ['', ''];
    rest = rest.replace(step, result);
  }
  return rest.length === 1 && rest !== '?' ? rest : null;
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
function guesses(text: string, kind: ValueForm | null): string[] {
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
    value.replace(GLUED_REFERENCE, (_, sign, reference, unit) => `${reference} * ${sign}1${unit}`),
    withCalc(value),
    ...(NUMBER.test(value) ? [value + (kind === 'duration' ? timeUnitOf(value) : 'px')] : []),
    value.replace(TEXT_STYLE, (all, families) => all.slice(0, -families.length) + withQuotes(families)),
    ...(BARE_CURVE.test(value) ? [`cubic-bezier(${value})`] : []),
    ...(isSum(value) || isCssShadow(value.replace(/\{[^{}]+\}/g, 'var()'))
      ? [value.replace(BARE_OPERAND, (all, number) => (number ? `${number}px` : all))]
      : []),
  ];
}
