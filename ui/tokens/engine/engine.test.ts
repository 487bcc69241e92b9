/*
 * Tests the three judgments about a token: whether its value may stand in its layer, whether the
 * value fits its type, and what kind it is. The layers are small and built by hand, so each row
 * shows the whole case.
 */
import { expect, it } from 'vitest';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { validateLayerReference } from './layer-reference.ts';
import { checkToken } from './token-check.ts';
import { tokenKind } from './token-kind.ts';

/**
 * `both` exists in two layers on purpose for the lookup order: from `semantic`, `{both}` must be
 * refused as a sibling although `primitive` has it too. `{gone}` is in none of them.
 */
const LAYERS = tokenLayersOf({
  primitive: { blue: { $value: '#00f' }, both: { $value: '#111' } },
  semantic: { action: { $value: '{blue}' }, both: { $value: '#222' } },
  component: {},
});

// The columns are layer, value, `valid` and `warning`. A warning can come with a valid value,
// where it is mere advice.
it.each([
  ['primitive', '12px', true, undefined],
  ['primitive', '{blue}', true, 'primitive tokens should use raw values, not references'],
  ['semantic', '#f00', true, 'Consider using a primitive reference'],
  ['semantic', '{blue}', true, undefined],
  ['semantic', '{both}', false, 'Reference must not point to another semantic token: {both}'],
  ['component', '{blue}', true, undefined],
  ['component', '{gone}', false, 'Reference not found in semantic or primitive layer: {gone}'],
])('judges in the %s layer %s', (layer, value, valid, warning) => {
  expect(validateLayerReference(value, layer, LAYERS)).toEqual(warning ? { valid, warning } : { valid });
});

// The check has to look at the resolved text: `{gap} * {gap}` becomes “8px * 8px”, and a product
// of two lengths is no length.
it.each([
  ['dimension', '{gap} * {gap}', 'With its references: “8px * 8px” is not a size'],
  ['dimension', '{blue}', 'With its references: “#00f” is not a size'],
  ['color', '{blue}', undefined],
])('tells that a %s can’t be made of %s', ($type, $value, warning) => {
  const layers = tokenLayersOf({ primitive: { blue: { $value: '#00f' }, gap: { $value: '8px' } }, semantic: {} });
  expect(checkToken({ $type, $value }, 'new', 'semantic', layers).warning).toBe(warning);
});

// In CSS an unquoted family name is a row of identifiers, and “2” can't be one. “Level 2” has the
// same shape but passes, as its path does not speak of a font.
it('tells of a font that a design tool exports as any text, where browsers need its quotes', () => {
  const layers = tokenLayersOf({ primitive: {} });
  const check = (path: string, $value: string) => checkToken({ $type: 'string', $value }, path, 'primitive', layers);
  expect(check('font.family.body', 'Exo 2').warning).toBe("Choose a type. Did you mean 'Exo 2'?");
  expect([check('font.family.body', 'Inter'), check('label.level', 'Level 2')]).toEqual([
    { valid: true },
    { valid: true },
  ]);
});

// A known type outranks the path, as `fontWeight` at `width` shows. `constructor` is a name that
// every plain object inherits, so a careless lookup would find something for it; here the path
// must decide.
it.each([
  [{ $type: 'number' }, 'opacity.50', 'other'],
  [{ $type: 'fontWeight' }, 'width', 'typography'],
  [{ $type: 'constructor' }, 'brand.Foreground', 'color'],
  [{}, 'border.width.thin', 'dimension'],
  [{}, 'font.size.md', 'dimension'],
  [{}, 'font.family', 'typography'],
])('tells the kind of %j at %s', (token, path, kind) => {
  expect(tokenKind({ $value: '', ...token }, path)).toBe(kind);
});
