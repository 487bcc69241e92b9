import { isRecord } from '../values/records.ts';
import { isScalarTokenValue, parseColorValue, tokenValueText } from './token-values.ts';

/** A token's value as one line of text, the way a stylesheet has it. */
export function valueText(value: unknown): string {
  if (isRecord(value) && parseColorValue(value)) return colorText(value);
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

export interface Measure {
  value: number | string;
  unit: string;
}

export function isMeasure(value: unknown): value is Measure & Record<string, unknown> {
  return isRecord(value) && isScalarTokenValue(value.value) && typeof value.unit === 'string';
}

export function isCurve(value: unknown): value is number[] {
  return Array.isArray(value) && value.length === 4 && value.every((one) => Number.isFinite(one));
}

/** Spaces that have a notation of their own. */
const NAMED_SPACE = /^(hsl|hwb|(ok)?(lab|lch))$/;

function colorText(value: Record<string, unknown>): string {
  const { colorSpace, hex, alpha = 1 } = parseColorValue(value) ?? {};
  if (colorSpace === 'srgb' && hex) {
    // The format keeps the opacity apart from the digits.
    return /^#(?:.{3}|.{6})$/.test(hex) && alpha < 1 ? `#${hexDigits(hex)}${hexByte(alpha * 255)}` : hex;
  }
  // A component may be "none".
  const components = value.components as unknown[];
  if (components.length === 0) return hex ?? '';
  const channels = components.join(' ') + (alpha === 1 ? '' : ` / ${alpha}`);
  return NAMED_SPACE.test(colorSpace ?? '') ? `${colorSpace}(${channels})` : `color(${colorSpace} ${channels})`;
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

/** Two for each channel. */
export function hexDigits(hex: string): string {
  return hex.length < 6 ? hex.slice(1).replace(/./g, '$&$&') : hex.slice(1);
}

export function hexByte(channel: number): string {
  return Math.round(channel).toString(16).padStart(2, '0');
}

/** Channels from 0 to 255. */
export function rgbToHex(channels: readonly number[]): string {
  return `#${channels.map(hexByte).join('')}`;
}
