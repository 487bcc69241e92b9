import { hexDigits, isCurve, isMeasure, type Measure } from '../../../common/tokens/token-notation.ts';
import { referenceTarget } from '../../../common/tokens/token-tree.ts';
import { type TokenType, tokenTypeOf } from '../../../common/tokens/token-types.ts';
import { parseColorValue } from '../../../common/tokens/token-values.ts';
import { asMeant, findValueFault, timeUnitOf } from '../../../common/tokens/value-faults.ts';

/**
 * What is typed goes back into the form that the token had: a colour object stays one, as does a length with its unit apart.
 * A bare number keeps the unit that stood there, and gets the usual one where nothing did. `likely` is what the value seems to
 * be where no type says it.
 */
export function valueFromText(typed: string, before: unknown, declared?: unknown, likely?: unknown): unknown {
  const type = declared || likely;
  const text = asMeant(declared ? typed : inNumbers(typed, likely), type) as string;
  if (referenceTarget(text) !== null) return text;
  if (parseColorValue(before)) return colorFromText(text) ?? text;
  if (isMeasure(before)) return measureFromText(text, before.unit) ?? text;
  if (isCurve(before)) return curveFromText(text) ?? text;
  if (isTextList(before)) return text.split(',').map((name) => name.trim().replace(/^(['"])(.*)\1$/, '$2'));
  const next = withUnitOf(before, text, type);
  // Builds take a number in quotes for text, and would lose a gradient by it.
  return typeof before === 'number' && /^[+-]?\d*\.?\d+$/.test(next) ? Number(next) : next;
}

/** By hundreds. */
const WEIGHTS = [
  ...[/^(thin|hairline)$/, /^(extra|ultra)light$/, /^light$/, /^(regular|book|roman)$/, /^medium$/],
  ...[/^(semi|demi)bold$/, /^bold$/, /^(extra|ultra)bold$/, /^(black|heavy)$/],
];

/** "Semi Bold" is 600, and "0,5" is 0.5. Without a type, builds would write them as they are. */
function inNumbers(text: string, likely: unknown): string {
  if (/^[+-]?\d*,\d+$/.test(text)) return text.replace(',', '.');
  const name = text.toLowerCase().replace(/[\s-]/g, '');
  const isWeight = likely === 'fontWeight' || /^(extra|ultra|semi|demi)/.test(name);
  const index = isWeight ? WEIGHTS.findIndex((names) => names.test(name)) : -1;
  return index === -1 ? text : String((index + 1) * 100);
}

/** They know numbers without a unit, which are small. */
const RATIOS: unknown[] = ['number', 'opacity', 'lineHeight'] satisfies TokenType[];
const LARGEST_RATIO = 4;

function withUnitOf(before: unknown, text: string, type: unknown): string {
  if (before === undefined) {
    const { isKept, meant } = findValueFault(text, type) ?? {};
    // A small fraction may be a ratio among lengths. There is none among times.
    const isCertain = tokenTypeOf(type) === 'duration' || Number(text) > LARGEST_RATIO || /^\d+$/.test(text);
    return isKept && meant && isCertain ? meant : text;
  }
  const [, unit] = /^[+-]?[\d.]+([a-z]+|%)$/i.exec(String(before)) ?? [];
  if (unit === undefined || !/^[+-]?\d*\.?\d+$/.test(text)) return text;
  const isRatio = RATIOS.includes(tokenTypeOf(type)) && Number(text) <= LARGEST_RATIO;
  return isRatio ? text : text + unitFor(text, unit);
}

const unitFor = (number: string, unitBefore: string) => (unitBefore === 'ms' ? timeUnitOf(number) : unitBefore);

/** The four numbers of "cubic-bezier(0.4, 0, 0.2, 1)", or of a list of them. */
export function curveFromText(text: string): number[] | null {
  const numbers = /^(?:cubic-bezier\()?([^()]*)\)?$/.exec(text.trim())?.[1]?.split(',').map(Number) ?? [];
  return isCurve(numbers) && text.includes(',') ? numbers : null;
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length > 0 && value.every((one) => typeof one === 'string');
}

function measureFromText(text: string, unitBefore: string): Measure | null {
  const [, number, unit] = /^([+-]?(?:\d+\.?\d*|\.\d+))\s*([a-z%]*)$/i.exec(text.trim()) ?? [];
  return number === undefined ? null : { value: Number(number), unit: unit || unitFor(number, unitBefore) };
}

const HEX_COLOR = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;
const COLOR_FUNCTION = /^(?:color\(([\w-]+)|(hsl|oklch|lch|lab|oklab)\()\s*([-\d.\s]+?)(?:\/\s*([\d.]+)\s*)?\)$/i;

function colorFromText(text: string) {
  if (HEX_COLOR.test(text)) {
    const digits = hexDigits(text);
    const [red = 0, green = 0, blue = 0, alpha = 1] = (digits.match(/../g) ?? []).map(
      (byte) => Math.round((Number.parseInt(byte, 16) / 255) * 10_000) / 10_000,
    );
    const hex = `#${digits.slice(0, 6).toLowerCase()}`;
    return { colorSpace: 'srgb', components: [red, green, blue], ...(alpha < 1 && { alpha }), hex };
  }
  const [, space, name, channels = '', alpha] = COLOR_FUNCTION.exec(text) ?? [];
  const components = channels.trim().split(/\s+/).map(Number);
  if (components.length !== 3 || components.some(Number.isNaN)) return null;
  return { colorSpace: space ?? name, components, ...(alpha && { alpha: Number(alpha) }) };
}
