/*
 * Turns token values into text, once for stylesheets and once for people. Both ways try to read
 * the value as a colour first, and they hand over to each other: what is no colour goes to the
 * plain text, and a colour without a hex goes to the CSS notation. This can't run in circles,
 * since the two cases exclude each other.
 */
import { isRecord } from '../values/records.ts';

/** A colour in the DTCG format's own notation. */
export interface ColorValue {
  colorSpace: string;
  components: number[];
  alpha?: number;
  hex?: string;
}

export function isScalarTokenValue(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

export function parseColorValue(value: unknown): ColorValue | null {
  if (!isRecord(value) || typeof value.colorSpace !== 'string' || !Array.isArray(value.components)) return null;
  const { colorSpace, components, alpha, hex } = value;
  // Components that are no numbers are dropped, which may leave an empty list.
  return {
    colorSpace,
    components: components.filter((component) => typeof component === 'number'),
    ...(typeof alpha === 'number' && { alpha }),
    ...(typeof hex === 'string' && { hex }),
  };
}

/** The value as a stylesheet takes it. */
export function formatTokenValue(value: unknown): string {
  const color = parseColorValue(value);
  if (!color) return tokenValueText(value);
  const { colorSpace, components, alpha = 1, hex } = color;
  // Full opacity goes unwritten: 0.5 adds " / 0.5", 1 adds nothing.
  const channels = components.join(' ') + (alpha === 1 ? '' : ` / ${alpha}`);
  if (colorSpace === 'srgb' && hex) return hex;
  if (['hsl', 'oklch', 'lch', 'lab', 'oklab'].includes(colorSpace)) return `${colorSpace}(${channels})`;
  if (components.length > 0) return `color(${colorSpace} ${channels})`;
  return hex ?? '';
}

/** The value as people read and search it. */
export function tokenValueText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === undefined || value === null) return '';
  const color = parseColorValue(value);
  if (color) return color.hex || formatTokenValue(value);
  // Numbers end here too: 0.5 becomes "0.5".
  return JSON.stringify(value);
}
