/*
 * Checks that values survive the way to text and back, and that typed text takes the form of the
 * value before it. No case passes a type, so the earlier value alone decides the form. Text that
 * can't take that form is expected back as it was typed.
 */
import { expect, test } from 'vitest';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { valueFromText } from './value-notation.ts';

/**
 * The components are the bytes of the hex divided by 255, to four places: 25 is 37, and 37 / 255
 * gives 0.1451.
 */
const srgb = { colorSpace: 'srgb', components: [0.1451, 0.3882, 0.9216], hex: '#2563eb' };

test.each([
  ['#2563eb', '#2563eb'],
  ['#2563eb', srgb],
  ['#2563eb80', { ...srgb, alpha: 0.502 }],
  ['oklch(0.7 0.1 250 / 0.5)', { colorSpace: 'oklch', components: [0.7, 0.1, 250], alpha: 0.5 }],
  ['color(display-p3 1 0 0)', { colorSpace: 'display-p3', components: [1, 0, 0] }],
  ['1.5rem', { value: 1.5, unit: 'rem' }],
  ['cubic-bezier(0.3, 0, 0.2, 1)', [0.3, 0, 0.2, 1]],
  ['Archivo, sans-serif', ['Archivo', 'sans-serif']],
])('%s reads back as the value that it was written from', (text, value) => {
  expect(valueText(value)).toBe(text);
  // The value itself serves as the earlier one, since the text "#2563eb" alone can't tell a string
  // from an object.
  expect(valueFromText(text, value)).toEqual(value);
});

test('a colour in short digits keeps its opacity', () => {
  // An alpha of 0.4 is 102 of 255, which is 66 in hex, and reads back as exactly 0.4.
  const shade = { colorSpace: 'srgb', components: [0, 0, 0], hex: '#000', alpha: 0.4 };
  expect(valueText(shade)).toBe('#00000066');
  expect(valueFromText('#11111166', shade)).toMatchObject({ hex: '#111111', alpha: 0.4 });
});

test.each([
  ['#FA0', srgb, { colorSpace: 'srgb', components: [1, 0.6667, 0], hex: '#ffaa00' }],
  ['rebeccapurple', srgb, 'rebeccapurple'],
  ['{color.blue.500}', srgb, '{color.blue.500}'],
  ['16', { value: 1, unit: 'px' }, { value: 16, unit: 'px' }],
  ['calc(1px + 2%)', { value: 1, unit: 'px' }, 'calc(1px + 2%)'],
  ['ease-in', [0.3, 0, 0.2, 1], 'ease-in'],
  ['16', 12, 16],
  ['0.4', 0.5, 0.4],
  ['.3', '200ms', '.3s'],
  ['0.3', { value: 200, unit: 'ms' }, { value: 0.3, unit: 's' }],
  ['300', '200ms', '300ms'],
])('%s typed over %o', (text, before, after) => expect(valueFromText(text, before)).toEqual(after));

test('a value of several parts shows in the order of a stylesheet', () => {
  const layer = { color: '#0003', offsetX: '0px', offsetY: '1px', blur: { value: 2, unit: 'px' }, spread: '0px' };
  // The colour is the first key and yet comes last in the text.
  expect(valueText([layer, { ...layer, inset: true }])).toBe('0px 1px 2px 0px #0003, inset 0px 1px 2px 0px #0003');
  expect(valueText({ fontFamily: ['Archivo', 'serif'], fontSize: '16px', fontWeight: 600, lineHeight: 1.5 })).toBe(
    '600 16px/1.5 Archivo, serif',
  );
});
