/*
 * Pins down what the numbers of a variable are taken to measure, judged by its name alone.
 */
import { expect, test } from 'vitest';
import { numberKindOf } from './figma-numbers.ts';

// "Elevation/2/Blur" is read as "elevation blur", and the length pattern with "blur" is tried
// before the level one.
test.each([
  ['Font Weight/Bold', 'weight'],
  ['typography/heading/fontWeight', 'weight'],
  ['Border/stroke-weight', 'length'],
  ['Line Height/Size 200', 'line height'],
  ['lineHeight', 'line height'],
  ['Opacity/50', 'opacity'],
  ['zIndex/modal', 'level'],
  ['Elevation/2/Blur', 'length'],
  ['elevation-2', 'level'],
  ['Size/Space/400', 'length'],
  ['Typography/Size/Body', 'length'],
  ['corner-radius', 'length'],
  ['Typography/Scale 01', 'length'],
  ['Ratio', null],
  ['Freight', null],
])('%s measures: %s', (name, kind) => {
  expect(numberKindOf(name)).toBe(kind);
});
