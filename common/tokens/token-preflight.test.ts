import { expect, it } from 'vitest';
import { componentLayerGuard, preflightTokenLayers, type TokenMode } from './token-preflight.ts';

it.each<[TokenMode, boolean]>([
  ['manual', true],
  ['refine', true],
  ['repair', true],
  ['generate', false],
  ['import', false],
])('in the mode %s, semantic tokens may be renamed: %s', (mode, isFree) => {
  const current = { semantic: { a: { $value: '1' } }, component: {} };
  const report = preflightTokenLayers({ semantic: { b: { $value: '1' } } }, mode, current);
  expect(report === null).toBe(isFree);
  expect(componentLayerGuard('component', mode) === null).toBe(isFree);
  expect(componentLayerGuard('semantic', mode)).toBeNull();
});
