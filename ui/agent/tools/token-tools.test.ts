/*
 * Runs the token tools through executeTool against a project laid out afresh before each test, and
 * compares both the answers and the files left on disk. The first tests cover single writes,
 * refusals, whole layers, deletion and failing builds; the later ones import Figma variables,
 * several times over in some, to see that names and values stay matched. Many tests depend on the
 * order of their steps, because each call works on the files that the call before it left behind.
 */
import { globSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { beforeEach, expect, it, vi } from 'vitest';
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import type { TokenMode } from '../../../common/tokens/token-preflight.ts';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import type { Project } from '../../../e2e/harness/project.ts';
import { askUserWith } from '../../../lib/permissions/permission.ts';
import { executeTool } from './execute-tool.ts';
import { toolServices } from './services.ts';
import { writeTokenBatch } from './token-tools.ts';

const SEMANTIC = 'tokens/default/semantic.tokens.json';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const LAYERS = {
  [PRIMITIVE]: {
    color: { blue: { $value: '#0000FF' }, white: { $value: '#FFFFFF' } },
    space: { 4: { $value: '16px' } },
  },
  [SEMANTIC]: { color: { brand: { main: { $value: '{color.blue}' }, text: { $value: '{color.white}' } } } },
  'tokens/default/component.tokens.json': { button: { face: { $value: '{color.brand.main}' } } },
};

/** What each build warns of here, as a part of the answer. */
const NO_LIBRARY =
  "\n\nNo stylesheet was written, since no component library takes this project's tokens. Set up a platform, or name the project's own build as tokens.build in corvalen.yml.";

/**
 * Replaced before each test, so that no test sees the files of another. The mock beside it is
 * shared and has its calls cleared instead.
 */
let project: Project;
const onTokensChanged = vi.fn();

beforeEach(async () => {
  onTokensChanged.mockClear();
  project = await openInPage(LAYERS);
});

/**
 * The last two parameters matter to few tests: `tokenMode` set to 'generate' makes a layer write
 * replace the layer, and `services` lets an import get its variables without Figma.
 */
const run = (name: string, input = {}, tokenMode?: TokenMode, services = toolServices) =>
  executeTool(name, input, { onTokensChanged, tokenMode }, services);
const token = ($value: string) => ({ $value });
const write = (path: string, value = '{color.blue}', layer = 'semantic') =>
  run('write_token', { layer, path, token: token(value) });

it('writes, reads and deletes tokens on disk', async () => {
  expect(await write('color.focus')).toEqual({
    content: `Token "color.focus" written to semantic layer and rebuilt successfully. Its custom property is --color-focus.${NO_LIBRARY}`,
  });
  // The new token joins the group `color` and leaves `brand` beside it untouched.
  expect(JSON.parse(String((await run('read_token_files', { layer: 'semantic' })).content))).toEqual({
    color: { brand: LAYERS[SEMANTIC]?.color.brand, focus: token('{color.blue}') },
  });
  expect((await run('delete_token', { layer: 'semantic', path: 'color.focus' })).is_error).toBeUndefined();
  // Deleting the token brings the document back to its first state, with nothing left over from
  // the write.
  expect(await project.json(SEMANTIC)).toEqual(LAYERS[SEMANTIC]);
  // One call comes from the write and one from the deletion. The read between them doesn't count
  // as a change.
  expect(onTokensChanged).toHaveBeenCalledTimes(2);
  expect((await run('read_tokens')).content).toContain('--color-brand-main');
  // The path is gone by now, so the second deletion is an error and not a silent success.
  expect(await run('delete_token', { layer: 'semantic', path: 'color.focus' })).toEqual({
    content: 'Token "color.focus" not found in semantic layer',
    is_error: true,
  });
});

it.each([
  [
    'a reference to nothing',
    'color.focus',
    '{color.missing}',
    /Preflight validation failed\.\n\[reference_not_found\] .*\{color\.missing\}$/,
  ],
  ['the place of a group', 'color.brand', '{color.blue}', /"color\.brand" is a group of tokens/],
  ['a place below a token', 'color.brand.main.hover', '{color.blue}', /"color\.brand\.main" is a token/],
  [
    'a custom property that is taken',
    'color-brand.main',
    '{color.blue}',
    /"color\.brand\.main" has the custom property/,
  ],
  ['a name that a build passes over', 'color.$hover', '{color.blue}', /can't be the name of a token/],
])('refuses %s before anything is written', async (_, path, value, reason) => {
  // The raw text is kept, not the parsed JSON, so that even a rewrite with other spacing would
  // show in the comparison below.
  const before = await project.text(SEMANTIC);
  const { content, is_error } = await write(path, value);
  expect(is_error).toBe(true);
  expect(content).toMatch(/^Error writing token: /);
  expect(content).toMatch(reason);
  expect(await project.text(SEMANTIC)).toBe(before);
  expect(onTokensChanged).not.toHaveBeenCalled();
});

it('lets the agent mend one of two faults, and neither add one nor call them sound', async () => {
  // Two references lead nowhere from the start, in different layers. That allows the first to be
  // mended while the second is still broken.
  await project.lay({
    [SEMANTIC]: { color: { main: token('{color.gone}') } },
    'tokens/default/component.tokens.json': { button: { face: token('{color.away}') } },
  });
  // A rebuild looks at the whole project, so it reports both faults.
  expect((await run('rebuild_tokens')).content).toMatch(
    /^Error rebuilding tokens: Preflight validation failed\.\n.*gone.*\n.*away/,
  );
  // The pattern leaves room for a single line after the heading: the write is refused for the
  // fault it adds, and the two that were there already aren't held against it.
  expect((await write('color.text', '{color.nowhere}')).content).toMatch(
    /failed\.\n\[reference_not_found\] [^\n]*nowhere}$/,
  );
  // This mends `gone` while `away` is still broken. If a write had to leave the whole project
  // sound, neither fault could be mended before the other.
  expect((await write('color.main')).is_error).toBeUndefined();
  expect((await write('button.face', '{color.main}', 'component')).is_error).toBeUndefined();
  // There is no library to build for.
  expect((await run('rebuild_tokens')).content).toMatch(/^Token build completed successfully\.\n\nNo stylesheet /);
});

it('keeps the tokens of a system that gets a new theme', async () => {
  // The content lacks `color.brand.text` and adds `color.extra`. As a generated layer replaces the
  // old one, this gives one missing and one extra path, and both must be reported.
  const content = { color: { brand: { main: token('{color.white}') }, extra: token('{color.blue}') } };
  const report = (await run('write_token_layer', { layer: 'semantic', content }, 'generate')).content;
  expect(report).toMatch(/^Error writing token layer: Preflight validation failed\./);
  expect(report).toContain('[semantic_contract_missing_path]');
  expect(report).toContain('[semantic_contract_extra_path]');
  const component = { layer: 'component', content: {} };
  expect((await run('write_token_layer', component, 'generate')).content).toMatch(/read-only during generate flows/);
  // A new palette takes the old one's place, where the semantic layer has no use for the old one.
  const palette = { color: { blue: token('#00c'), white: token('#fff'), sand: token('#eed') } };
  // This palette drops `space.4`, which is allowed because the semantic layer refers to
  // `color.blue` and `color.white` alone. It also adds `sand`, so the primitive layer isn't held
  // to its old set of paths.
  expect((await run('write_token_layer', { layer: 'primitive', content: palette }, 'generate')).content).toBe(
    `Wrote entire primitive layer and rebuilt successfully.${NO_LIBRARY}`,
  );
  expect(await project.json(PRIMITIVE)).toEqual(palette);
});

it('keeps the tokens that a layer leaves out, and deletes none before its users have another', async () => {
  const template = async (path: string) => JSON.parse(await readFile(`templates/${path}`, 'utf8'));
  // The glob answers paths relative to `templates`, and `template` puts that folder back in front
  // when it reads them.
  const starters = await Promise.all(globSync('components/react/*/tokens.json', { cwd: 'templates' }).map(template));
  // Guards the test itself: with a glob that matches nothing, `before` would be empty and the
  // comparisons below would prove little.
  expect(starters.length).toBeGreaterThan(8);
  const COMPONENT = 'tokens/default/component.tokens.json';
  const before = Object.assign({}, ...starters);
  await project.lay({
    [PRIMITIVE]: await template(PRIMITIVE),
    [SEMANTIC]: await template(SEMANTIC),
    [COMPONENT]: before,
  });
  // `$description` describes the group and is no token, so the answer below names custom
  // properties for `face` and `edge` alone.
  const chip = { $description: 'Small labels', face: token('{color.surface}'), edge: token('{radius.sm}') };
  const content = { chip, button: { $description: 'Buttons' } };
  expect((await run('write_token_layer', { layer: 'component', content })).content).toBe(
    `Wrote these tokens of the component layer and rebuilt successfully. All others are as they were.\nTheir custom properties: --chip-face, --chip-edge${NO_LIBRARY}`,
  );
  // `button` was sent with a description only. It gains that and keeps its tokens, and the
  // components that weren't sent stay whole.
  expect(await project.json(COMPONENT)).toEqual({
    ...before,
    button: { ...before.button, $description: 'Buttons' },
    chip,
  });

  const css = '.chip { background: var(--chip-face) }';
  // The use lies in the stylesheet, as `var(--chip-face)`, while the deletion asks for the group
  // `chip`. The check therefore has to look at the tokens inside a group and not just at the path
  // it was given.
  await project.lay({ 'platforms/react/ds-lib/src/components/Chip/Chip.css': css });
  await project.lay({ 'platforms/react/ds-lib/src/components/Chip/Chip.tsx': 'export const Chip = () => null;' });
  const remove = async () => (await run('delete_token', { layer: 'component', path: 'chip' })).content;
  expect(await remove()).toMatch(/^Error: "chip" stays, since it is used by Chip \(react\)\. /);
  expect(await project.json(COMPONENT)).toHaveProperty('chip');
  // With the stylesheet emptied nothing uses the tokens any more, though the component itself is
  // still there.
  await project.lay({ 'platforms/react/ds-lib/src/components/Chip/Chip.css': '' });
  expect(await remove()).toBe(`Token "chip" deleted from component layer and rebuilt successfully.${NO_LIBRARY}`);
  // Comparing the keys shows that the whole group went, without an empty `chip` left behind, and
  // that the others kept their order.
  expect(Object.keys(await project.json(COMPONENT))).toEqual(Object.keys(before));
});

it.each([
  ['a name with a dot', { space: { '1.5': token('6px') } }, /the name "1\.5" in "space\.1\.5" has a dot/],
  ['a value without its token', { color: { red: '#f00' } }, /the token for "color\.red" has no \$value/],
])('refuses a layer with %s', async (_, content, reason) => {
  // The first case fails because a dot parts the names in a path: `1.5` would read as `5` inside
  // `1`. The second is a bare string where a token with `$value` is needed.
  expect((await run('write_token_layer', { layer: 'primitive', content })).content).toMatch(reason);
  expect(await project.json(PRIMITIVE)).toEqual(LAYERS[PRIMITIVE]);
});

it('leaves the palette alone while another brand is themed', async () => {
  // With `dusk` active, a write to the primitive layer would reach the other brand too, as the
  // palette is shared between them.
  await project.lay({ 'tokens/brands.json': { active: 'dusk', brands: ['default', 'dusk'] } });
  const { content } = await write('color.red', '#f00', 'primitive');
  expect(content).toMatch(/^Error: the primitive layer is a single palette .* theming brand "dusk" /);
  expect(await project.json(PRIMITIVE)).toEqual(LAYERS[PRIMITIVE]);
});

it('keeps the new document when its build fails', async () => {
  // The project names its own build here, a command that prints to the error stream and exits with
  // code 3. The printed text has to end up in the answer, since it carries the reason.
  await project.lay({
    'corvalen.yml': "tokens: { build: { command: node, args: ['-e', 'console.error(`no sun`); process.exit(3)'] } }",
  });
  const { content, is_error } = await write('color.focus');
  expect(content).toMatch(/^Error writing token: Token build failed [\s\S]*no sun$/);
  expect(is_error).toBe(true);
  // The document is saved before the build runs and isn't rolled back, so the agent can go on from
  // what it wrote. The callback stays silent because no build succeeded.
  expect((await project.json(SEMANTIC)).color.focus).toEqual(token('{color.blue}'));
  expect(onTokensChanged).not.toHaveBeenCalled();

  // A command that is new on this machine, which its user turns down.
  await project.lay({ 'corvalen.yml': 'tokens: { build: { command: make } }' });
  // Answers the question for permission with no. The token is still saved, and the answer says so
  // without the prefix of a failed write.
  askUserWith(async () => false);
  expect((await write('color.late')).content).toMatch(/^The tokens are saved, but not built: "make" did not run/);
  expect((await project.json(SEMANTIC)).color.late).toEqual(token('{color.blue}'));
});

it("names the project's own layers where another is asked for", async () => {
  await project.lay({
    'corvalen.yml': 'tokens: { layers: [{ id: core, file: core.json }, { id: theme, file: theme.json }] }',
  });
  // `primitive` is a layer id in the default setup but not in this project, so the answer has to
  // come from the project's own list.
  expect((await run('read_token_files', { layer: 'primitive' })).content).toBe(
    'Error: invalid layer "primitive". This project declares: core, theme.',
  );
  // Neither file exists yet. A declared layer without a file reads as an empty document and not as
  // an error.
  expect(JSON.parse(String((await run('read_token_files', { layer: 'all' })).content))).toEqual({
    core: {},
    theme: {},
  });
});

it('answers every write of a batch alike when one of them is refused', async () => {
  // Each write would pass by itself. They clash only together, because the second path lies below
  // the token that the first one makes.
  const batch = [
    { layer: 'semantic', path: 'color.a', token: token('{color.blue}') },
    { layer: 'semantic', path: 'color.a.b', token: token('{color.blue}') },
  ];
  const outcomes = await writeTokenBatch(batch, { services: toolServices, callbacks: {} });
  const refusal = {
    content: expect.stringMatching(/^Error writing token batch: "color\.a" is a token/),
    is_error: true,
  };
  // Both calls get the same refusal, including the first, whose path is fine. Nothing of the batch
  // reaches the disk.
  expect(outcomes).toEqual([refusal, refusal]);
  expect(await project.json(SEMANTIC)).toEqual(LAYERS[SEMANTIC]);
});

const importing = (variables: FigmaVariableMap) =>
  run('import_figma_tokens', { component_name: 'Card' }, undefined, {
    ...toolServices,
    // Stands in for the call to Figma; everything else in the import runs as usual.
    extractFigmaVariables: async () => variables,
  });

it('imports Figma variables: values that the palette has get only a name', async () => {
  // `#ffffff` finds `color.white` although that is stored in capitals, and 16 finds the `16px` of
  // `space.4`. `Space/1.5` and `space 1.5` both come down to `space-1-5`, so the second gets `-2`.
  const { content } = await importing({
    'Surface / Base': { value: '#ffffff', resolvedType: 'COLOR' },
    'Font / Family': { value: 'Inter', resolvedType: 'STRING' },
    'Space/1': { value: '16', resolvedType: 'FLOAT' },
    'Space/1.5': { value: '24', resolvedType: 'FLOAT' },
    'space 1.5': { value: '24', resolvedType: 'FLOAT' },
  });
  expect(content).toBe(`## Figma Token Import Report

### Imported (2 new tokens)
- Space/1.5 → \`figma.spacing.space-1-5\` = 24px
- space 1.5 → \`figma.spacing.space-1-5-2\` = 24px

### Reused Existing (2)
- Surface / Base → reused existing \`color.white\` (#ffffff)
- Space/1 → reused existing \`space.4\` (16px)

### Skipped (1)
- Font / Family (unsupported type: STRING)

### CSS Variables Available
Use these in your component CSS:
- \`var(--color-figma-surface-base)\` ← Surface / Base (#ffffff)
- \`var(--spacing-figma-space-1)\` ← Space/1 (16)
- \`var(--spacing-figma-space-1-5)\` ← Space/1.5 (24)
- \`var(--spacing-figma-space-1-5-2)\` ← space 1.5 (24)${NO_LIBRARY}`);
  const described = { $type: 'dimension', $description: 'Figma: Space/1.5' };
  // The raw value goes to the primitive layer, and the semantic token refers to it. Mind the two
  // orders: `figma.spacing` below, `spacing.figma` above. The description holds the variable's
  // full name, which the shortened key no longer shows.
  expect((await project.json(PRIMITIVE)).figma.spacing['space-1-5']).toEqual({ $value: '24px', ...described });
  expect((await project.json(SEMANTIC)).spacing.figma['space-1-5']).toEqual({
    $value: '{figma.spacing.space-1-5}',
    ...described,
  });
});

it('changes nothing when an unchanged file is imported again, and names what wasn’t in it', async () => {
  // Each name is paired with the value at the same index. Three share 8 and two share 700, so that
  // neither value nor shortened name is enough to tell the variables apart.
  const variables = Object.fromEntries(
    ['space/100', 'radius/100', 'Space 100', 'Font Weight/Bold', 'z-index/modal', 'Ratio', 'Line Height/Body'].map(
      (name, index) => [name, { value: ['8', '8', '8', '700', '700', '2', '1.4'][index] ?? '', resolvedType: 'FLOAT' }],
    ),
  );
  const { content: first } = await importing({
    ...variables,
    'Brand/Old': { value: '#ff8800', resolvedType: 'COLOR' },
  });
  expect(first).toContain('### Unclear Numbers (1)');
  const before = [await project.text(PRIMITIVE), await project.text(SEMANTIC)];
  const { spacing } = JSON.parse(before[0] as string).figma;
  // Takes the first two members of each token, which relies on `$value` and `$type` being written
  // first, in that order. The name settles the type: 700 is a `fontWeight` for `Font Weight/Bold`
  // but a plain `number` for `z-index/modal`.
  expect(Object.values(spacing).map((token) => Object.values(token as object).slice(0, 2))).toEqual([
    ['8px', 'dimension'],
    ['8px', 'dimension'],
    ['8px', 'dimension'],
    [700, 'fontWeight'],
    [700, 'number'],
    [2, 'number'],
    [1.4, 'number'],
  ]);
  // In another order, as Figma may give them.
  const { content } = await importing(Object.fromEntries(Object.entries(variables).reverse()));
  // Compares the files as text. If suffixes were handed out by order of arrival, the reversed
  // import would swap `space/100` and `Space 100`, whose names differ only in case and separator.
  expect([await project.text(PRIMITIVE), await project.text(SEMANTIC)]).toEqual(before);
  // `Brand/Old` was in the first import only. Its tokens stay in the files, and the report merely
  // names it.
  expect(content).toMatch(/### Not Read This Time \(1\)\n.*\n- Brand\/Old → `color\.figma\.brand-old`/);
});

it('mends numbers that were imported as lengths, and names that led to other variables', async () => {
  const length = (name: string, value: string) => ({
    $value: value,
    $type: 'dimension',
    $description: `Figma: ${name}`,
  });
  // Two faults are laid out at once: `weight` is stored as a length, and the two semantic tokens
  // refer to each other's primitive token. As both hold `8px`, the values alone wouldn't show the
  // mix-up.
  await project.lay({
    [PRIMITIVE]: { figma: { spacing: { weight: length('weight', '8px'), gap: length('gap', '8px') } } },
    [SEMANTIC]: {
      spacing: {
        figma: { weight: length('weight', '{figma.spacing.gap}'), gap: length('gap', '{figma.spacing.weight}') },
      },
    },
  });
  const { content } = await importing({
    gap: { value: '8', resolvedType: 'FLOAT' },
    weight: { value: '8', resolvedType: 'FLOAT' },
  });
  expect(content).toContain('- weight → `figma.spacing.weight` = 8, which was 8px');
  expect((await project.json(PRIMITIVE)).figma.spacing).toEqual({
    weight: { ...length('weight', ''), $value: 8, $type: 'fontWeight' },
    gap: length('gap', '8px'),
  });
  // Each name leads to its own variable again. The type is mended in this layer as well, not only
  // beside the raw value.
  expect((await project.json(SEMANTIC)).spacing.figma).toEqual({
    weight: { ...length('weight', '{figma.spacing.weight}'), $type: 'fontWeight' },
    gap: length('gap', '{figma.spacing.gap}'),
  });
});

it('follows a variable that changed in Figma without changing what else has its old value', async () => {
  const color = (value: string) => ({ value, resolvedType: 'COLOR' });
  const palette = async () => {
    const { color } = (await project.json(PRIMITIVE)).figma;
    return Object.fromEntries(Object.entries<{ $value: string }>(color).map(([name, { $value }]) => [name, $value]));
  };
  await importing({ Accent: color('#ff8800') });
  // `Link` arrives with the value that `Accent` is just giving up. It has to get a token of its
  // own, because reusing `figma.color.accent` would turn it red along with `Accent`.
  const { content } = await importing({ Accent: color('#ff0000'), Link: color('#ff8800') });
  expect(content).toContain(`### Imported (1 new tokens)
- Link → \`figma.color.link\` = #ff8800

### Changed in Figma (1)
- Accent → \`figma.color.accent\` = #ff0000, which was #ff8800

###`);
  expect(await palette()).toEqual({ accent: '#ff0000', link: '#ff8800' });

  // From here on the primitive token has a user besides the imported name, which changes how the
  // next import may treat it.
  await write('color.border', '{figma.color.accent}');
  await importing({ Accent: color('#00ff00') });
  // Overwriting `accent` would now change `color.border` as well. It keeps `#ff0000`, and the new
  // value goes to `accent-2`.
  expect(await palette()).toEqual({ accent: '#ff0000', link: '#ff8800', 'accent-2': '#00ff00' });
  const { figma } = (await project.json(SEMANTIC)).color;
  // Only the imported name moves to the new token, so stylesheets that use it follow Figma.
  expect([figma.accent.$value, figma.link.$value]).toEqual(['{figma.color.accent-2}', '{figma.color.link}']);
});
