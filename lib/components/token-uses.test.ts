/*
 * Searches a project with two brands, a dark overlay and two platforms for the users of one token
 * path. The first call checks the whole list for a layer that the brands share, the second just
 * the count for a layer that a brand has for itself.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { findTokenUses } from './token-uses.ts';

it('finds who would miss a token, in all brands, modes and libraries', async () => {
  // The longer name is a near miss: the light "text" and Card use it, and neither may turn up for
  // "color.brand".
  const color = { brand: { $value: '#00f' }, 'brand-dark': { $value: '#009' } };
  const library = 'platforms/react/ds-lib/src';
  // "own" names the path without braces, so it is no reference. The stylesheet in src/tokens
  // declares the property, which doesn't count as a use.
  const project = await freshProject({
    'corvalen.yml': 'tokens: { cssPrefix: ds, modes: { contexts: [light, dark] } }',
    'platforms/platforms.json': { active: 'vue', platforms: ['vue', 'react'] },
    'tokens/brands.json': { active: 'default', brands: ['default', 'acme'] },
    'tokens/default/primitive.tokens.json': { color },
    'tokens/default/semantic.tokens.json': { text: { $value: '{color.brand-dark}' } },
    'tokens/default/semantic.dark.tokens.json': { text: { $value: '{color.brand}' } },
    'tokens/acme/semantic.tokens.json': {
      edge: { $value: { color: '{color.brand}', width: '1px' } },
      own: color.brand,
    },
    [`${library}/components/Button/Button.css`]: 'a { color: var(--ds-color-brand) }',
    [`${library}/components/Card/Card.css`]: 'a { color: var(--ds-color-brand-dark) }',
    [`${library}/tokens/variables.css`]: ':root { --ds-color-brand: #00f }',
  });
  expect(await findTokenUses(project.root, 'primitive', 'color.brand')).toEqual([
    { layer: 'semantic', mode: 'dark', path: 'text', brand: 'default' },
    { layer: 'semantic', path: 'edge', brand: 'acme' },
    { platform: 'react', name: 'Button' },
  ]);
  // Another brand keeps its own.
  expect(await findTokenUses(project.root, 'semantic', 'color.brand')).toHaveLength(2);
});
