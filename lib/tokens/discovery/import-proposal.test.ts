/*
 * Runs the import from end to end on small projects laid out on disk: token trees are scanned,
 * ranked and tried, and the resulting config is written. The tests share one project variable that
 * is replaced before each of them, so no files carry over. Most assert on the first proposal,
 * which makes the ranking part of what they check.
 */
import { symlink } from 'node:fs/promises';
import { beforeEach, describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../../e2e/harness/project.ts';
import { buildImportProposal } from './import-proposal.ts';
import { DEFAULT_SCAN_LIMITS } from './scan-token-trees.ts';
import { writeCorvalenConfig } from './write-config.ts';

let project: Project;

beforeEach(async () => {
  project = await freshProject();
});

const token = (value: unknown) => ({ $value: value });
/**
 * One token, color.red, so a count of tokens read tells how many copies of this document were
 * read. The hex is what a sample displays.
 */
const PALETTE = { color: { red: token({ colorSpace: 'srgb', components: [1, 0, 0], hex: '#ff0000' }) } };

/**
 * Only light has a primitive document, which makes it the shared one and light its owner. The
 * stylesheet defines three matching properties, the fewest from which a prefix is inferred. Of the
 * two scripts, only build:tokens should end up as the build command.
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
    // The brands' own directories are proposed as flat trees too, and have to rank below the tree
    // that holds both. The scores are exact, so a change to the scoring shows up here.
    expect(proposals.map(({ candidate }) => [candidate.dir, candidate.shape, candidate.score])).toEqual([
      ['design', 'brand-per-directory', 64],
      ['design/light', 'flat', 18],
      ['design/dark', 'flat', 8],
    ]);
    // Three tokens are light's palette and its two semantic ones; dark's document isn't read. Dark
    // still has two documents found, since the shared palette counts for it as well.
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
    // The whole text is compared, comments and blank lines included, so a change of wording in the
    // generated file has to be made here too.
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
    // The defaults are for the type checker, as proposals[0] may be undefined.
    const { yaml = '', candidate } = proposals[0] ?? {};
    const written = await writeCorvalenConfig(project.root, yaml, candidate?.brands);
    expect(written).toEqual({
      configPath: project.at('corvalen.yml'),
      brandsManifestPath: project.at('.corvalen/brands.json'),
    });
    // The active brand is the default one, light, not the first of the list.
    expect(await project.json('.corvalen/brands.json')).toEqual({
      active: 'light',
      brands: ['dark', 'light'],
    });
    // The second write has to reject and leave the first text as it was, which the next
    // expectation reads back.
    await expect(writeCorvalenConfig(project.root, 'tokens: {}')).rejects.toThrow(
      'corvalen.yml already exists in this project. Corvalen will not overwrite it.',
    );
    expect(await project.text('corvalen.yml')).toBe(yaml);
    const after = await buildImportProposal(project.root);
    // With a config in place, its text is returned and its own dry run appears as current, but
    // nothing is recommended any more.
    expect(after).toMatchObject({ existingConfig: yaml, recommended: false, current: { tokensRead: 3 } });
  });
});

// The texts are a scalar, a list, an empty document, an unclosed bracket and a key given twice:
// YAML that isn't a mapping, or isn't valid.
it.each(['just text', '- a list', '', 'tokens: [', 'a: 1\na: 2'])(
  'never writes a broken corvalen.yml: %j',
  async (text) => {
    await expect(writeCorvalenConfig(project.root, text)).rejects.toThrow();
    // ENOENT shows that the text is refused before a file is created.
    await expect(project.text('corvalen.yml')).rejects.toThrow('ENOENT');
  },
);

describe('the walk', () => {
  it('leaves out the built-in location, dependencies, output, links and what lies too deep', async () => {
    // Eleven nested directories, level0 to level10, which is more than the walk goes down.
    const deep = Array.from({ length: 11 }, (_, level) => `level${level}`).join('/');
    await project.lay({
      'tokens/default/primitive.tokens.json': PALETTE,
      'ui/node_modules/kit/a.tokens.json': PALETTE,
      'ui/dist/a.tokens.json': PALETTE,
      'platforms/react/a.tokens.json': PALETTE,
      [`${deep}/a.tokens.json`]: PALETTE,
      'ui/.tokens.json': PALETTE,
    });
    // Following this link would find the built-in tree again under a path that isn't the built-in
    // one.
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
    // This would hold for an empty list too: what matters is that nothing under b is proposed.
    expect(proposals.every(({ candidate }) => !candidate.dir.startsWith('b'))).toBe(true);
  });
});

// Both brands have a button document. Beyond it, main has two that a-small lacks and a-small has
// one, so main becomes the owner although a-small sorts first.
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
  // These are main's three documents with one token each.
  expect(proposals[0]?.dryRun.tokensRead).toBe(3);
});

it('prefers a tree that the editor can show', async () => {
  await project.lay({
    'old/a.tokens.json': { red: { value: 'red' } },
    'old/b.tokens.json': { blue: { value: 'blue' } },
    'new/a.tokens.json': PALETTE,
  });
  const { proposals } = await buildImportProposal(project.root);
  // The empty dir is the project root, which is a candidate because it contains both trees. The
  // old tree has more documents than the new one, yet comes last.
  expect(proposals.map(({ candidate }) => candidate.dir)).toEqual(['new', '', 'old']);
});

// The three themes set the same three paths to different values, so as layers the last would hide
// the others. The print document shares only gap with the three tokens of base, too few to make it
// an alternative, and stays a layer.
it('keeps one of several themes, and layers that override a little', async () => {
  const theme = (value: string) => ({ bg: token(value), text: token(value), line: token(value) });
  await project.lay({
    'design/base.tokens.json': { ...PALETTE, gap: token('1px'), size: token('2px') },
    'design/dark.tokens.json': theme('#000'),
    'design/light.tokens.json': theme('#fff'),
    'design/light_ax.tokens.json': theme('#eee'),
    'design/print.tokens.json': { gap: token('0') },
  });
  const { proposals } = await buildImportProposal(project.root);
  expect(proposals[0]?.config.tokens.layers).toEqual([{ id: 'base' }, { id: 'light' }, { id: 'print' }]);
  expect(proposals[0]?.dryRun.notes).toEqual([
    expect.stringMatching(/^dark\.tokens\.json gives the tokens of light\.tokens\.json other values\./),
    expect.stringMatching(/^light_ax\.tokens\.json /),
  ]);
});

// The tree is still listed, so a user can see it, but zero tokens read rules out a recommendation.
it('recommends no tree that would open empty', async () => {
  await project.lay({ 'old/a.tokens.json': { red: { value: 'red' } } });
  const { proposals, recommended } = await buildImportProposal(project.root);
  expect(recommended).toBe(false);
  expect(proposals.map(({ dryRun }) => dryRun.tokensRead)).toEqual([0, 0]);
});

// The resolver names five sources that differ in what is wrong with them. One is never laid, and
// one leads above the project root.
it('tells per layer why it cannot be used', async () => {
  await project.lay({
    'design/a.tokens.json': '{',
    'design/b.tokens.json': [PALETTE],
    'design/c.tokens.json': { color: { red: { value: 'red' } } },
    'design/resolver.json': {
      sets: ['a.tokens.json', 'b.tokens.json', 'c.tokens.json', 'd.tokens.json', '../../outside.json'].map((file) => ({
        name: file.slice(0, 1),
        sources: [file],
      })),
    },
  });
  const { proposals } = await buildImportProposal(project.root);
  // The config needs only the directory, as the layers come from the resolver document in it.
  expect(proposals[0]?.config).toEqual({ tokens: { dir: 'design' } });
  // The results follow the order of the resolver's sets, and a failing layer doesn't keep the
  // later ones from being reported.
  expect(proposals[0]?.dryRun.layers.map((layer) => [layer.tokenCount, layer.error])).toEqual([
    [0, expect.stringMatching(/^Not valid JSON: ./)],
    [0, 'Read, but it contains no tokens.'],
    [0, 'Read, but its tokens have a "value" where the editor needs a "$value".'],
    [0, 'Not found.'],
    [0, expect.stringContaining('lies outside this project')],
  ]);
});
