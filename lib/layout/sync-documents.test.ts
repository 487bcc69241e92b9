/*
 * Checks which token documents a sync covers for two brands, and where each one lies. The scopes
 * come from syncableScopes, and syncDocumentPath turns each into a path.
 */
import { expect, it } from 'vitest';
import { syncableScopes, syncDocumentPath } from './sync-documents.ts';
import { resolveTokenLayout } from './token-layout.ts';

it('names each token document once', () => {
  const layout = resolveTokenLayout('/project', {
    tokens: {
      layers: [{ id: 'palette', shared: true }, { id: 'semantic' }],
      modes: { contexts: ['light', 'dark', 'dim'] },
    },
  });
  const paths = syncableScopes(layout, ['default', 'acme']).map(({ brand, layer }) => [
    layer,
    syncDocumentPath(layout, brand, layer)?.split('tokens/')[1],
  ]);
  // "light" comes first, so it is the default mode and has no overlay. The shared palette appears
  // under "default" and not again under "acme".
  expect(paths).toEqual([
    ['palette', 'default/palette.tokens.json'],
    ['semantic', 'default/semantic.tokens.json'],
    ['semantic@dark', 'default/semantic.dark.tokens.json'],
    ['semantic@dim', 'default/semantic.dim.tokens.json'],
    ['semantic', 'acme/semantic.tokens.json'],
    ['semantic@dark', 'acme/semantic.dark.tokens.json'],
    ['semantic@dim', 'acme/semantic.dim.tokens.json'],
  ]);
});
