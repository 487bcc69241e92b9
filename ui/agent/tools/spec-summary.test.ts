/*
 * Checks that summarizeSpec keeps just the well-formed parts of a spec, for props written as a
 * list or as a mapping, and yields an empty summary for other text.
 */
import { expect, test } from 'vitest';
import { summarizeSpec } from './spec-summary.ts';

test('takes what has a name, and each key in its expected shape', () => {
  // Nameless entries go, a list as type is dropped, enum entries become strings, and a null
  // default survives.
  const props = '[text, {type: string}, {name: size, type: [a], enum: [1, l], default: null}, {name: 7, enum: l}]';
  expect(summarizeSpec(`description: Cards\napi: { props: ${props} }`)).toEqual({
    description: 'Cards',
    props: [{ name: 'size', enum: ['1', 'l'], default: null }, { name: '7' }],
  });
});

test('takes properties that are written as a mapping of their names', () => {
  const props = '{ variant: { type: string, default: a }, size: [s, m], open: boolean, label: What it says, icon: }';
  expect(summarizeSpec(`api: { props: ${props} }`).props).toEqual([
    { name: 'variant', type: 'string', default: 'a' },
    { name: 'size', enum: ['s', 'm'] },
    { name: 'open', type: 'boolean' },
    { name: 'label' },
    { name: 'icon' },
  ]);
});

// Covers empty, broken, non-mapping and wrongly typed input; none may throw.
test.for(['', 'a: [', '- a', 'text', 'description: [a]\napi: text'])('%j says nothing', (text) => {
  expect(summarizeSpec(text)).toEqual({ description: null, props: [] });
});
