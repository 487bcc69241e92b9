/*
 * Builds import proposals for small projects whose token files lack the `.tokens.json` ending, and
 * checks which files become layers or modes. One test goes on to write the proposed configuration
 * and read the layers through it. The last cases are JSON that has `value` keys but must give no
 * proposal.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { readTokenLayers } from '../token-documents.ts';
import { buildImportProposal } from './import-proposal.ts';
import { writeCorvalenConfig } from './write-config.ts';

const older = (value: unknown) => ({ value, comment: 'ours' });

test('a package of Style Dictionary’s usual arrangement is proposed whole, and its folder stays its own', async () => {
  const project = await freshProject({
    'package.json': { name: 'tokens', scripts: {} },
    'config.json': { source: ['tokens/**/*.json'] },
    'tokens/color/base.json': { color: { base: { red: older('#f00') } } },
    'tokens/color/font.json': { color: { font: { base: older('{color.base.red.value}') } } },
    'tokens/size/font.json': { size: { font: { medium: older('1') } } },
  });
  const { proposals, recommended } = await buildImportProposal(project.root);
  expect(recommended).toBe(true);
  // Each id keeps its folder, so the two files called `font.json` don't clash. toEqual also rules
  // out a `build`, as the package declares no scripts, and a layer for `config.json`.
  expect(proposals[0]?.config.tokens).toEqual({
    dir: 'tokens',
    brandDir: '',
    layers: [
      { id: 'color/base', file: 'color/base.json' },
      { id: 'color/font', file: 'color/font.json' },
      { id: 'size/font', file: 'size/font.json' },
    ],
  });
});

test('the sets of a design tool become layers and modes', async () => {
  // Both documents made from this have the same paths, `bg` and `fg`, which makes them
  // alternatives of each other and not two layers.
  const theme = (color: string) => ({ bg: { value: color, type: 'color' }, fg: { value: '{gray}', type: 'color' } });
  const project = await freshProject({
    'tokens/global.json': {
      gray: { value: '#888', type: 'color' },
      gap: { value: '8', type: 'spacing' },
      wide: { value: '{gap} * 2', type: 'spacing' },
    },
    'tokens/light.json': theme('#fff'),
    'tokens/dark.json': theme('#000'),
    'tokens/$themes.json': [{ name: 'Light' }],
    'tokens/$metadata.json': { tokenSetOrder: ['global', 'light', 'dark'] },
  });
  const { proposals } = await buildImportProposal(project.root);
  // toMatchObject still compares the length of arrays, so `dark`, `$themes` and `$metadata` must
  // not turn up as layers. The first context, light, is the layer itself, and `{mode}.json` leads
  // to `dark.json`.
  expect(proposals[0]?.config.tokens).toMatchObject({
    layers: [
      { id: 'global', file: 'global.json' },
      { id: 'light', file: 'light.json' },
    ],
    modes: { contexts: ['light', 'dark'], layers: ['light'], file: '{mode}.json' },
  });
  expect(proposals[0]?.dryRun.notes).toEqual([
    "tokens/global.json has sizes without a unit, such as gap = 8. Corvalen's own token build adds none.",
    "tokens/global.json has calculations, such as wide = {gap} * 2. Corvalen's own token build doesn't work them out.",
  ]);
  // The round trip shows that the written configuration is usable: `#000` arrives as the dark
  // overlay of the layer light, under `$value` although the file says `value`.
  await writeCorvalenConfig(project.root, proposals[0]?.yaml ?? '', []);
  const { overlays } = await readTokenLayers(project.root);
  expect(overlays?.dark?.light).toMatchObject({ bg: { $value: '#000' } });
});

// The first two have the shape of tokens but no value that DESIGN_VALUE matches. The third has a
// colour, but its `name` is a bare string, which holdsOnlyTokens doesn't accept.
test.each([
  ['settings', { port: { value: 8080 }, host: { value: 'localhost' } }],
  ['texts', { greeting: { value: 'Hello' } }],
  ['a manifest with colours', { name: 'site', theme: { value: '#fff' } }],
])('%s are no tokens', async (_, content) => {
  const project = await freshProject({ 'tokens.json': content });
  expect((await buildImportProposal(project.root)).proposals).toEqual([]);
});
