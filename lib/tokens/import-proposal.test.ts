/*
 * Checks what buildImportProposal makes of a repository: which token trees it finds, how it ranks
 * them, and which configuration and dry run it gives for them. The cases lay a small repository
 * into a fresh project and compare the proposals, often just the first one. Some then write the
 * proposed YAML with writeCorvalenConfig and read it back through readTokenLayers, so that a
 * proposal must also work as a configuration.
 */
import { symlink } from 'node:fs/promises';
import { beforeEach, describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { DEFAULT_SCAN_LIMITS } from './discovery/scan-token-trees.ts';
import { buildImportProposal } from './import-proposal.ts';
import { readTokenLayers } from './token-documents.ts';
import { writeCorvalenConfig } from './write-config.ts';

let project: Project;

beforeEach(async () => {
  project = await freshProject();
});

const token = (value: unknown) => ({ $value: value });
/**
 * One token, color.red, so documents that repeat PALETTE all define the same path. The dry run
 * shows the colour by its hex.
 */
const PALETTE = { color: { red: token({ colorSpace: 'srgb', components: [1, 0, 0], hex: '#ff0000' }) } };

/**
 * light alone holds the primitive document, which makes that one shared and light its owner. The
 * prefix ds can be read off the built stylesheet, and of the two scripts build:tokens is the one
 * to propose.
 */
const BRANDED = {
  'design/light/primitive.tokens.json': PALETTE,
  'design/light/semantic.tokens.json': { color: { text: token('{color.red}'), bg: token('#fff') } },
  'design/dark/semantic.tokens.json': { color: { text: token('#fff') } },
  'design/package.json': { scripts: { 'build:tokens': 'node build.js', 'lint:tokens': 'lint .' } },
  'design/build.js': '',
  'design/css/vars.css': ':root { --ds-color-red: red; --ds-color-text: red; --ds-color-bg: #fff; }',
};

describe('a tree of brands', () => {
  it('is proposed with all that Corvalen could find out', async () => {
    await project.lay(BRANDED);
    const { proposals, recommended } = await buildImportProposal(project.root, { docsUrl: 'https://docs.test/tokens' });
    expect(recommended).toBe(true);
    // design has 3 documents, two brands and a shared owner: 30 + 25 + 10 - 1 = 64. design/light
    // gets 20 - 2 and design/dark 10 - 2, since each path segment costs one.
    expect(proposals.map(({ candidate }) => [candidate.dir, candidate.shape, candidate.score])).toEqual([
      ['design', 'brand-per-directory', 64],
      ['design/light', 'flat', 18],
      ['design/dark', 'flat', 8],
    ]);
    // dark has one document of its own and counts 2, because the shared primitive is found for it
    // as well. The 3 tokens are those of light, the default brand: red, text and bg.
    expect(proposals[0]?.dryRun).toMatchObject({
      tokensRead: 3,
      hostOwned: true,
      brandsManifestPath: '.corvalen/brands.json',
      brands: [
        { name: 'dark', documentsFound: 2, isDefault: false },
        { name: 'light', documentsFound: 2, isDefault: true },
      ],
      layers: [
        { file: 'design/light/primitive.tokens.json', sample: { path: 'color.red', value: '#ff0000' }, error: null },
        { file: 'design/light/semantic.tokens.json', tokenCount: 2 },
      ],
    });
    // The YAML's comments are part of the text that a user receives, so a change of their wording
    // has to be made here too.
    expect(proposals[0]?.yaml).toBe(`# Corvalen project configuration.
# Written by Corvalen from the token tree it found in this repo. Edit freely —
# every key is optional, and omitting one restores its default.
# Reference: https://docs.test/tokens

tokens:
  # Where the token tree lives, relative to the project root.
  dir: design

  # The brand that owns shared layers.
  defaultBrand: light

  # The layers, in cascade order. \`shared: true\` marks one document that every
  # brand reads — a palette, typically.
  layers:
    - id: primitive
      shared: true
    - id: semantic

  # The prefix your token build puts on every CSS custom property, without dashes:
  # \`ds\` yields \`--ds-color-background-brand\`.
  cssPrefix: ds

  # The stylesheets your token build emits. These are what Corvalen checks a
  # \`var(--x)\` reference against.
  builtCss:
    - design/css/vars.css

  # How this project turns its token JSON into stylesheets — a script this repo
  # already declares, not a command Corvalen invented. Without it, Corvalen would
  # run its own Style Dictionary build, which a repo owning its pipeline does not
  # have. Check it is the right one.
  build:
    command: npm
    args: [run, build:tokens]
    cwd: design
`);
  });

  it('is written once, with its brands', async () => {
    await project.lay(BRANDED);
    const { proposals } = await buildImportProposal(project.root);
    const { yaml = '', candidate } = proposals[0] ?? {};
    const written = await writeCorvalenConfig(project.root, yaml, candidate?.brands);
    expect(written).toEqual({
      configPath: project.at('corvalen.yml'),
      brandsManifestPath: project.at('.corvalen/brands.json'),
    });
    // The active brand is the defaultBrand of the YAML, not the first of the sorted list.
    expect(await project.json('.corvalen/brands.json')).toEqual({
      active: 'light',
      brands: ['dark', 'light'],
    });
    await expect(writeCorvalenConfig(project.root, 'tokens: {}')).rejects.toThrow(
      'corvalen.yml already exists in this project. Corvalen will not overwrite it.',
    );
    expect(await project.text('corvalen.yml')).toBe(yaml);
    // Once a corvalen.yml exists the tree is no longer recommended, and current tells what is read
    // through that file.
    const after = await buildImportProposal(project.root);
    expect(after).toMatchObject({ existingConfig: yaml, recommended: false, current: { tokensRead: 3 } });
  });
});

// A scalar, a list, an empty document, an unclosed list and a repeated key: none is a mapping that
// YAML can read without error.
it.each(['just text', '- a list', '', 'tokens: [', 'a: 1\na: 2'])(
  'never writes a broken corvalen.yml: %j',
  async (text) => {
    await expect(writeCorvalenConfig(project.root, text)).rejects.toThrow();
    await expect(project.text('corvalen.yml')).rejects.toThrow('ENOENT');
  },
);

describe('the walk', () => {
  it('leaves out the built-in location, dependencies, output, links and what lies too deep', async () => {
    // The names run from level0 to level10, eleven folders deep, which is more than the walk goes
    // down.
    const deep = Array.from({ length: 11 }, (_, level) => `level${level}`).join('/');
    await project.lay({
      'tokens/default/primitive.tokens.json': PALETTE,
      'ui/node_modules/kit/a.tokens.json': PALETTE,
      'ui/dist/a.tokens.json': PALETTE,
      'platforms/react/a.tokens.json': PALETTE,
      [`${deep}/a.tokens.json`]: PALETTE,
      'ui/.tokens.json': PALETTE,
    });
    // If the walk followed the link, it would find a good tree at ui/linked, outside the built-in
    // location.
    await symlink(project.at('tokens/default'), project.at('ui/linked'));
    expect(await buildImportProposal(project.root)).toMatchObject({
      proposals: [],
      truncated: true,
      recommended: false,
    });
  });

  it('stops widening at its limit and says so', async () => {
    await project.lay({ 'a/x.tokens.json': PALETTE, 'b/c/d.tokens.json': PALETTE });
    const limits = { ...DEFAULT_SCAN_LIMITS, maxEntries: 2 };
    const { proposals, truncated } = await buildImportProposal(project.root, { limits });
    expect(truncated).toBe(true);
    expect(proposals.every(({ candidate }) => !candidate.dir.startsWith('b'))).toBe(true);
  });
});

// a-small alone holds odd, main alone holds card and input, and both hold button. main wins by 2
// to 1, so odd is not among the shared files.
it('takes the brand with most documents of its own for the owner of shared layers', async () => {
  await project.lay({
    'ui/a-small/button.tokens.json': PALETTE,
    'ui/a-small/odd.tokens.json': PALETTE,
    'ui/main/button.tokens.json': PALETTE,
    'ui/main/card.tokens.json': PALETTE,
    'ui/main/input.tokens.json': PALETTE,
  });
  const { proposals } = await buildImportProposal(project.root);
  expect(proposals[0]?.candidate).toMatchObject({
    sharedOwner: 'main',
    sharedFiles: ['card.tokens.json', 'input.tokens.json'],
  });
  // Tokens are counted per document: the three of main each hold color.red, and that makes 3
  // instead of 1.
  expect(proposals[0]?.dryRun.tokensRead).toBe(3);
});

it('prefers a tree whose references lead somewhere, and counts those that do not', async () => {
  await project.lay({
    'old/a.tokens.json': { red: token('{gone}'), shade: token({ color: '{gone}', blur: '{a.b}' }) },
    'old/b.tokens.json': { blue: token('blue') },
    'new/a.tokens.json': PALETTE,
  });
  const { proposals } = await buildImportProposal(project.root);
  // By score the root would lead as a tree of two brands with 30 + 25 + 10 = 65, before old with
  // 19 and new with 9. The references without a token put new first. gone is named once although
  // two values refer to it.
  expect(proposals.map(({ candidate, dryRun }) => [candidate.dir, dryRun.danglingReferences])).toEqual([
    ['new', []],
    ['', ['gone', 'a.b']],
    ['old', ['gone', 'a.b']],
  ]);
});

it('takes folders of folders for one tree where they need each other, and no dark values for a layer', async () => {
  // dark/all sets role.page and card.bg again, which belong to two documents, so it becomes
  // neither a layer nor a mode of one layer.
  await project.lay({
    'src/component/button/button.tokens.json': { button: { bg: token('{role.action}') } },
    'src/component/card/card.tokens.json': { card: { bg: token('{role.page}') } },
    'src/theme/role.tokens.json': { role: { action: token('{color.red}'), page: token('#fff') } },
    'src/palette.tokens.json': PALETTE,
    'src/dark/all.tokens.json': { role: { page: token('#000') }, card: { bg: token('#111') } },
  });
  const { proposals } = await buildImportProposal(project.root);
  // Each layer follows what it refers to: button needs role.action, and that needs color.red, so
  // palette comes before theme/role and both before the components.
  expect(proposals[0]?.config.tokens).toEqual({
    dir: 'src',
    brandDir: '',
    layers: [{ id: 'palette' }, { id: 'theme/role' }, { id: 'component/button/button' }, { id: 'component/card/card' }],
  });
  expect(proposals[0]?.dryRun).toMatchObject({
    tokensRead: 5,
    danglingReferences: [],
    notes: ['Not read: dark/all.tokens.json. As layers they would replace tokens of several documents.'],
  });
});

it('takes a nested tree whole also where a part of it would do, and names what it leaves out', async () => {
  // The two acme documents need nothing from outside and have 4 tokens. ui/src leaves no reference
  // open either and has 6, so it wins. Going up to ui adds nothing, as examples are passed over,
  // and its package.json ends the climb before mail is reached.
  await project.lay({
    'ui/package.json': {},
    'ui/src/brand/acme/color.tokens.json': { color: { red: token('#f00'), blue: token('#00f') } },
    'ui/src/brand/acme/size.tokens.json': { size: { s: token('1px'), m: token('2px') } },
    'ui/src/community/text.tokens.json': { text: { color: token('{color.red}') } },
    'ui/src/components/card/tokens.json': { card: { gap: token('{size.s}') } },
    'ui/examples/demo.tokens.json': { demo: token('1px') },
    'mail/header.tokens.json': { header: token('1px'), footer: token('{header}') },
  });
  const { proposals } = await buildImportProposal(project.root);
  const [best] = proposals;
  // Folders that need each other are no choice by themselves.
  expect(proposals.map(({ candidate }) => candidate.dir)).not.toContain('ui/src/community');
  // For a document called just tokens.json the folder gives the id, and the file is written out
  // since it does not follow from that id.
  expect(best?.config.tokens).toEqual({
    dir: 'ui/src',
    brandDir: '',
    layers: [
      { id: 'brand/acme/color' },
      { id: 'brand/acme/size' },
      { id: 'community/text' },
      { id: 'components/card', file: 'components/card/tokens.json' },
    ],
  });
  expect(best?.dryRun).toMatchObject({
    tokensRead: 6,
    leftOut: [
      { file: 'mail/header.tokens.json', tokenCount: 2 },
      { file: 'ui/examples/demo.tokens.json', tokenCount: 1 },
    ],
  });
});

it('takes folders without a token in common for kinds of tokens, also where file names repeat', async () => {
  // font.tokens.json in both folders looks like one layer of two brands. But one folder defines
  // color paths and the other size paths, so they are parts of one tree, and all 3 tokens are
  // read.
  await project.lay({
    'src/color/font.tokens.json': { color: { font: token('#111') } },
    'src/color/page.tokens.json': { color: { page: token('#fff') } },
    'src/size/font.tokens.json': { size: { font: token('16px') } },
  });
  const [best] = (await buildImportProposal(project.root)).proposals;
  expect(best).toMatchObject({ candidate: { brands: [] }, dryRun: { tokensRead: 3 } });
});

it('makes modes of documents that give the same tokens other values, and leaves out what is of another kind', async () => {
  // The same paths with another value each time are what makes documents modes of one another.
  // print has just line in common with them and stays a layer.
  const theme = (value: string) => ({ bg: token(value), text: token(value), line: token(value) });
  const size = (value: string) => ({ gap: token(value), row: token(value) });
  await project.lay({
    'design/base.tokens.json': PALETTE,
    'design/dark.tokens.json': theme('#000'),
    'design/light.tokens.json': theme('#fff'),
    'design/light_ax.tokens.json': theme('#eee'),
    'design/print.tokens.json': { line: token('0') },
    'design/size-l.tokens.json': size('2px'),
    'design/size-m.tokens.json': size('1px'),
  });
  const { proposals } = await buildImportProposal(project.root);
  // light stands for the three as the layer, and its mode heads the list. The sizes form a second
  // such group, for which a project has no room, so size-l stays as a layer and size-m is not
  // read.
  expect(proposals[0]?.config.tokens).toMatchObject({
    layers: [{ id: 'base' }, { id: 'light' }, { id: 'print' }, { id: 'size-l' }],
    modes: { contexts: ['light', 'light_ax', 'dark'], layers: ['light'], file: '{mode}.tokens.json' },
  });
  expect(proposals[0]?.dryRun.notes).toEqual([
    'Not read: size-m.tokens.json. As layers they would replace the tokens of size-l.tokens.json, and a project has one kind of modes only, here light, light_ax, dark.',
  ]);
  await writeCorvalenConfig(project.root, proposals[0]?.yaml ?? '', proposals[0]?.candidate.brands);
  const { overlays } = await readTokenLayers(project.root);
  // light has no overlay, as its values are those of the layer itself.
  expect(overlays).toEqual({ dark: { light: theme('#000') }, light_ax: { light: theme('#eee') } });
});

it('takes no document for another mode that only repeats tokens', async () => {
  const colors = { red: token('#f00'), blue: token('#00f') };
  // colors repeats two paths of all with the same values. Modes differ in their values, so both
  // documents stay layers.
  await project.lay({
    'design/all.tokens.json': { ...colors, gap: token('1px') },
    'design/colors.tokens.json': colors,
  });
  const { proposals } = await buildImportProposal(project.root);
  expect(proposals[0]?.config.tokens).toMatchObject({ layers: [{ id: 'all' }, { id: 'colors' }] });
  expect(proposals[0]?.config.tokens.modes).toBeUndefined();
});

it('looks into the built-in location too where its own arrangement reads nothing', async () => {
  await project.lay({ 'tokens/color/base.tokens.json': PALETTE, 'tokens/size/gap.tokens.json': { gap: token('1px') } });
  const { proposals, recommended } = await buildImportProposal(project.root);
  expect(recommended).toBe(true);
  // No dir is written, since tokens is the default; brandDir is, because color and size are not
  // brands.
  expect(proposals[0]?.config).toEqual({
    tokens: { brandDir: '', layers: [{ id: 'color/base' }, { id: 'size/gap' }] },
  });
});

it('takes any JSON document in a folder for tokens as design tools write it there, in either form', async () => {
  const older = (value: string) => ({ bg: { value, type: 'color' }, text: { value: '{red}', type: 'color' } });
  // Names without .tokens count in a folder called tokens, but not in data. The files with a $
  // describe the sets and give no layers, and the test folder does not belong to the tree.
  await project.lay({
    'tokens/core.json': { red: { value: '#f00', type: 'color' }, blue: { value: '#00f', type: 'color' } },
    'tokens/light.json': older('#fff'),
    'tokens/dark.json': older('#000'),
    'tokens/$metadata.json': { tokenSetOrder: ['core', 'light', 'dark'] },
    'tokens/$themes.json': [{ id: 'light', selectedTokenSets: { light: 'enabled' } }],
    'tokens/test/broken.json': { red: token('#f00') },
    'data/colors.json': { red: token('#f00') },
  });
  const { proposals, recommended } = await buildImportProposal(project.root);
  expect(recommended).toBe(true);
  // The file names are written out because they lack the usual .tokens part. light and dark give
  // bg different values, so they become modes, and core comes first because both refer to its red.
  expect(proposals[0]?.config.tokens).toEqual({
    brandDir: '',
    layers: [
      { id: 'core', file: 'core.json' },
      { id: 'light', file: 'light.json' },
    ],
    modes: { contexts: ['light', 'dark'], layers: ['light'], file: '{mode}.json' },
  });
  await writeCorvalenConfig(project.root, proposals[0]?.yaml ?? '', []);
  const { layers, overlays } = await readTokenLayers(project.root);
  expect(Object.keys(layers)).toEqual(['core', 'light']);
  // The document says value and the reader hands it on as $value, so that its callers meet the
  // newer form.
  expect(overlays?.dark?.light).toMatchObject({ bg: { $value: '#000' } });
});

it("leaves folders of brands in the built-in location the host repository's", async () => {
  await project.lay({ 'tokens/a/color.tokens.json': PALETTE, 'tokens/b/color.tokens.json': PALETTE });
  const { proposals } = await buildImportProposal(project.root);
  // hostOwned is true although the folder has the built-in name. It has consequences elsewhere:
  // ensureBrandFontConfig creates no fonts.json in a layout that is hostOwned.
  expect(proposals[0]).toMatchObject({ candidate: { brands: ['a', 'b'] }, dryRun: { hostOwned: true } });
});

it('recommends a tree of the older form, but none that would open empty', async () => {
  // red is a group without a value, so the document has no tokens to open. The second lay replaces
  // the same file with a token of the older form.
  await project.lay({ 'old/a.tokens.json': { red: {} } });
  expect((await buildImportProposal(project.root)).recommended).toBe(false);
  await project.lay({ 'old/a.tokens.json': { red: { value: 'red' } } });
  const { proposals, recommended } = await buildImportProposal(project.root);
  expect(recommended).toBe(true);
  expect(proposals[0]?.dryRun.layers).toMatchObject([{ tokenCount: 1, sample: { path: 'red', value: 'red' } }]);
});

it('proposes a tree although its resolver names a mode outside the project, and says so', async () => {
  // Seen from design, the dark path climbs two folders and so leaves the project root. That costs
  // a note, not the proposal.
  const modes = { light: ['light.tokens.json'], dark: ['../../dark.tokens.json'] };
  await project.lay({
    'design/light.tokens.json': PALETTE,
    'design/resolver.json': {
      modifiers: [
        { name: 'brand', contexts: { a: ['light.tokens.json'] } },
        { name: 'mode', contexts: modes },
      ],
    },
  });
  const { proposals } = await buildImportProposal(project.root);
  expect(proposals[0]?.dryRun.notes).toEqual([expect.stringContaining('"../../dark.tokens.json" lies outside')]);
});

it('tells per layer why it cannot be used', async () => {
  await project.lay({
    'design/a.tokens.json': '{',
    'design/b.tokens.json': [PALETTE],
    'design/c.tokens.json': { color: {} },
    'design/resolver.json': {
      sets: ['a.tokens.json', 'b.tokens.json', 'c.tokens.json', 'd.tokens.json', '../../outside.json'].map((file) => ({
        name: file.slice(0, 1),
        sources: [file],
      })),
    },
  });
  const { proposals } = await buildImportProposal(project.root);
  // The resolver names the layers, so the configuration needs the folder alone.
  expect(proposals[0]?.config).toEqual({ tokens: { dir: 'design' } });
  expect(proposals[0]?.dryRun.layers.map((layer) => [layer.tokenCount, layer.error])).toEqual([
    [0, expect.stringMatching(/^Not valid JSON: ./)],
    [0, 'Read, but it contains no tokens.'],
    [0, 'Read, but it contains no tokens.'],
    [0, 'Not found.'],
    [0, expect.stringContaining('lies outside this project')],
  ]);
});
