import { isRecord } from '../../../common/records.ts';
import { referenceTarget } from '../../../common/token-tree.ts';
import { formatTokenValue, isScalarTokenValue, parseColorValue, tokenValueText } from '../../../common/token-values.ts';

/**
 * Values as one line of text, the way a stylesheet has them. What is typed goes back into the form that the token had:
 * a colour object stays one, as does a length with its unit apart.
 */
export function valueText(value: unknown): string {
  if (parseColorValue(value)) return colorText(value);
  if (isMeasure(value)) return `${value.value}${value.unit}`;
  if (isCurve(value)) return `cubic-bezier(${value.join(', ')})`;
  if (Array.isArray(value)) return value.map(valueText).join(', ');
  if (isRecord(value)) return compositeText(value);
  return tokenValueText(value);
}

/** A value of several parts (a shadow, a text style) or a list of such values. Each part is edited by itself. */
export function isComposite(value: unknown): value is Record<string, unknown> | Record<string, unknown>[] {
  if (Array.isArray(value)) return value.length > 0 && value.every((one) => isRecord(one) && isComposite(one));
  return isRecord(value) && !parseColorValue(value) && !isMeasure(value);
}

export function valueFromText(text: string, before: unknown): unknown {
  if (referenceTarget(text) !== null) return text;
  if (parseColorValue(before)) return colorFromText(text) ?? text;
  if (isMeasure(before)) return measureFromText(text, before.unit) ?? text;
  if (isCurve(before)) return curveFromText(text) ?? text;
  if (isTextList(before)) return text.split(',').map((name) => name.trim().replace(/^(['"])(.*)\1$/, '$2'));
  return text;
}

/** The four numbers of "cubic-bezier(0.4, 0, 0.2, 1)", or of a list of them. */
export function curveFromText(text: string): number[] | null {
  const numbers = /^(?:cubic-bezier\()?([^()]*)\)?$/.exec(text.trim())?.[1]?.split(',').map(Number) ?? [];
  return isCurve(numbers) && text.includes(',') ? numbers : null;
}

interface Measure {
  value: number | string;
  unit: string;
}

function isMeasure(value: unknown): value is Measure & Record<string, unknown> {
  return isRecord(value) && isScalarTokenValue(value.value) && typeof value.unit === 'string';
}

function isCurve(value: unknown): value is number[] {
  return Array.isArray(value) && value.length === 4 && value.every((one) => Number.isFinite(one));
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length > 0 && value.every((one) => typeof one === 'string');
}

function measureFromText(text: string, unitBefore: string): Measure | null {
  const [, number, unit] = /^([+-]?(?:\d+\.?\d*|\.\d+))\s*([a-z%]*)$/i.exec(text.trim()) ?? [];
  return number === undefined ? null : { value: Number(number), unit: unit || unitBefore };
}

function colorText(value: unknown): string {
  const { colorSpace, hex, alpha = 1 } = parseColorValue(value) ?? {};
  // The format keeps the opacity apart from the digits.
  if (colorSpace === 'srgb' && hex && /^#(?:.{3}|.{6})$/.test(hex) && alpha < 1) {
    return `#${hexDigits(hex)}${hexByte(alpha * 255)}`;
  }
  return formatTokenValue(value);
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

/** Two for each channel. */
function hexDigits(hex: string): string {
  return hex.length < 6 ? hex.slice(1).replace(/./g, '$&$&') : hex.slice(1);
}

export function hexByte(channel: number): string {
  return Math.round(channel).toString(16).padStart(2, '0');
}

/** Channels from 0 to 255. */
export function rgbToHex(channels: readonly number[]): string {
  return `#${channels.map(hexByte).join('')}`;
}

function compositeText(value: Record<string, unknown>): string {
  const part = (name: string) => valueText(value[name]);
  const joined = (parts: string[]) => parts.filter(Boolean).join(' ');
  if ('offsetX' in value) {
    const lengths = ['offsetX', 'offsetY', 'blur', 'spread'].map(part);
    return joined([value.inset === true ? 'inset' : '', ...lengths, part('color')]);
  }
  if ('fontFamily' in value) {
    const size = [part('fontSize'), part('lineHeight')].filter(Boolean).join('/');
    return joined([part('fontWeight'), size, part('fontFamily')]);
  }
  return joined(Object.values(value).map(valueText));
}
