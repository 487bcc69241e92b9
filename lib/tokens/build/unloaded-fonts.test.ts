/*
 * Checks which font families are reported as not loaded, first from token values and font
 * configuration alone, then against a library's files on disk. The table passes no libraries, so
 * its results depend on names, imports and faces only.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { findUnloadedFonts } from './unloaded-fonts.ts';

const face = (family: string) => ({ family, sources: [{ path: 'fonts/a.woff2' }] });
/**
 * The host is made up; only the query of the address decides which families count as loaded.
 */
const hosted = (url: string) => ({ imports: [{ url: `https://fonts.test/${url}` }], faces: [] });
const NONE = { imports: [], faces: [] };

it.each<[string, unknown, Parameters<typeof findUnloadedFonts>[1], string[]]>([
  ['the first name of a stack', 'Brand Sans, Other Sans, serif', NONE, ['Brand Sans']],
  ['a system font', "'Segoe UI', Brand Sans", NONE, []],
  ['a text style', { fontFamily: ['Brand Sans'], fontSize: '1rem' }, NONE, ['Brand Sans']],
  ['a reference', '{other}', NONE, ['Other Sans']],
  ['a function', 'var(--brand-font), Brand Sans', NONE, []],
  ['a local face', 'Brand Sans', { imports: [], faces: [face('brand sans')] }, []],
  ['a hosted font', 'Source Sans 3', hosted('css2?family=Lora&family=Source+Sans+3:wght@400..700'), []],
  ['one that its host spells otherwise', 'Source Sans 3', hosted('css?family=lora:400|source-sans-3:400'), []],
  ['another hosted font', 'Brand Sans', hosted('css2?family=Lora'), ['Brand Sans']],
  ['a stylesheet that names no font', 'Brand Sans', hosted('abc1234.css'), []],
])('%s', async (_, $value, config, missing) => {
  // The second token gives the reference row something to resolve to. It has no type and is not
  // reported for itself, so "Other Sans" is expected in that row alone.
  const layers = new Map([['', { text: { $type: 'fontFamily', $value }, other: { $value: ['Other Sans'] } }]]);
  expect(await findUnloadedFonts(layers, config, [])).toEqual(missing);
});

it('finds fonts that a design tool exports as any text', async () => {
  const text = ($value: string) => ({ body: { $type: 'string', $value } });
  // Both tokens have the type string. The path font.family.body marks the first as a font, while
  // nothing in label.body does so for "Sale".
  const layers = new Map([['', { font: { family: text('Brand Sans') }, label: text('Sale') }]]);
  expect(await findUnloadedFonts(layers, NONE, [])).toEqual(['Brand Sans']);
});

it.each([
  ['src/styles.css', '@font-face { font-family: Brand Sans }'],
  ['package.json', '{ "dependencies": { "@fontsource/brand-sans": "5" } }'],
  ['.storybook/preview-head.html', '<link href="https://use.typekit.net/abc.css" rel="stylesheet">'],
])('says nothing where the library loads fonts by itself: %s', async (path, text) => {
  const project = await freshProject({ 'src/tokens/fonts.css': '@font-face {}' });
  const layers = new Map([['', { text: { $type: 'fontFamily', $value: 'Brand Sans' } }]]);
  expect(await findUnloadedFonts(layers, NONE, [project.root])).toEqual(['Brand Sans']);
  await project.lay({ [path]: text });
  expect(await findUnloadedFonts(layers, NONE, [project.root])).toEqual([]);
});
