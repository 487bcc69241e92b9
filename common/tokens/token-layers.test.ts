/*
 * Checks how references are followed through layers, which layers lie below another, and how an
 * overlay changes a base tree.
 */
import { expect, it } from 'vitest';
import { layersBelow, overlayTokenTree, resolveReferenceChain, tokenLayersOf } from './token-layers.ts';

const SHADOW = { blur: 4 };
const LAYERS = tokenLayersOf({
  primitive: {
    blue: { 500: { $value: '#2563eb' } },
    four: { $value: 4 },
    shadow: { $value: SHADOW },
    a: { $value: '{b}' },
    b: { $value: '{a}' },
  },
  semantic: { color: { action: { $value: '{blue.500}' } } },
  component: {},
});

// Scalars become text while a chain is followed, hence '4' for the number 4. From `a` the chain
// reaches `b`, whose '{a}' is already in it, so it stops there. A group or a missing path is
// listed in the chain, but the reference stays.
it.each([
  ['{color.action}', ['color.action', 'blue.500'], '#2563eb'],
  ['{four}', ['four'], '4'],
  ['{shadow}', ['shadow'], SHADOW],
  ['{a}', ['a', 'b'], '{a}'],
  ['{blue}', ['blue'], '{blue}'],
  ['{gone}', ['gone'], '{gone}'],
  ['calc({four} * 2)', [], 'calc({four} * 2)'],
  [SHADOW, [], SHADOW],
])('follows %j', (value, chain, resolved) => {
  expect(resolveReferenceChain(value, LAYERS)).toEqual({ chain, resolved });
});

it('lists lower layers from the nearest on', () => {
  expect(layersBelow(LAYERS, 'component')).toEqual(['semantic', 'primitive']);
  expect(layersBelow(LAYERS, 'gone')).toEqual([]);
});

// Overrides match by full path: the overlay's token `text` doesn't touch `text.muted`. A matching
// one replaces the whole token, so `bg` loses its description.
it('overlays only tokens that the base has, and leaves the base as it is', () => {
  const base = { $type: 'color', bg: { $value: '#fff', $description: 'Page' }, text: { muted: { $value: '#888' } } };
  const before = structuredClone(base);
  const overlay = { bg: { $value: '#000' }, text: { $value: '#eee' }, orphan: { $value: '#123' } };
  expect(overlayTokenTree(base, overlay)).toEqual({
    tree: { ...base, bg: { $value: '#000' } },
    overridden: new Set(['bg']),
  });
  expect(base).toEqual(before);
});
