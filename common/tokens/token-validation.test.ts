/*
 * Checks the validation of token layers from three sides: the rules between layers, the contract
 * that a new semantic layer has to keep, and the search for conflicting paths. The layers are
 * written as flat maps from path to value, which a helper turns into nested documents. Expected
 * results are mostly given as formatted reports, so a changed message text fails here too.
 */
import { describe, expect, it } from 'vitest';
import type { TokenLayers } from './token-layers.ts';
import { setByDotPath } from './token-tree.ts';
import { findPathConflict, formatTokenValidation, validateTokenLayers } from './token-validation.ts';

/** Tokens by path for each layer. */
function layersOf(values: Record<string, Record<string, string>>): TokenLayers {
  // The order of the keys becomes the order of the layers in the map, which decides what lies
  // below what: "palette" before "semantic" may be referred to, after it not.
  const documents = Object.entries(values).map(([id, tokens]) => {
    const document = {};
    for (const [path, $value] of Object.entries(tokens)) setByDotPath(document, path, { $value });
    return [id, document] as const;
  });
  return new Map(documents);
}

describe('a proposed set of layers', () => {
  it.each<[string, Record<string, Record<string, string>>, string]>([
    ['nothing', {}, 'valid'],
    [
      'references that lead down',
      {
        primitive: { blue: '#00f', sky: '{blue}' },
        semantic: { action: '{sky}' },
        component: { 'button.bg': '{action}', 'button.fg': '{blue}' },
      },
      'valid',
    ],
    [
      'a semantic token in the place of a primitive group',
      { primitive: { 'color.blue.500': '#00f' }, semantic: { color: '#000' } },
      '[semantic_path_conflict] Semantic token path conflicts with a primitive token path: color vs color.blue.500',
    ],
    [
      'a component token in the place of a semantic one',
      { semantic: { bg: '#000' }, component: { bg: '#111' } },
      '[component_path_conflict] Component token path conflicts with an existing token path: bg vs bg',
    ],
    [
      'a reference between semantic tokens',
      { semantic: { a: '{b}', b: '#000' } },
      '[reference_not_found] Reference must not point to another semantic token: {b} in semantic.a',
    ],
    [
      'a reference to a group',
      { primitive: { 'color.blue.500': '#00f' }, semantic: { action: '{color.blue}' } },
      '[reference_not_found] Reference not found for semantic.action: {color.blue}',
    ],
    [
      'a cycle that a semantic token leads into',
      { primitive: { a: '{b}', b: '{a}' }, semantic: { x: '{a}' } },
      '[circular_reference] Circular reference detected starting at semantic.x: primitive.a → primitive.b → primitive.a',
    ],
    ['a cycle that nothing leads into', { primitive: { a: '{b}', b: '{a}' } }, 'valid'],
    [
      'references to a lower layer of the project’s own, whose tokens have no rules',
      { palette: { blue: '{gone}' }, semantic: { action: '{blue}' }, component: { bg: '{action}', fg: '{blue}' } },
      'valid',
    ],
    [
      'a reference to a higher layer of the project’s own',
      { semantic: { action: '{blue}' }, palette: { blue: '#00f' } },
      '[reference_not_found] Reference not found for semantic.action: {blue}',
    ],
  ])('%s', (_, layers, report) => {
    const result = validateTokenLayers(layersOf(layers));
    expect(formatTokenValidation(result)).toBe(report);
    // Each faulty case is built to raise exactly one issue, so a second report of the same cycle
    // or conflict would fail here.
    expect(result).toMatchObject({ valid: report === 'valid', issues: { length: report === 'valid' ? 0 : 1 } });
  });

  it('keeps the tokens that the component layer and the stylesheets were built on', () => {
    // A map gives its values in insertion order, so the semantic document comes first and the
    // component document second.
    const [currentSemantic = {}, currentComponent = {}] = layersOf({
      semantic: { 'color.primary-hover': '#000', 'color.text': '#111' },
      component: { 'button.bg': '{color.primary-hover}' },
    }).values();
    const codesOf = (semantic: Record<string, string>, current = currentSemantic) =>
      validateTokenLayers(layersOf({ semantic }), {
        semanticContract: { currentSemantic: current, currentComponent },
      }).issues.map(({ code, path }) => `${code} ${path}`);

    // One renamed token raises four issues: the button refers to the old path, the old path is
    // gone, the new one is unknown, and no proposed path yields the old custom property.
    expect(codesOf({ 'color.text': '#222', 'color.moved': '#000' })).toEqual([
      'component_contract_missing_semantic color.primary-hover',
      'semantic_contract_missing_path color.primary-hover',
      'semantic_contract_extra_path color.moved',
      'semantic_css_var_missing --color-primary-hover',
    ]);
    // "primaryHover" and "primary-hover" give the same custom property, so stylesheets keep
    // working although the path has changed.
    expect(codesOf({ 'color.text': '#222', 'color.primaryHover': '#000' })).not.toContainEqual(
      expect.stringContaining('semantic_css_var_missing'),
    );
    // With no current semantic tokens there is nothing to keep, so any path passes.
    expect(codesOf({ anything: '#000' }, {})).toEqual([]);
  });
});

it('names the first of several conflicting paths', () => {
  const paths = ['size', 'color.blue.500', 'color.blue', 'color.bluegreen'];
  // An equal path is a conflict as well, and it stands before "color.blue" in the list.
  expect(findPathConflict('color.blue.500', paths)).toBe('color.blue.500');
  expect(findPathConflict('color.blue.500.x', paths)).toBe('color.blue.500');
  // The sibling "color.blue.500" is no conflict, but the token "color.blue" would have to be a
  // group as well.
  expect(findPathConflict('color.blue.400', paths)).toBe('color.blue');
  // Sharing the group "color" is fine as long as "color" itself is not in the list.
  expect(findPathConflict('color.green', paths)).toBeNull();
});
