import { expect, test } from 'vitest';
import { summarizeSpec } from './spec-summary.ts';

test('takes what has a name, and each key in its expected shape', () => {
  const props = '[text, {type: string}, {name: size, type: [a], enum: [1, l], default: null}, {name: 7, enum: l}]';
  expect(summarizeSpec(`description: Cards\napi: { props: ${props} }`)).toEqual({
    description: 'Cards',
    props: [{ name: 'size', enum: ['1', 'l'], default: null }, { name: '7' }],
  });
});

test.for(['', 'a: [', '- a', 'text', 'description: [a]\napi: text'])('%j says nothing', (text) => {
  expect(summarizeSpec(text)).toEqual({ description: null, props: [] });
});
