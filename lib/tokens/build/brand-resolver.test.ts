import { expect, it } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { writeBrandResolver } from './brand-resolver.ts';

it("describes a brand's documents from where they lie, but not in a host repository", async () => {
  const project = await freshProject({ 'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }' });
  await writeBrandResolver(resolveTokenLayout(project.root), 'acme');
  const document = await project.json('tokens/acme/tokens.resolver.json');
  expect(document.sets).toEqual({
    primitive: { sources: [{ $ref: '../default/primitive.tokens.json' }] },
    semantic: { sources: [{ $ref: 'semantic.tokens.json' }] },
    component: { sources: [{ $ref: 'component.tokens.json' }] },
  });
  expect(document.modifiers.mode).toEqual({
    default: 'light',
    contexts: { light: [], dark: [{ $ref: 'semantic.dark.tokens.json' }] },
  });

  await project.lay({ 'corvalen.yml': 'tokens: { dir: src, modes: { contexts: [light, dark] } }' });
  await writeBrandResolver(resolveTokenLayout(project.root), 'acme');
  expect(await project.files('src')).toEqual([]);
});
