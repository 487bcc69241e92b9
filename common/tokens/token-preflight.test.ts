import { expect, it } from 'vitest';
import { tokenLayersOf } from './token-layers.ts';
import { componentLayerGuard, preflightTokenLayers, type TokenMode } from './token-preflight.ts';

it.each<[TokenMode, boolean]>([
  ['manual', true],
  ['refine', true],
  ['repair', true],
  ['generate', false],
  ['import', false],
])('in the mode %s, semantic tokens may be renamed: %s', (mode, isFree) => {
  const current = tokenLayersOf({ semantic: { a: { $value: '1' } } });
  const report = preflightTokenLayers(tokenLayersOf({ semantic: { b: { $value: '1' } } }), mode, current);
  expect(report === null).toBe(isFree);
  expect(componentLayerGuard('component', mode) === null).toBe(isFree);
  expect(componentLayerGuard('semantic', mode)).toBeNull();
});
