/*
 * Compares the two ways of writing a token value, for stylesheets and for people, over colours,
 * plain values and objects.
 */
import { expect, it } from 'vitest';
import { formatTokenValue, tokenValueText } from './token-values.ts';

const color = (colorSpace: string, components: unknown[], more = {}) => ({ colorSpace, components, ...more });

it.each<[unknown, string, string?]>([
  [color('oklch', [0.7, 0.1, 250], { alpha: 0.5 }), 'oklch(0.7 0.1 250 / 0.5)'],
  [color('hsl', [210, 50, 40], { alpha: 1 }), 'hsl(210 50 40)'],
  [color('display-p3', [1, 0, 0]), 'color(display-p3 1 0 0)'],
  [color('display-p3', [1, 0, 0], { hex: '#ff0000' }), 'color(display-p3 1 0 0)', '#ff0000'],
  [color('srgb', [1, 1, 1], { hex: '#ffffff', alpha: 0.5 }), '#ffffff'],
  [color('srgb', [1, 1, 1]), 'color(srgb 1 1 1)'],
  [color('srgb', []), ''],
  [0.5, '0.5'],
  [null, ''],
  [{ value: 4, unit: 'px' }, '{"value":4,"unit":"px"}'],
])('writes %j as %s', (value, css, text = css) => {
  // The third column is needed just where the texts differ: a display-p3 colour with a hex is
  // shown to people as that hex.
  expect(formatTokenValue(value)).toBe(css);
  expect(tokenValueText(value)).toBe(text);
});
