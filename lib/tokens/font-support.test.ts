/*
 * Checks how a brand's fonts become a library's fonts.css and font files, and how its fonts.json
 * is read, tidied and protected. The cases lay files into a fresh project and compare what is on
 * disk afterwards. The build runs in two ways that must agree: in this process through
 * buildFontArtifacts, and as the script that writeFontBuildScript puts into the library, run in a
 * process of its own.
 */
import { mkdir, symlink } from 'node:fs/promises';
import { dirname } from 'node:path';
import { describe, expect, it, onTestFinished } from 'vitest';
import { tokenPathToCssVar } from '../../common/tokens/token-names.ts';
import { freshProject, Project } from '../../e2e/harness/project.ts';
import { heedLinksOf } from '../files/outward-links.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { runProcess } from '../process/run-process.ts';
import { buildFontArtifacts, ensureBrandFontConfig, saveFonts } from './font-support.ts';
import { writeFontBuildScript } from './library-configuration.ts';

const BRAND = 'tokens/default';
const LIBRARY = 'platforms/react/ds-lib';
const HEADER = '/* Generated from tokens/<brand>/fonts.json. */\n';
const stacks = (fontFamily: object) => ({ [`${BRAND}/primitive.tokens.json`]: { fontFamily } });
/**
 * The given fields come last, so a case can replace the family or the sources as well as add to
 * them. The default source needs a fonts/a.woff2 in the brand, or the build fails.
 */
const faceWith = (face: object) => ({ faces: [{ family: 'Brand', sources: [{ path: 'fonts/a.woff2' }], ...face }] });

const build = (project: Project, prefix = '') =>
  buildFontArtifacts(project.at(BRAND), project.at(LIBRARY), 'primitive.tokens.json', prefix);
const runScript = (project: Project, env = {}) =>
  runProcess(process.execPath, ['scripts/build-font-assets.mjs'], { cwd: project.at(LIBRARY), env });

async function builtCss(files: Record<string, string | object>): Promise<string> {
  const project = await freshProject({ [`${BRAND}/fonts/a.woff2`]: '', ...files });
  await build(project);
  return project.text(`${LIBRARY}/src/tokens/fonts.css`);
}

describe('fonts.css', () => {
  it('is the same from the studio and from the library itself', async () => {
    // The import's address gets trimmed and its quotes and comma encoded, the empty import and the
    // faces without a source or a name vanish, and the backslash in the second path turns into a
    // folder.
    const project = await freshProject({
      ...stacks({ displayHeading: { $value: ["O'Brien Sans", 'Inter'] }, IOSText: { $value: 'serif' } }),
      [`${BRAND}/fonts.json`]: {
        imports: [{ url: " https://fonts.example/a?b='c',d " }, {}],
        faces: [
          {
            family: 'Brand Sans',
            weight: 400,
            sources: [{ path: './fonts/a.woff2', format: 'woff2' }, { path: "more\\b' #1.ttf" }],
          },
          { family: 'Nothing yet' },
          { family: ' ' },
        ],
      },
      [`${BRAND}/fonts/a.woff2`]: 'A',
      [`${BRAND}/more/b' #1.ttf`]: 'B',
      [`${LIBRARY}/src/tokens/fonts/old.woff2`]: '',
    });
    const expected = `${HEADER}
@import url('https://fonts.example/a?b=%27c%27%2Cd');

@font-face {
  font-family: 'Brand Sans';
  src: url('./fonts/a.woff2') format('woff2'), url('./fonts/more/b%27 %231.ttf');
  font-weight: 400;
  font-display: swap;
}

:root {
  --ds-font-family-display-heading: 'O\\'Brien Sans', Inter;
  --ds-font-family-ios-text: serif;
}
`;
    await build(project, 'ds');
    const fromStudio = await project.text(`${LIBRARY}/src/tokens/fonts.css`);
    expect(fromStudio).toBe(expected);
    // old.woff2 is gone: writing the assets empties the fonts folder of files that the
    // configuration does not name.
    expect(await project.files(`${LIBRARY}/src/tokens`)).toEqual([
      'fonts.css',
      'fonts/a.woff2',
      "fonts/more/b' #1.ttf",
    ]);

    // Emptying the stylesheet first proves that the next match comes from the script and is no
    // leftover of the build above.
    await project.lay({ [`${LIBRARY}/src/tokens/fonts.css`]: '' });
    await writeFontBuildScript(project.at(LIBRARY), 'ds');
    await runScript(project);
    expect(await project.text(`${LIBRARY}/src/tokens/fonts.css`)).toBe(fromStudio);
    // SD_PREFIX beats the 'ds' that was written into the script, so the same properties come out
    // without it.
    await runScript(project, { SD_PREFIX: '' });
    expect(await project.text(`${LIBRARY}/src/tokens/fonts.css`)).toBe(fromStudio.replaceAll('--ds-', '--'));
  });

  it('is there when a brand has no fonts', async () => {
    // '{' is no valid JSON. It counts as no fonts, and the stylesheet still gets its header and an
    // empty :root.
    expect(await builtCss({ [`${BRAND}/fonts.json`]: '{' })).toBe(`${HEADER}\n:root {}\n`);
  });

  // A string is split at its commas, loses its own quotes and skips empty entries. Names that are
  // no plain CSS identifier get quotes: 8bit starts with a digit and A+B holds a plus, while Größe
  // may stand bare.
  it.each([
    [['Inter', 'sans-serif'], 'Inter, sans-serif'],
    ['\'Inter\', "JetBrains Mono", , -apple-system', "Inter, 'JetBrains Mono', -apple-system"],
    ['8bit, A+B, Größe', "'8bit', 'A+B', Größe"],
    ['a\\b', "'a\\\\b'"],
  ])('writes the families %j as %s', async ($value, expected) => {
    expect(await builtCss(stacks({ x: { $value } }))).toContain(`  --font-family-x: ${expected};\n`);
  });

  it('leaves out a stack that refers to another token, which variables.css has right', async () => {
    const css = await builtCss(
      stacks({ $type: 'fontFamily', base: { $value: 'Inter' }, sans: { $value: '{fontFamily.base}' } }),
    );
    expect(css).toBe(`${HEADER}\n:root {\n  --font-family-base: Inter;\n}\n`);
  });

  it("leaves out a stack that a brand replaces in another layer, so that the brand's own font shows", async () => {
    // The stacks come from the primitive document. Writing its Inter for sans would compete with
    // the Lato of the semantic layer, so sans is dropped and mono stays.
    const css = await builtCss({
      ...stacks({ sans: { $value: 'Inter' }, mono: { $value: 'monospace' } }),
      [`${BRAND}/semantic.tokens.json`]: { fontFamily: { $type: 'fontFamily', sans: { $value: 'Lato' } } },
    });
    expect(css).toBe(`${HEADER}\n:root {\n  --font-family-mono: monospace;\n}\n`);
  });

  it('holds no rules that come in through a value', async () => {
    const weight = '400; } body { display: none';
    const css = await builtCss({ [`${BRAND}/fonts.json`]: faceWith({ weight, display: weight, family: "a'; }\n" }) });
    // The bad weight is dropped with its whole line, the bad display falls back to swap, and the
    // family stays inside its quotes: the quote in it is escaped and the line break removed.
    expect(css).toContain("font-family: 'a\\'; }';\n  src: url('./fonts/a.woff2');\n  font-display: swap;");
  });

  it('names its properties as everything else does', async () => {
    const keys = ['displayHeading', 'IOSText', '2xl', 'Brand Sans / Text', 'größe', '$root'];
    const css = await builtCss(stacks(Object.fromEntries(keys.map((key) => [key, { $value: 'serif' }]))));
    expect(css.match(/--[^:]+/g)).toEqual(keys.map((key) => tokenPathToCssVar(`fontFamily.${key}`)));
  });
});

describe('font files', () => {
  // default-old starts with the name of the brand's folder, so comparing the bare beginnings of
  // the two paths would take it for a part of the brand.
  it.each([
    ['../default-old/a.woff2', 'Font source path escapes brand directory: ../default-old/a.woff2'],
    ['fonts/gone.woff2', 'Missing font source: fonts/gone.woff2'],
  ])('refuse the source %s and leave the last build as it is', async (path, message) => {
    // The good source comes first: if files were copied as they are checked, a.woff2 would already
    // lie in the library when the second one fails.
    const project = await freshProject({
      'tokens/default-old/a.woff2': '',
      [`${BRAND}/fonts/a.woff2`]: '',
      [`${BRAND}/fonts.json`]: faceWith({ sources: [{ path: 'fonts/a.woff2' }, { path }] }),
      [`${LIBRARY}/src/tokens/fonts/old.woff2`]: '',
    });
    await expect(build(project)).rejects.toThrow(message);
    await writeFontBuildScript(project.at(LIBRARY), '');
    await expect(runScript(project)).rejects.toMatchObject({ code: 1 });
    expect(await project.files(`${LIBRARY}/src`)).toEqual(['tokens/fonts/old.woff2']);
  });

  it('cannot land on another stylesheet', async () => {
    // The path begins with fonts/ but resolves to variables.css in the brand. Joined as it stands
    // to the library's stylesheets, it would overwrite the one there.
    const project = await freshProject({
      [`${BRAND}/variables.css`]: 'font',
      [`${BRAND}/fonts.json`]: faceWith({ sources: [{ path: 'fonts/../variables.css' }] }),
      [`${LIBRARY}/src/tokens/variables.css`]: 'tokens',
    });
    await build(project);
    expect(await project.text(`${LIBRARY}/src/tokens/variables.css`)).toBe('tokens');
    expect(await project.text(`${LIBRARY}/src/tokens/fonts/variables.css`)).toBe('font');
  });
});

it.each([
  ['nothing is removed where the fonts of a copied folder lead', `${LIBRARY}/src/tokens/fonts`, 'documents'],
  ['no file of the user becomes a font', `${BRAND}/fonts/a.woff2`, 'documents/letter'],
])('%s', async (_, link, target) => {
  // The project is the subfolder 'copied', so that documents lies outside its root, yet where the
  // test can still look at it.
  const home = await freshProject({ 'documents/letter': 'mine', 'copied/corvalen.yml': '' });
  const project = new Project(home.at('copied'));
  // The setting outlives a test, so it is undone when this one ends, also when it fails.
  onTestFinished(() => heedLinksOf(() => null));
  heedLinksOf(() => project.root);
  await project.lay({ [`${BRAND}/fonts.json`]: faceWith({}), [`${BRAND}/fonts/b.woff2`]: '' });
  await mkdir(dirname(project.at(link)), { recursive: true });
  await symlink(home.at(target), project.at(link));
  // With the fonts folder as the link, a real a.woff2 rules out a missing source as the reason for
  // the failure. In the other case the link itself stands at that path.
  if (!link.endsWith('a.woff2')) await project.lay({ [`${BRAND}/fonts/a.woff2`]: '' });
  await expect(build(project)).rejects.toThrow('is a link that leads out of the project');
  expect(await home.files('documents')).toEqual(['letter']);
});

describe('fonts.json', () => {
  const read = (project: Project) => ensureBrandFontConfig(project.at(BRAND), resolveTokenLayout(project.root));

  it('is created when missing and put in order when untidy, without a shared palette', async () => {
    const project = await freshProject({ [`${BRAND}/semantic.tokens.json`]: {} });
    expect(await read(project)).toEqual({ imports: [], faces: [] });
    expect(await project.json(`${BRAND}/fonts.json`)).toEqual({ imports: [], faces: [] });

    // The family is trimmed, the number turns into text, and the empty style and the empty face
    // go. A face without sources is kept here, though fonts.css has no rule for it.
    await project.lay({ [`${BRAND}/fonts.json`]: { faces: [{ family: ' A ', weight: 400, style: '' }, {}] } });
    const normal = { imports: [], faces: [{ family: 'A', weight: '400', sources: [] }] };
    expect(await read(project)).toEqual(normal);
    expect(await project.json(`${BRAND}/fonts.json`)).toEqual(normal);
  });

  // Broken JSON and an object with neither imports nor faces are both left alone: reading answers
  // no fonts, and saving fails rather than replace the owner's text.
  it.each([
    ['{"imports": [', 'not valid JSON'],
    ['{"font": {"sans": {"value": "Inter"}}}', 'something else'],
  ])('is kept while it holds %s, also from being written', async (text, refusal) => {
    const project = await freshProject({ [`${BRAND}/fonts.json`]: text });
    expect(await read(project)).toEqual({ imports: [], faces: [] });
    await expect(saveFonts(project.root, { imports: [], faces: [] })).rejects.toThrow(refusal);
    expect(await project.text(`${BRAND}/fonts.json`)).toBe(text);
  });

  // Three reasons not to write: the layout is the host's, the configuration has a fault, or the
  // brand's folder does not exist.
  it.each([
    ['a host repository', { 'corvalen.yml': 'tokens: { dir: tokens }', [`${BRAND}/a.json`]: {} }],
    ['a project whose configuration is broken', { 'corvalen.yml': 'tokens: {', [`${BRAND}/a.json`]: {} }],
    ['a folder without tokens', { 'corvalen.yml': '' }],
  ])('is not put into %s', async (_, files) => {
    const project = await freshProject(files);
    expect(await read(project)).toEqual({ imports: [], faces: [] });
    expect(await project.files()).toEqual(Object.keys(files).sort());
  });
});
