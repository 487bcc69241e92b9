/*
 * Runs the token preflight and the component layer guard on tiny layers, to pin down which faults
 * count as new and which modes hold on to the semantic tokens.
 */
import { expect, it } from 'vitest';
import { tokenLayersOf } from './token-layers.ts';
import { componentLayerGuard, preflightTokenLayers, type TokenMode } from './token-preflight.ts';

it('refuses values that no stylesheet would get, but none that are there already', () => {
  const gap = (sm: string, md: string) =>
    tokenLayersOf({ primitive: { gap: { $type: 'dimension', sm: { $value: sm }, md: { $value: md } } } });
  // "12 px" yields the same message for both sets of layers, so it is filtered out and gap.md
  // alone remains.
  expect(preflightTokenLayers(gap('12 px', 'calc(1px'), 'manual', gap('12 px', '8px'))).toBe(
    '[invalid_value] gap.md: “calc(1px” is not one complete CSS value. Did you mean calc(1px)?',
  );
});

it.each<[TokenMode, boolean]>([
  ['manual', true],
  ['refine', true],
  ['repair', true],
  ['generate', false],
  ['import', false],
])('in the mode %s, semantic tokens may be renamed: %s', (mode, isFree) => {
  const current = tokenLayersOf({ semantic: { a: { $value: '1' } } });
  // Swapping "a" for "b" breaks the semantic contract, which is passed on in generate and import
  // alone.
  const report = preflightTokenLayers(tokenLayersOf({ semantic: { b: { $value: '1' } } }), mode, current);
  expect(report === null).toBe(isFree);
  expect(componentLayerGuard('component', mode) === null).toBe(isFree);
  expect(componentLayerGuard('semantic', mode)).toBeNull();
});
