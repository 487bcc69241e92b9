/*
 * Checks how a library's Storybook settings are turned into story files, static files and a Vite
 * configuration. The entries under stories become specifiers, each with a folder, a pattern and a
 * title prefix; discoverSpecifiers chooses which of them count, and findStoryFiles lists the files
 * that one of them matches. Tests that need a disk write a small project first and let
 * readStorybookMain load its main file, because the later steps work on what that returns.
 */
import { symlink } from 'node:fs/promises';
import { parseAst } from 'vite';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { staticEntries } from '../../templates/canvas/static-files.mjs';
import {
  discoverSpecifiers,
  isDocsOnly,
  namedExportOrder,
  normalizeStoriesEntry,
} from '../../templates/canvas/story-files.mjs';
import { findStoryFiles } from '../../templates/canvas/story-list.mjs';
import { readStorybookMain, withStorybookSettings } from '../../templates/canvas/storybook-settings.mjs';

/**
 * What an entry that names just a folder stands for. It takes documents as well as stories, so it
 * doesn't count as documents alone.
 */
const DEFAULT_FILES = '**/*.@(mdx|stories.@(js|jsx|mjs|ts|tsx))';

test.each<[string | object, string, string, titlePrefix?: string]>([
  ['../src/**/*.stories.@(ts|tsx)', '/lib/src', '**/*.stories.@(ts|tsx)'],
  ['**/*.stories.tsx', '/lib/.storybook', '**/*.stories.tsx'],
  ['../src', '/lib/src', DEFAULT_FILES],
  ['../src/Button.stories.tsx', '/lib/src', 'Button.stories.tsx'],
  [{ directory: '../src', titlePrefix: 'Kit' }, '/lib/src', DEFAULT_FILES, 'Kit'],
])('reads the stories entry %j', (entry, directory, files, titlePrefix = '') => {
  expect(normalizeStoriesEntry(entry, '/lib/.storybook')).toEqual({ directory, files, titlePrefix });
});

test('documents alone are no stories', () => {
  // The ending counts in capitals too, but a pattern for .stories.mdx is one for stories.
  const files = ['**/*.mdx', '**/*.MDX', DEFAULT_FILES, '**/*.stories.mdx'];
  expect(files.map((files) => isDocsOnly({ directory: '', files, titlePrefix: '' }))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

// Each row has the text of the main file, the override, the source that is reported and the
// folders found. An override wins over the main file. The fallback folders serve when the main
// file lists documents alone or can't be parsed. A function under stories gets a list to extend
// that adds no folder of its own here.
test.each<[string, string[] | null, string, string[]]>([
  [
    'export default { stories: ["../src/**/*.stories.tsx"] }',
    ['ui/*.stories.tsx'],
    'platform.yml canvas.stories',
    ['ui'],
  ],
  ['export default { stories: ["../src/**/*.mdx", "../src/**/*.stories.tsx"] }', null, '.storybook/main.mts', ['src']],
  ['export default { stories: async (before) => [...before, "../lib"] }', null, '.storybook/main.mts', ['lib']],
  ['export default { stories: ["../src/**/*.mdx"] }', null, 'platform.yml paths', ['parts', 'recipes']],
  ['export default {{', null, 'platform.yml paths', ['parts', 'recipes']],
])('finds the stories with %s and %j', async (text, storiesOverride, source, folders) => {
  const library = await freshProject({ '.storybook/main.mts': text });
  const main = await readStorybookMain({ command: 'serve', mode: 'development' }, library.at('.storybook'));
  const options = { dsLibDir: library.root, storiesOverride, fallbackDirs: ['parts', 'recipes'] };
  const found = await discoverSpecifiers(options, main);
  // The fallback folders are resolved against the library's root, not against .storybook as the
  // entries are.
  expect([found.source, found.specifiers.map(({ directory }) => directory)]).toEqual([
    source,
    folders.map((folder) => library.at(folder)),
  ]);
});

test('finds new stories in the library also where its Storybook lies beside it', async () => {
  const project = await freshProject({ 'docs/main.mjs': 'export default { stories: ["./stories"] };' });
  const main = await readStorybookMain({ command: 'serve', mode: 'development' }, project.at('docs'));
  // The settings lie in docs and the library in ui. The story folder from the settings therefore
  // doesn't cover the library, and its fallback folder src is expected as well.
  const places = { dsLibDir: project.at('ui'), home: project.at('docs') };
  const found = await discoverSpecifiers({ ...places, storiesOverride: null, fallbackDirs: ['src'] }, main);
  expect(found.specifiers.map(({ directory }) => directory)).toEqual([
    project.at('docs/stories'),
    project.at('ui/src'),
  ]);
});

// A plain ** goes neither into folders that begin with a dot nor into node_modules; .drafts is
// found when the pattern names it. The third pattern would fit Button.stories.mdx too, yet
// documents are left out. In the last one, [[] stands for a literal opening bracket.
test.each([
  ['**/*.stories.@(js|tsx)', ['Button/Button.stories.tsx', 'old.stories.js']],
  ['**/!(old).stories.{js,tsx}', ['Button/Button.stories.tsx']],
  ['**/*.(story|stories).*', ['Button/Button.stories.tsx', 'Card [new].story.ts', 'old.stories.js']],
  ['.drafts/*', ['.drafts/New.stories.tsx']],
  ['Card [[]new].story.ts', ['Card [new].story.ts']],
])('finds the files of %s', async (files, found) => {
  const stories = [
    '.drafts/New.stories.tsx',
    'Button/Button.stories.tsx',
    'Button/Button.stories.mdx',
    'Button/Button.tsx',
  ];
  const others = ['node_modules/kit/Kit.stories.js', 'Card [new].story.ts', 'old.stories.js'];
  const library = await freshProject(Object.fromEntries([...stories, ...others].map((file) => [file, ''])));
  // The link leads from Button back to the library's root. If it were followed, the same files
  // would turn up again under Button/up.
  await symlink('..', library.at('Button/up'));
  expect(findStoryFiles({ directory: library.root, files, titlePrefix: '' })).toEqual(found);
});

test('lists the exports of a story file in their order', () => {
  // The names expected are those seen from outside, so a is listed as Last. The default export is
  // left out, while the same b counts under its other name.
  const code = `const a = 1, b = 2;
export const Zebra = 1, Ant = 2;
export function Made() {}
export { a as Last, b as default, b as 'A name' };`;
  expect(namedExportOrder(parseAst(code))).toEqual(['Zebra', 'Ant', 'Made', 'Last', 'A name']);
});

test("lends the settings of Storybook what they have there, and says why they can't be read", async () => {
  // With type module, each main.js is an ES module, in which Node.js provides no require. The fine
  // one can only load if reading it supplies a global one for that time.
  const library = await freshProject({
    'package.json': { type: 'module' },
    'ui/a.css': '',
    // As Vite 5 to 7 compile a plain call.
    'fine/main.js': 'const found = globalThis.require.resolve("../ui/a.css"); export default { stories: [found] };',
    'broken/main.js': 'throw new Error("No network today"); export default {};',
  });
  const read = (folder: string) => readStorybookMain({ command: 'serve', mode: 'development' }, library.at(folder));
  expect((await read('fine')).settings).toEqual({ stories: [library.at('ui/a.css')] });
  // A main file that throws doesn't make the reading fail: the settings are empty and the error
  // comes along as the fault.
  expect(await read('broken')).toMatchObject({ settings: {}, fault: { message: 'No network today' } });
  // The global require must be gone after the reading that worked and also after the one that
  // threw.
  expect(globalThis).not.toHaveProperty('require');
});

test('reads what Storybook serves beside the stories, as people write it', async () => {
  const library = await freshProject({ 'brand/dot.svg': '', 'public/a.svg': '' });
  // A plain folder is served at the root, a target gets a leading slash and loses its trailing
  // one, and a single file keeps its own name. The last entry doesn't exist and is skipped, so
  // five entries give four.
  const entries = ['../public', '../brand:/img/', { from: '../brand', to: 'logos' }, '../brand/dot.svg', '../gone'];
  expect(staticEntries(entries, library.at('.storybook'))).toEqual([
    { path: library.at('public'), address: '' },
    { path: library.at('brand'), address: '/img' },
    { path: library.at('brand'), address: '/logos' },
    { path: library.at('brand/dot.svg'), address: '/dot.svg' },
  ]);
});

test.each(['package', 'folder'])('loads the preset of the framework that Storybook names by its %s', async (named) => {
  const library = await freshProject({
    'kit/package.json': { name: 'kit', exports: { './preset': { require: './preset.cjs' } } },
    'kit/preset.cjs': 'module.exports = { viteFinal: (config) => ({ ...config, base: "/kit/" }) };',
  });
  // The test doesn't put kit into node_modules. Node.js also resolves a package's own name from a
  // file inside it if its package.json has exports, and the last argument below is such a file.
  const name = named === 'folder' ? library.at('kit') : 'kit';
  const options = { frameworkPackage: 'other', storybookConfigDir: library.at('.storybook') };
  const loading = withStorybookSettings({ mode: 'x' }, { framework: { name } }, options, library.at('kit/preset.cjs'));
  // The preset's viteFinal adds the base to the configuration it is given, so the mode has to
  // survive. The base also shows that the framework named in the settings was loaded, not the one
  // in the options.
  expect(await loading).toEqual({ mode: 'x', base: '/kit/' });
});
