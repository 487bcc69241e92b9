/*
 * Has writeBrandResolver write into a throwaway project and checks the resulting document, first
 * by parsing it with normalizeResolver and then against literal references. The layout is resolved
 * after the configuration is laid, since it depends on that.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { normalizeResolver } from '../../layout/resolver-document.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { writeBrandResolver } from './brand-resolver.ts';

it('points at its own sets, whatever they are called', async () => {
  // The slash, tilde and space each need escaping in a reference: "core/base" becomes "core~1base"
  // and "a~b c" becomes "a~0b%20c".
  const ids = ['core/base', 'a~b c', 'semantic'];
  const tokens = { layers: ids.map((id) => ({ id })), modes: { contexts: ['light', 'dark'] } };
  const project = await freshProject({ 'corvalen.yml': JSON.stringify({ tokens }) });
  await writeBrandResolver(resolveTokenLayout(project.root), 'acme');
  const { entries, notes } = normalizeResolver(await project.json('tokens/acme/tokens.resolver.json'));
  expect(entries.map(({ name }) => name)).toEqual([...ids, 'mode']);
  expect(notes).toEqual([]);
});

it("describes a brand's documents from where they lie, but not in a host repository", async () => {
  const project = await freshProject({ 'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }' });
  await writeBrandResolver(resolveTokenLayout(project.root), 'acme');
  const document = await project.json('tokens/acme/tokens.resolver.json');
  expect(document.sets).toEqual({
    primitive: { sources: [{ $ref: '../default/primitive.tokens.json' }] },
    semantic: { sources: [{ $ref: 'semantic.tokens.json' }] },
    component: { sources: [{ $ref: 'component.tokens.json' }] },
  });
  // The default mode lists nothing because the sets already hold its values. Only the semantic
  // layer has a file for dark here.
  expect(document.modifiers.mode).toEqual({
    default: 'light',
    contexts: { light: [], dark: [{ $ref: 'semantic.dark.tokens.json' }] },
  });

  // Modes stay configured, so their absence can't be what keeps the folder empty.
  await project.lay({ 'corvalen.yml': 'tokens: { dir: src, modes: { contexts: [light, dark] } }' });
  await writeBrandResolver(resolveTokenLayout(project.root), 'acme');
  expect(await project.files('src')).toEqual([]);
});
