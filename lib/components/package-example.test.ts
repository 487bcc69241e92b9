/*
 * Checks the example of use that is made for a package from the components it offers, their specs
 * and their sources. Small builders make components with just the props that a case needs, and one
 * helper lays the sources and asks for the example in a given framework. The cases settle how
 * values are written, when a mere import has to do, and which component or spec example is
 * preferred. The last test covers the step before that, where specs are joined to the offered
 * components.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { type OfferedComponent, packageExample, withSpecs } from './package-example.ts';
import { recordComponentConformanceForPlatform } from './platform-renderings.ts';

/**
 * Required unless `more` says otherwise, as that is spread last.
 */
const prop = (name: string, type: string, more = {}) => ({ name, type, required: true, ...more });
const component = (name: string, props: object[], more = {}): OfferedComponent => {
  return { name, exports: [name], spec: { api: { props }, ...more } };
};
const GRID = component('Grid', [prop('rows', 'array')]);
const DATE = component('Date', [prop('day', 'string', { format: 'iso8601' })]);
/**
 * One required prop of each kind that can be filled in with a plain value, and an optional object
 * that the expected elements leave out.
 */
const CHIP = component('Chip', [
  prop('helperText', 'string'),
  prop('count', 'number'),
  prop('isOpen', 'boolean'),
  prop('tone', 'string', { enum: ['calm', 'loud'] }),
  { name: 'icon', type: 'object' },
]);

async function exampleOf(framework: string, components: OfferedComponent[], files: Record<string, string> = {}) {
  const project = await freshProject(files);
  // Lit isn't listed and falls back to "ts", which is why its sources are laid as Chip.ts and
  // Grid.ts.
  const source = { vue: 'vue', svelte: 'svelte', react: 'tsx' }[framework] ?? 'ts';
  const output = { filePattern: `{ComponentName}.${source}` };
  // The project's root serves as the components' folder, so files are keyed as "Chip/Chip.ts".
  const library = { conventions: { output }, componentsDir: project.root };
  return packageExample({ name: 'kit', framework, library, components });
}

// The text comes from the prop's name, the number is 1, the boolean stands bare, and of the listed
// values the first is taken. Grid and Date come earlier in the list but can't be filled in, so
// Chip is shown.
test.each([
  ['react', '<Chip helperText="Helper text" count={1} isOpen tone="calm" />'],
  ['vue', '<template><Chip helperText="Helper text" :count="1" isOpen tone="calm" /></template>'],
  ['svelte', '<Chip helperText="Helper text" count={1} isOpen tone="calm" />'],
  ['lit', '<kit-chip helperText="Helper text" count="1" isOpen tone="calm"></kit-chip>'],
])('in %s a component gets all that it can’t do without, in plain words', async (framework, element) => {
  const files = { 'Chip/Chip.ts': "@customElement('kit-chip')", 'Grid/Grid.ts': "@customElement('kit-grid')" };
  const example = await exampleOf(framework, [GRID, DATE, CHIP], files);
  expect(example).toEqual({ isWhole: true, text: expect.stringContaining(element) });
});

// One component is offered at a time, so there is nothing better to turn to. In the third row the
// props are keyed by name instead of listed. List doesn't export its own name, so its first part,
// ListRoot, is imported.
test.each([
  ['needs a list', GRID],
  ['needs a date', DATE],
  ['needs a list, by its name', { ...GRID, spec: { api: { props: { rows: { type: 'array', required: true } } } } }],
  ['needs what no attribute is called', component('Grid', [prop('rows?', 'string')])],
  ['has no spec', { ...CHIP, spec: null }],
  ['has only parts', { name: 'List', exports: ['ListRoot', 'ListItem'], spec: {} }],
])('a component that %s is only imported', async (_, one) => {
  const text = `\`\`\`ts\nimport { ${one.exports[0]} } from 'kit';\n\`\`\``;
  expect(await exampleOf('vue', [one])).toEqual({ isWhole: false, text });
});

// The order of the list doesn't decide. Line, whose one slot is named "end", is shown when alone,
// gives way to Switch with its label, and both give way to Button, which is offered last.
test('what shows something comes first, the best known before all', async () => {
  const [line, switched] = [component('Line', []), component('Switch', [{ name: 'label', type: 'string' }])];
  const files = { 'Button/Button.vue': '<slot />', 'Line/Line.vue': '<slot name="end" />' };
  expect((await exampleOf('vue', [line], files))?.text).toContain('<Line />');
  expect((await exampleOf('vue', [line, switched], files))?.text).toContain('<Switch label="Label" />');
  const all = [line, switched, component('Button', [])];
  expect((await exampleOf('vue', all, files))?.text).toContain('<Button>Save changes</Button>');
});

// Text goes between the tags where the children reach the page, by name or spread with the other
// props. In the third row the element has content of its own, which wins over spread children, so
// the label is set instead.
test.each([
  ['({ children }) => <b>{children}</b>', '<Tag>Tag</Tag>'],
  ['({ tone, ...props }) => <b {...props} className={tone} />', '<Tag>Tag</Tag>'],
  ['({ label, ...props }) => <b {...props}>{label}<i /></b>', '<Tag label="Label" />'],
])('in React %s is written as %s', async (source, element) => {
  // The spec tells of a slot in all three rows, so the difference can come from the source alone.
  const tag = component('Tag', [{ name: 'label', type: 'string' }], { structure: { regions: [{ slot: true }] } });
  const example = await exampleOf('react', [tag], { 'Tag/Tag.tsx': `export const Tag = ${source};` });
  expect(example?.text).toContain(`return ${element};`);
});

test('in React the shortest example of the specs that needs nothing else is taken', async () => {
  // C wins. A shows a component that isn't offered, B calls a hook that nothing provides, E uses
  // an undefined `save`, F doesn't parse, and the last is a bare element, not a function. D would
  // do but is longer.
  const examples = [
    'function A() { return <Icon />; }',
    'function B() { useToast(); return <Chip />; }',
    'function C() { const [on] = useState(true); return <Chip helperText="On" isOpen={on} />; }',
    'function D() { const [on] = useState(true); return <Chip helperText="Longer" isOpen={on} />; }',
    'function E() { return <Chip onClick={save} />; }',
    'function F() { return <Chip>; }',
    '<Chip />',
  ];
  const components = examples.map((example) => ({ ...CHIP, spec: { example } }));
  // The whole text is compared: the import of useState is added, and "export default" is put
  // before the function.
  expect((await exampleOf('react', components))?.text).toBe(
    `\`\`\`tsx\nimport { useState } from 'react';\nimport { Chip } from 'kit';\n\nexport default ${examples[2]}\n\`\`\``,
  );
});

// The second row has an inner div and a blank line inside the element, so neither the first
// closing tag nor the first gap may end it; the comment before it is dropped. An input has no
// closing tag to look for.
test.each([
  ['<b>One</b>\n\n<b>Two</b>\n', '<b>One</b>'],
  ['<!-- Main -->\n<div>\n  <div></div>\n\n  <b></b>\n</div>\n\n<i></i>', '<div>\n  <div></div>\n\n  <b></b>\n</div>'],
  ['<input class="a">\n\n<input class="b">', '<input class="a">'],
])('without a framework the first whole element of a component stands there', async (template, markup) => {
  const project = await freshProject({ 'Chip/Chip.html': template });
  const library = { conventions: { output: { templatePattern: '{ComponentName}.html' } }, componentsDir: project.root };
  const example = await packageExample({ name: 'kit', framework: 'vanilla', library, components: [CHIP] });
  expect(example?.text).toBe(`\`\`\`html\n${markup}\n\`\`\``);
});

test('a spec says nothing of a component that was made before it changed', async () => {
  // `prop` is a prop's name here and hides the helper of that name.
  const spec = (prop: string) => `name: Chip\napi: { props: [{ name: ${prop}, type: string }] }\n`;
  const project = await freshProject({
    'platforms/platforms.json': { platforms: ['react'] },
    'platforms/react/platform.yml': '',
    'platforms/react/ds-lib/src/components/Chip/Chip.tsx': '',
    'specs/chip.spec.yaml': spec('size'),
  });
  // Has to come after the files are laid and before the spec changes, as it records the component
  // as made from the spec of that moment.
  await recordComponentConformanceForPlatform(project.root, 'react', 'Chip');
  const platform = await getPlatformContext(project.root, 'react');
  // A function, so that the specs are read anew at each call, while the platform's context stays
  // the same.
  const offered = () => withSpecs(platform, project.at('specs'), [{ name: 'Chip', exports: ['Chip'] }]);
  expect(await offered()).toMatchObject([{ spec: { name: 'Chip' } }]);
  await project.lay({ 'specs/chip.spec.yaml': spec('tone') });
  // The component is still offered, with null in place of the spec that it no longer follows.
  expect(await offered()).toMatchObject([{ spec: null }]);
});
