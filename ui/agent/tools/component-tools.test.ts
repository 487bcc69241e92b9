/*
 * Runs the component tools by name through executeTool, against a project laid out afresh for each
 * test, and checks both the reply to the model and the files left behind. The three callbacks
 * share one mock, so a test can assert that no write was reported, whichever tool ran. Files laid
 * within a test add to those from beforeEach or replace them.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import type { Project } from '../../../e2e/harness/project.ts';
import { executeTool } from './execute-tool.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';
const BUTTON = `${COMPONENTS}/Button`;

let project: Project;
const written = vi.fn();
const callbacks: ToolCallbacks = { onComponentWritten: written, onSpecUpdated: written, onRecipeWritten: written };
const run = (name: string, input = {}) => executeTool(name, input, callbacks);

beforeEach(async () => {
  written.mockClear();
  project = await openInPage({
    [`${BUTTON}/Button.tsx`]: 'export const Button = React.forwardRef(1);\nexport function Icon() {}\n',
    [`${BUTTON}/Button.css`]: '.a { color: red }\n.a { top: 0 }\n',
    'specs/button.spec.yaml': 'name: Button\ndescription: Acts.\napi: { props: [{ name: size, enum: [s, m] }] }\n',
  });
});

it('shows the model what there is', async () => {
  // Card has an empty source and no spec; it is still listed, with a null description and empty
  // lists.
  await project.lay({ [`${COMPONENTS}/Card/Card.tsx`]: '' });
  expect(JSON.parse(String((await run('list_components_summary')).content))).toEqual([
    { name: 'Button', description: 'Acts.', props: [{ name: 'size', enum: ['s', 'm'] }], subComponents: ['Icon'] },
    { name: 'Card', description: null, props: [], subComponents: [] },
  ]);
  // The stories have no text, yet their heading stays. Template and schema, equally without text,
  // get no heading at all.
  const { content } = await run('read_component', { name: 'Button' });
  expect(content).toMatch(
    /^=== Button\.tsx ===\nexport const .*\n\n=== Button\.css ===\n\.a .*\n\n=== Button\.stories\.tsx ===\n\n=== Button\.spec\.yaml ===\nname: Button/s,
  );
  // The patterns turn DatePicker into DatePicker.vue and date-picker.css, while the story, without
  // a pattern here, keeps its default name. The component has no files, so only bare headings come
  // back.
  const output = { filePattern: '{ComponentName}.vue', stylePattern: '{component-name}.css' };
  await project.lay({ 'platforms/react/platform.yml': { output } });
  expect((await run('read_component', { name: 'DatePicker' })).content).toBe(
    '=== DatePicker.vue ===\n\n=== date-picker.css ===\n\n=== DatePicker.stories.tsx ===',
  );
});

it('writes a component and leaves the files alone that it gets no text for', async () => {
  // Null counts as no text, so the stylesheet stays as it is. The callback still hears an empty
  // string for it, and for the stories that were left out.
  expect(await run('write_component', { name: 'Button', tsx: 'new', css: null })).toEqual({
    content: `Component written to ${project.at(BUTTON)}`,
  });
  expect([await project.text(`${BUTTON}/Button.tsx`), await project.text(`${BUTTON}/Button.css`)]).toEqual([
    'new',
    '.a { color: red }\n.a { top: 0 }\n',
  ]);
  expect(written.mock.calls).toEqual([['Button', 'new', '', '']]);
  expect(await run('write_component', { name: '../Button', tsx: 'new' })).toEqual({
    content: 'Error writing component: Invalid component name',
    is_error: true,
  });
});

const patch = (file: string, ...operations: [search: string, replace: string][]) => ({
  file,
  operations: operations.map(([search, replace]) => ({ search, replace })),
});

it('reads lists that come as their JSON text, also one in the other', async () => {
  // Both lists arrive as strings. Parsing only the outer one would leave the operations a string,
  // which the tool refuses.
  const operations = JSON.stringify([{ search: 'red', replace: 'blue' }]);
  const patches = JSON.stringify([{ file: 'css', operations }]);
  await run('patch_component', { name: 'Button', patches });
  expect(await project.text(`${BUTTON}/Button.css`)).toContain('color: blue');
});

it('patches the first place that fits, with the text as it is given', async () => {
  // The first ".a" becomes ".$&" and "red" becomes "$$"; the second patch then finds "top: 0" in
  // that result. As a plain replacement string, "$&" would expand to the matched ".a" and "$$"
  // would shrink to "$".
  const patches = [patch('css', ['.a', '.$&'], ['red', '$$']), patch('css', ['top: 0', 'top: 1px'])];
  expect((await run('patch_component', { name: 'Button', patches })).content).toBe('Patched 2 file(s) in Button.');
  expect(await project.text(`${BUTTON}/Button.css`)).toBe('.$& { color: $$ }\n.a { top: 1px }\n');
});

it('finds several lines also in a file with the line ends of Windows, and keeps those', async () => {
  await project.lay({ [`${BUTTON}/Button.css`]: '.a {\r\n  top: 0;\r\n}\r\n' });
  // Search and replacement come with bare line feeds. Both take on the file's line ends, so the
  // added "left: 0;" line ends like its neighbours.
  const patches = [patch('css', ['{\n  top: 0;\n', '{\n  top: 1px;\n  left: 0;\n'])];
  await run('patch_component', { name: 'Button', patches });
  expect(await project.text(`${BUTTON}/Button.css`)).toBe('.a {\r\n  top: 1px;\r\n  left: 0;\r\n}\r\n');
  await run('write_component', { name: 'Button', tsx: 'source', css: '.a {\n}\n' });
  expect(await project.text(`${BUTTON}/Button.css`)).toBe('.a {\r\n}\r\n');
});

it('empties a stylesheet that loses all of its text', async () => {
  // The search text is the whole file, so nothing remains. A single line feed is written instead,
  // because an empty text would leave the old stylesheet in place.
  const patches = [patch('css', ['.a { color: red }\n.a { top: 0 }\n', ''])];
  await run('patch_component', { name: 'Button', patches });
  expect(await project.text(`${BUTTON}/Button.css`)).toBe('\n');
});

it.each([
  [
    'a search text that is not there',
    patch('css', ['red', 'blue'], ['none', '']),
    'Error: search string not found in Button css file:\n\nnone',
  ],
  ['an unknown file', patch('html', ['red', 'blue']), expect.stringMatching(/^Error patching component: "html"/)],
  ['no operations', { file: 'css' }, expect.stringMatching(/^Error patching component: /)],
])('writes nothing of a patch with %s', async (_, broken, content) => {
  // The sound patch stands before the broken one, so a tool that saved file by file would be
  // caught here.
  const patches = [patch('tsx', ['Button', 'Link']), broken];
  expect(await run('patch_component', { name: 'Button', patches })).toEqual({ content, is_error: true });
  expect(await project.text(`${BUTTON}/Button.tsx`)).toContain('const Button');
  expect(written).not.toHaveBeenCalled();
});

it('saves specs and recipes only as sound YAML', async () => {
  const broken = await run('update_spec', { name: 'Button', yaml: 'name: A\n---\nname: B\n' });
  expect(broken).toMatchObject({ is_error: true });
  expect(broken.content).toMatch(
    /^The spec for "Button" is not valid YAML:\n- line 2.*\nNothing was saved\. Fix the YAML and call update_spec again\.$/s,
  );
  const recipe = { name: 'Checkout', tsx: 'source', stories: 'stories' };
  // A list is sound YAML but no mapping, and is refused just the same.
  expect((await run('write_recipe', { ...recipe, spec: '- a' })).content).toMatch(
    /Nothing was written\. Fix the YAML and call write_recipe again\.$/,
  );
  expect(written).not.toHaveBeenCalled();
  expect(await project.text('specs/button.spec.yaml')).toContain('Acts.');

  await project.lay({ 'system-guidance.yaml': 'conventions: { sizes: [sm, md] }\n' });
  // The scale is sm and md. Of the values of size only xl lies outside, and it is named once
  // although it is the default too; iconSize defaults to md and draws no remark. The spec is saved
  // all the same.
  const sized = 'api: { props: [{ name: size, enum: [sm, xl], default: xl }, { name: iconSize, default: md }] }\n';
  expect((await run('update_spec', { name: 'Button', yaml: sized })).content).toBe(
    'Spec for "Button" saved. Beside the size scale of the system guidance (sm, md), size offers xl.',
  );
  await run('update_spec', { name: 'Button', yaml: 'name: Button\n' });
  await run('write_recipe', { ...recipe, spec: 'name: Checkout\n' });
  expect(await project.text('specs/button.spec.yaml')).toBe('name: Button\n');
  // A recipe's headings are followed by a line break even when the text is empty, hence three
  // breaks in a row after the stylesheet's heading.
  expect((await run('read_recipe', { name: 'Checkout' })).content).toBe(
    '=== Checkout.tsx ===\nsource\n\n=== Checkout.css ===\n\n\n=== Checkout.stories.tsx ===\nstories\n\n=== Checkout.recipe.yaml ===\nname: Checkout\n',
  );
  // The stylesheet is optional, and is not emptied by a change of the source.
  await run('write_recipe', { ...recipe, css: '.a {}', spec: 'name: Checkout\n' });
  await run('write_recipe', { ...recipe, spec: 'name: Checkout\n' });
  expect((await run('read_recipe', { name: 'Checkout' })).content).toContain('=== Checkout.css ===\n.a {}\n');
  expect((await run('record_component_conformance', { name: 'Button' })).content).toBe(
    `Conformance metadata recorded for "Button" at ${project.at(BUTTON)}.`,
  );
});

it('checks generated code against what the project has', async () => {
  const css = '.a { color: var(--none) }';
  // As long as the project has no token stylesheet, an unknown variable passes. Once variables.css
  // is there, the same text is reported.
  expect((await run('validate_css', { css })).content).toBe('valid');
  await project.lay({ 'platforms/react/ds-lib/src/tokens/variables.css': ':root { --blue: #00f }' });
  expect((await run('validate_css', { css })).content).toMatch(/^Found 1 issue\(s\):\n- Unknown token "var\(--none\)"/);

  const tsx = '<button />';
  expect((await run('validate_composition', { tsx })).content).toContain('existing Button component');
  // An explicit empty list takes the place of the project's own components, so Button is no longer
  // suggested.
  expect((await run('validate_composition', { tsx, existingComponents: [] })).content).not.toContain('existing Button');
  // With an element prefix declared for the platform, the same source is also expected to register
  // a custom element.
  await project.lay({ 'platforms/react/platform.yml': 'componentPattern: { customElementPrefix: acme }' });
  expect((await run('validate_composition', { tsx })).content).toContain('No custom element registration found');
});
