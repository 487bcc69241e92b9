/*
 * Checks the proposed configuration as an object and as YAML text. Rendered text is parsed again,
 * because it has to survive both odd characters and a user who uncomments the build.
 */
import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { parse } from 'yaml';
import type { TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { pickDefaultBrand, proposeConfigForCandidate, renderCorvalenYaml } from './proposed-config.ts';

it('leaves an unknown build for the user to fill in', () => {
  // `hasResolver` is absent and so counts as false, which is why the layers are listed and
  // `brandDir` is set.
  const flat = { dir: '', shape: 'flat', brands: [], layerFiles: ['Semantic.tokens.json'], sharedFiles: [] };
  const config = proposeConfigForCandidate({ ...flat, sharedOwner: null } as unknown as TokenTreeCandidate);
  // The empty `dir` becomes ".", and the layer needs no `file` because its id plus `.tokens.json`
  // is the file's name.
  expect(config).toEqual({ tokens: { dir: '.', brandDir: '', layers: [{ id: 'Semantic' }] } });
  const yaml = renderCorvalenYaml(config);
  expect(yaml).toContain('\n  brandDir: ""\n');
  expect(yaml).not.toContain('\n\n\n');
  expect(
    yaml.endsWith('  # build:\n  #   command: npm\n  #   args: ["run", "build:tokens"]\n  #   cwd: packages/ui\n'),
  ).toBe(true);
});

it.each([{}, { dir: 'design' }])('takes the build that somebody fills in beside %j', (tokens) => {
  // This uncomments as a user would: only lines where `build:` or a deeper indentation follows the
  // `# ` lose it, and the prose above stays a comment. With no other key, `build` must become the
  // only entry under `tokens`.
  const filled = renderCorvalenYaml({ tokens }).replace(/^ {2}# (?=build:| {2})/gm, '  ');
  const build = { command: 'npm', args: ['run', 'build:tokens'], cwd: 'packages/ui' };
  expect(parse(filled)).toEqual({ tokens: { ...tokens, build } });
});

it('writes every text so that it reads back the same', async () => {
  // The letters are mostly characters that mean something in YAML, along with line breaks and
  // spaces, so that wrong quoting shows up as a changed value.
  const text = fc.string({ minLength: 1, unit: fc.constantFrom(...'ab \n\t\r:#-[]{},"\'&*!|>%@`?0.~\\$é') });
  const config = fc.record({
    dir: text,
    layers: fc.array(fc.record({ id: text }), { minLength: 1 }),
    builtCss: fc.array(text, { minLength: 1 }),
    build: fc.record({ command: text, args: fc.array(text, { minLength: 1 }), cwd: text }),
  });
  await fc.assert(
    fc.property(config, (tokens) => {
      expect(parse(renderCorvalenYaml({ tokens }))).toEqual({ tokens });
    }),
    { seed: 1 },
  );
});

// Case doesn't matter, but the brand comes back as it was spelled. Among several hints the order
// of the hints decides, so `core` beats `light` although it stands second here.
it.each([
  [['Dark', 'Light'], 'Light'],
  [['a', 'b'], 'a'],
  [['light', 'core'], 'core'],
])('picks the default brand of %j', (brands, picked) => expect(pickDefaultBrand(brands)).toBe(picked));
