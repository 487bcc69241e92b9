/*
 * Builds design tokens into CSS with real Style Dictionary runs and checks the stylesheets, as
 * text and as a Chromium page computes them. The tests that use projectWith lay their project
 * below one shared folder, build it over the app's bridge, through the build functions or by a
 * command in the library, and read the result back with variables. Where the look matters more
 * than the wording, that CSS goes on to computedIn, which reports it for each system preference
 * and each chosen theme. The folders and the browser connection are set up once in beforeAll and
 * shared, so the tests keep their changes inside their own project.
 */
import { cp, mkdtemp, readFile, rm, stat, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, onTestFinished, test, vi } from 'vitest';
import { tokenPathToCssVar } from '../common/tokens/token-names.ts';
import { flattenTokens } from '../common/tokens/token-tree.ts';
import { execNode, execNpm, execNpx } from '../lib/process/spawn-utils.ts';
import { resolveTemplatePath } from '../lib/settings/template-path.ts';
import { brokenReferences } from '../lib/tokens/broken-references.ts';
import { buildImportProposal } from '../lib/tokens/import-proposal.ts';
import { writeFontBuildScript, writeStyleDictionaryConfig } from '../lib/tokens/library-configuration.ts';
import { rebuildTokensAllPlatforms, runStyleDictionaryBuild } from '../lib/tokens/token-build.ts';
import { readTokenLayers } from '../lib/tokens/token-documents.ts';
import { writeCorvalenConfig } from '../lib/tokens/write-config.ts';
import { startForTest } from './harness/application.ts';
import { freshProject, type Project } from './harness/project.ts';
import { putUnderGit } from './harness/repository.ts';
import { sharedProject } from './harness/shared-project.ts';

/** Every library in a project below it finds the Style Dictionary of the shared one. */
let workshop: string;
/** Token trees of known design systems. */
let published: string;
/**
 * Connected to, not launched: the endpoint is provided by the Vitest run, and closing it at the
 * end drops this connection.
 */
let browser: Browser;

// The shared project has to exist first, because the link below points into its library. The long
// timeout leaves room for an npm install.
beforeAll(async () => {
  const { project } = await sharedProject();
  workshop = await mkdtemp(join(tmpdir(), 'corvalen-workshop-'));
  // Node looks for packages in the node_modules of each parent folder, so one link here serves the
  // libraries of projects laid below the workshop, without an install for each.
  await symlink(project.at('platforms/react/ds-lib/node_modules'), join(workshop, 'node_modules'));
  published = await mkdtemp(join(tmpdir(), 'corvalen-published-'));
  // The exact version keeps the token trees the same from run to run; the test of published
  // systems depends on their folder names and contents.
  await execNpm(['install', 'dtcg-examples@1.1.3', '--no-audit', '--no-fund'], { cwd: published });
  browser = await chromium.connect(inject('browserEndpoint'));
}, 180_000);
afterAll(async () => {
  await browser.close();
  // Removing the workshop recursively deletes the link in it, not the folder that the link points
  // to, so the shared project keeps its packages.
  for (const folder of [workshop, published]) await rm(folder, { recursive: true, force: true });
});

const TOKENS = {
  'tokens/default/primitive.tokens.json': {
    $schema: 'https://example.org/a',
    color: {
      $type: 'color',
      blue: { 30: { $value: '#93b4ff' }, 60: { $value: '#2563eb' } },
      red: { $value: '#dc2626' },
    },
    size: { $type: 'dimension', none: { $value: '0px' }, body: { $value: { value: 1.5, unit: 'rem' } } },
    leading: { $type: 'number', body: { $value: 1.5 } },
  },
  'tokens/default/semantic.tokens.json': {
    $schema: 'https://example.org/b',
    color: { primary: { $value: '{color.blue.60}', $description: 'Buttons */ links' } },
    // Resolved values that are part of others: "0px" in "10px", "1.5" in "1.5rem".
    shadow: {
      $type: 'shadow',
      card: {
        $value: { color: '{color.primary}', offsetX: '10px', offsetY: '{size.none}', blur: '4px', spread: '0px' },
      },
    },
    text: {
      $type: 'typography',
      body: { $value: { lineHeight: '{leading.body}', fontSize: '{size.body}', fontWeight: 400, fontFamily: 'serif' } },
    },
  },
  'tokens/default/component.tokens.json': { button: { IOSBackground: { $value: '{color.primary}' } } },
};

/**
 * Lays out a project with a library for each platform, the first platform being the active one.
 * The given files are spread last, so a file at the same path replaces the default one whole;
 * nothing is merged inside it. A test that swaps the primitive layer must therefore also replace
 * the layers that refer to it.
 */
async function projectWith(files: Record<string, string | object>, platforms = ['react']): Promise<Project> {
  const libraries = platforms.map((id) => `platforms/${id}/ds-lib`);
  const project = await freshProject(
    {
      'platforms/platforms.json': { active: platforms[0], platforms },
      ...Object.fromEntries(libraries.map((library) => [`${library}/package.json`, { type: 'module' }])),
      ...TOKENS,
      ...files,
    },
    workshop,
  );
  // The prefix "baked" is written into the configuration on purpose. A build by the app passes its
  // own prefix, so "--baked-" in its output would show that the configuration's prefix had won.
  for (const library of libraries) await writeStyleDictionaryConfig(project.at(library), 'baked');
  return project;
}

/**
 * Reads a built stylesheet. The default name is the one that holds all modes together;
 * "variables.dark" reads the file of a single mode.
 */
const variables = (project: Project, platform = 'react', name = 'variables') =>
  project.text(`platforms/${platform}/ds-lib/src/tokens/${name}.css`);

/** What a browser makes of a stylesheet for each system preference and each choice on the root element. */
async function computedIn(css: string, declarations: Record<string, string>) {
  // A new page for each call, so neither a theme nor an emulated preference is carried over from
  // an earlier stylesheet.
  const probe = await browser.newPage();
  const style = Object.entries(declarations).map(([name, value]) => `${name}: ${value}`);
  // The declarations end up inside a double-quoted attribute, so a value passed in must not
  // contain a double quote itself.
  await probe.setContent(`<!doctype html><style>${css}</style><p style="${style.join(';')}">`);
  const look = async (colorScheme: 'light' | 'dark', theme: string) => {
    await probe.emulateMedia({ colorScheme });
    // The function runs inside the page and can't see variables of the test, so the theme and the
    // property names travel as arguments.
    return probe.evaluate(
      ([theme, names]) => {
        // The four looks share one page. Clearing the attribute first makes an empty theme mean
        // "nothing chosen", whichever look ran before.
        document.documentElement.removeAttribute('data-theme');
        if (theme) document.documentElement.setAttribute('data-theme', theme as string);
        const computed = getComputedStyle(document.querySelector('p') as Element);
        // The values are joined in the order in which the declarations were given, so an expected
        // string such as "16px | rgb(0, 0, 0)" depends on that order.
        return (names as string[]).map((name) => computed.getPropertyValue(name)).join(' | ');
      },
      [theme, Object.keys(declarations)],
    );
  };
  // One after the other, since each look changes the state of the same page. The last two set the
  // system preference against the choice, to show that the choice wins.
  const seen = {
    light: await look('light', ''),
    dark: await look('dark', ''),
    darkChosen: await look('light', 'dark'),
    lightChosen: await look('dark', 'light'),
  };
  await probe.close();
  return seen;
}

// Follows one edit the whole way: written over the bridge, built for two libraries, compared as
// text, computed in the browser, read back over the bridge, and then replaced by another brand.
test('edits over the bridge reach the browser in every brand, library and mode', async () => {
  const project = await projectWith(
    {
      'corvalen.yml': 'tokens: { cssPrefix: ds, modes: { contexts: [light, dark] } }',
      'tokens/brands.json': { active: 'default', brands: ['default', 'acme'] },
      'tokens/acme/semantic.tokens.json': { color: { primary: { $value: '{color.red}' } } },
      'AGENTS.md': '<!-- corvalen:consumer-guidance:start -->\n<!-- corvalen:consumer-guidance:end -->\n',
    },
    ['react', 'vue'],
  );
  const { page } = await startForTest({ projectRoot: project.root });
  // Without the bridge the optional call gives undefined. The write below isn't checked by itself;
  // it shows in the stylesheet that is compared later.
  const invoke = (name: string, argument?: object) =>
    page.evaluate(([name, argument]) => window.loomDesk?.invoke(name as string, argument), [name, argument] as const);

  // The overlay holds just the one token that differs in dark mode. It stays a reference, and the
  // stylesheet is expected to keep it as var().
  const content = { color: { primary: { $value: '{color.blue.30}' } } };
  await invoke('writeTokenLayer', { layer: 'semantic', content, mode: 'dark' });
  expect(await invoke('rebuildTokens')).toEqual({ ok: true });
  // The file was laid with nothing but its two markers, so this line can only come from the calls
  // above.
  expect(await project.text('AGENTS.md')).toContain('- dark: `<html data-theme="dark">`');
  const css = await variables(project, 'vue');
  expect(css).toContain('\n  --ds-color-primary: var(--ds-color-blue-60);');
  const declaration = '--ds-color-primary: var(--ds-color-blue-30); /** Buttons * / links */';
  // Compares everything from the first color-scheme rule to the end of the file. Were that rule
  // absent, indexOf would give -1, the slice would be one character long, and the comparison would
  // fail. The dark declaration stands twice: once for a chosen theme and once for the system
  // preference, the latter only while no theme is chosen.
  expect(css.slice(css.indexOf(':root {\n  color-scheme'))).toBe(`:root {
  color-scheme: light dark;
}

[data-theme='light'] {
  color-scheme: light;
}

/* Mode: dark */
[data-theme='dark'] {
  color-scheme: dark;
  ${declaration}
}

@media (prefers-color-scheme: dark) {
  :root:not([data-theme]) {
    ${declaration}
  }
}
`);
  expect(await variables(project, 'vue', 'variables.dark')).toContain(declaration);

  // Custom properties are looked at through real ones, because only there does the browser have to
  // accept the value as a background, a shadow or a font.
  const used = {
    'background-color': 'var(--ds-button-ios-background)',
    'box-shadow': 'var(--ds-shadow-card)',
    font: 'var(--ds-text-body)',
  };
  // 1.5rem of the default 16px gives 24px, and the line height of 1.5 times 24px gives 36px. The
  // weight of 400 is the normal one, so the computed shorthand drops it.
  const font = '24px / 36px serif';
  // #2563eb is 37, 99, 235 and #93b4ff, the dark value, is 147, 180, 255. The shadow takes its
  // colour through color.primary, so it has to change with the mode although the overlay doesn't
  // mention it.
  const light = `rgb(37, 99, 235) | rgb(37, 99, 235) 10px 0px 4px 0px | ${font}`;
  const dark = `rgb(147, 180, 255) | rgb(147, 180, 255) 10px 0px 4px 0px | ${font}`;
  expect(await computedIn(css, used)).toEqual({ light, dark, darkChosen: dark, lightChosen: light });

  // The overlay comes back with its reference unresolved, just as it was written, while the
  // variable names carry the project's prefix.
  expect(await invoke('readTokenFiles')).toMatchObject({
    overlays: { dark: { semantic: content } },
    cssVariables: expect.arrayContaining(['--ds-button-ios-background']),
    fonts: { imports: [], faces: [] },
  });
  // No rebuild is asked for after the switch, so the stylesheets read below have to come from the
  // switch itself.
  expect(await invoke('switchBrand', { name: 'acme' })).toEqual({ ok: true });
  expect(await invoke('listBrands')).toEqual({ active: 'acme', brands: ['default', 'acme'], locked: false });
  // The dark overlay was written while the default brand was active. In acme, all four looks must
  // show its own red, #dc2626, which is 220, 38, 38.
  for (const platform of ['react', 'vue']) {
    expect(
      Object.values(await computedIn(await variables(project, platform), { color: 'var(--ds-color-primary)' })),
    ).toEqual(Array(4).fill('rgb(220, 38, 38)'));
  }
});

// Runs the templates as they are delivered instead of the small layers above, so a change to a
// template's token names or palette can fail here.
test('the starter button looks as its palette does, and follows the colours that a designer changes', async () => {
  const template = async (path: string) => JSON.parse(await readFile(resolveTemplatePath(path), 'utf8'));
  const semantic = await template('tokens/default/semantic.tokens.json');
  const project = await projectWith({
    'tokens/default/primitive.tokens.json': await template('tokens/default/primitive.tokens.json'),
    'tokens/default/semantic.tokens.json': semantic,
    'tokens/default/component.tokens.json': await template('components/react/Button/tokens.json'),
  });
  const groups = ['button', 'button-variant-primary'];
  // Maps each variable of the button to the palette colour it should show. The two groups give
  // five entries each and two more follow, twelve in all.
  const former = {
    ...Object.fromEntries(
      groups.flatMap((group) => [
        [`${group}-bg`, 'brand-blue-60'],
        [`${group}-bg-hover`, 'brand-blue-70'],
        [`${group}-bg-active`, 'brand-blue-80'],
        [`${group}-color`, 'neutral-white'],
        [`${group}-icon-color`, 'neutral-white'],
      ]),
    ),
    'button-border-color': 'brand-blue-60',
    'button-variant-danger-bg-active': 'red-900',
  };
  // Puts all the colours into one gradient, so a single look resolves the whole list in order. A
  // name that doesn't resolve makes the entire gradient invalid rather than one entry of it.
  const colorsOf = async (names: string[]) => {
    const list = names.map((name) => `var(--${name})`).join();
    return (await computedIn(await variables(project), { 'background-image': `linear-gradient(${list})` })).light;
  };
  await rebuildTokensAllPlatforms(project.root);
  const palette = Object.values(former).map((name) => `color-${name}`);
  // Keys and values come from the same object and so in the same order, which lets the two
  // gradients be compared as plain strings.
  expect(await colorsOf(Object.keys(former))).toBe(await colorsOf(palette));
  // Changes the parsed layer in place and lays it again. The palette stays untouched, so the
  // button follows only if its tokens go through the semantic colours; #123456 is 18, 52, 86.
  for (const token of Object.values(semantic.color)) Object.assign(token as object, { $value: '#123456' });
  await project.lay({ 'tokens/default/semantic.tokens.json': semantic });
  await rebuildTokensAllPlatforms(project.root);
  expect(await colorsOf(Object.keys(former))).toBe(
    `linear-gradient(${palette.map(() => 'rgb(18, 52, 86)').join(', ')})`,
  );
});

test('a commit takes along the stylesheets of what was only saved', async () => {
  const project = await projectWith({});
  const { run } = await putUnderGit(project);
  const { page } = await startForTest({ projectRoot: project.root });
  const invoke = (name: string, argument: object) =>
    page.evaluate(([name, argument]) => window.loomDesk?.invoke(name as string, argument), [name, argument] as const);
  // Saves the layer without a rebuild, so the stylesheet on disk is out of date when the commit is
  // asked for.
  await invoke('writeTokenLayer', { layer: 'semantic', content: { color: { primary: { $value: '{color.red}' } } } });
  expect(await invoke('gitCommit', { message: 'Red' })).toMatchObject({ ok: true });
  // Reads the file out of the commit, not from the working folder, where a stylesheet that was
  // rebuilt but not committed would look the same.
  expect(await run('show', 'HEAD:platforms/react/ds-lib/src/tokens/variables.css')).toContain(
    '--color-primary: var(--color-red)',
  );
});

test('a library is told where the tokens lie and which prefix holds, even none', async () => {
  const project = await projectWith({
    'platforms/react/ds-lib/told.js': `import { writeFileSync } from 'node:fs';
      const { SD_BRAND_DIR, SD_PREFIX, SD_MODE = 'none' } = process.env;
      writeFileSync('told.json', JSON.stringify([SD_BRAND_DIR, SD_PREFIX, SD_MODE, ...process.argv.slice(2)]));`,
  });
  const config = 'platforms/react/ds-lib/style-dictionary.config.js';
  // Style Dictionary loads the configuration, and the import in its first line runs told.js within
  // that same process. So what it records is the environment and arguments of the real build.
  await project.lay({ [config]: `import './told.js';\n${await project.text(config)}` });
  await runStyleDictionaryBuild(project.root);
  // JSON turns an undefined array entry into null, so a prefix that wasn't passed at all would
  // differ from the one expected here. SD_MODE has a default of its own, which shows that it is
  // unset when no modes are configured.
  expect(await project.json('platforms/react/ds-lib/told.json')).toEqual([
    '../../../tokens/default',
    '',
    'none',
    ...['build', '-c', 'style-dictionary.config.js', '--verbose'],
  ]);
  expect(await variables(project)).toContain('\n  --color-primary: var(--color-blue-60);');

  await runStyleDictionaryBuild(project.root, 'acme');
  // With a brand named, the library is pointed to a folder below tokens/.build instead of the
  // source folder.
  expect((await project.json('platforms/react/ds-lib/told.json'))[0]).toBe('../../../tokens/.build/acme');

  // By hand, as `npm run build:tokens` does it.
  await execNpx(['style-dictionary', 'build', '-c', 'style-dictionary.config.js'], {
    cwd: project.at('platforms/react/ds-lib'),
  });
  // Run by hand, nothing passes a prefix, so the "baked" one from projectWith holds.
  expect(await variables(project)).toContain('\n  --baked-color-primary: var(--baked-color-blue-60);');
});

test("a brand's value replaces the shared one at the same path, whatever the layers are called", async () => {
  const project = await projectWith({
    'corvalen.yml': 'tokens: { dir: design }',
    'design/resolver.json': {
      sets: { foundation: { sources: ['base.json'] } },
      modifiers: { brand: { contexts: { acme: ['acme.json'], globex: ['globex.json'] } } },
    },
    'design/base.json': {
      accent: { $value: '#0000ff' },
      font: { $type: 'fontFamily', body: { $value: ['Open Sans', 'Arial', 'sans-serif'] } },
    },
    'design/acme.json': { accent: { $value: '#ff0000' }, font: { body: { $value: ['Noto Serif', 'serif'] } } },
    'design/globex.json': {},
  });
  // The font list is replaced as a whole. Merged by position, the three shared names and the two
  // of acme would leave "sans-serif" at the end. A name with a space gets quotes, a single word
  // doesn't.
  await rebuildTokensAllPlatforms(project.root, 'acme');
  expect(await variables(project)).toContain("  --accent: #ff0000;\n  --font-body: 'Noto Serif', serif;\n");
  // globex overrides nothing, so the shared values must return, with no trace of the acme build
  // that came before.
  await rebuildTokensAllPlatforms(project.root, 'globex');
  expect(await variables(project)).toContain("  --accent: #0000ff;\n  --font-body: 'Open Sans', Arial, sans-serif;\n");
});

test('an open page never meets a half-written stylesheet, nor a new one that says the same', async () => {
  const project = await projectWith({
    'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
    'tokens/default/semantic.dark.tokens.json': { color: { primary: { $value: '{color.red}' } } },
  });
  const library = project.at('platforms/react/ds-lib');
  // Replaces the configuration from projectWith. With "baked" still in it, a build by hand would
  // write other names than the app's build, and the file would rightly be replaced even without an
  // edit.
  await writeStyleDictionaryConfig(library, '');
  await writeFontBuildScript(library, '');
  // Two ways to the same files. By hand the font stylesheet is a step of its own, while the app's
  // build is expected to write both.
  const builds = {
    studio: () => runStyleDictionaryBuild(project.root),
    library: async () => {
      await execNpx(['style-dictionary', 'build', '-c', 'style-dictionary.config.js'], { cwd: library });
      await execNode(['scripts/build-font-assets.mjs'], { cwd: library });
    },
  };
  /** A file that is written over keeps its number; one that takes its place has another. */
  const numbers = async () =>
    Promise.all(
      ['variables.css', 'fonts.css'].map(async (name) => (await stat(join(library, 'src/tokens', name))).ino),
    );
  // Both files must exist before their numbers can be read for the first time.
  await builds.studio();
  // The second round starts from files that the first way has written, so the two ways must also
  // agree on the text: the library's build has to leave the app's output alone.
  for (const [name, build] of Object.entries(builds)) {
    const before = await numbers();
    await build();
    // An equal number alone would also fit a file that was written over in place. The edit below
    // rules that out, since changed content has to arrive under a new number.
    expect(await numbers(), name).toEqual(before);
    // Each round sets the font to its own name, "studio" and then "library", so the content
    // differs from what the round before left.
    await project.lay({
      'tokens/default/primitive.tokens.json': {
        ...TOKENS['tokens/default/primitive.tokens.json'],
        fontFamily: { body: { $value: name } },
      },
    });
    await build();
    const after = await numbers();
    expect(
      after.map((number, index) => number === before[index]),
      name,
    ).toEqual([false, false]);
    expect(await variables(project)).toContain(`--font-family-body: ${name};`);
    expect(await variables(project)).toContain("[data-theme='dark']");
  }
  // The complete list of files, so a temporary one left behind by replacing would fail here.
  expect(await project.files('platforms/react/ds-lib/src')).toEqual(
    ['fonts.css', 'variables.css', 'variables.dark.css'].map((name) => `tokens/${name}`),
  );
});

test('what design tools export becomes what CSS knows', async () => {
  // Sizes come here as bare numbers and strings. In a shadow they are read as pixels: y of 4
  // becomes 4px and blur of "8" becomes 8px, while 0 stays as it is.
  const shadow = { x: '0', y: 4, blur: '8', spread: '-1', color: '{color.red}', type: 'dropShadow' };
  const curve = { x1: 0.4, y1: 0, x2: 0.2, y2: 1 };
  const stops = [
    { position: 0, color: '{color.red}' },
    { position: 1, color: '#ffffff' },
  ];
  // Each row becomes one token, and the third entry is its exact CSS. For "title", Semi Bold
  // becomes 600, and 16 and 24 become 16px/24px. References stay var() one step at a time, so
  // heavy points to bold and not on to strong. Arithmetic is wrapped in calc(), but "1s, 2s" is a
  // list and must pass unchanged.
  const tokens: Record<string, [type: string, value: unknown, css: string]> = {
    card: ['boxShadow', shadow, '0 4px 8px -1px var(--color-red)'],
    inner: [
      'boxShadow',
      [shadow, { ...shadow, type: 'innerShadow' }],
      '0 4px 8px -1px var(--color-red), inset 0 4px 8px -1px var(--color-red)',
    ],
    glow: [
      'custom-shadow',
      { shadowType: 'innerShadow', radius: 10, color: '#000', offsetX: 0, offsetY: 2, spread: 0 },
      'inset 0 2px 10px 0 #000',
    ],
    ease: ['other', curve, 'cubic-bezier(0.4, 0, 0.2, 1)'],
    fade: [
      'custom-transition',
      { duration: { value: 200, unit: 'ms' }, easingFunction: curve },
      '200ms cubic-bezier(0.4, 0, 0.2, 1)',
    ],
    sky: [
      'custom-gradient',
      { gradientType: 'linear', rotation: 90, stops },
      'linear-gradient(90deg, var(--color-red) 0%, #ffffff 100%)',
    ],
    sun: ['gradient', { gradientType: 'radial', stops }, 'radial-gradient(var(--color-red) 0%, #ffffff 100%)'],
    low: [
      'boxShadow',
      { ...shadow, y: '({size.body} + 2px) * 2' },
      '0 calc((var(--size-body) + 2px) * 2) 8px -1px var(--color-red)',
    ],
    title: [
      'typography',
      { fontFamily: 'Open Sans', fontWeight: 'Semi Bold', fontSize: '16', lineHeight: '24', textCase: 'none' },
      "600 16px/24px 'Open Sans'",
    ],
    strong: ['fontWeights', 'Extra Bold', '800'],
    bold: ['fontWeights', '{strong}', 'var(--strong)'],
    heavy: ['fontWeights', '{bold}', 'var(--bold)'],
    demi: ['fontWeight', 'demi-bold', '600'],
    half: ['sizing', '{size.body} * 0.5', 'calc(var(--size-body) * 0.5)'],
    double: ['number', '{leading.body}*2', 'calc(var(--leading-body)*2)'],
    link: ['color', '{ color.red }', 'var(--color-red)'],
    times: ['duration', '1s, 2s', '1s, 2s'],
    face: ['fontFamily', 'Open Sans (Bold)', "'Open Sans (Bold)'"],
    fluid: ['dimension', 'auto', 'auto'],
  };
  const project = await projectWith({
    'tokens/default/component.tokens.json': {
      ...Object.fromEntries(Object.entries(tokens).map(([name, [$type, $value]]) => [name, { $type, $value }])),
      // As Style Dictionary itself writes its tokens.
      edited: { $type: 'color', $value: '#ff0000', original: { $value: '#0000ff' }, name: 'other', path: ['x'] },
      gap: { $type: 'spacing', $value: '16' },
      wide: { $type: 'dimension', $value: 16 },
      none: { $type: 'dimension', $value: 0 },
    },
  });
  // gap and wide are named because a bare 16 is no length in CSS. The token with 0 is absent from
  // the list, since zero needs no unit.
  expect((await rebuildTokensAllPlatforms(project.root)).warning).toBe(
    [
      'Warning: sizes have no unit, such as px or rem. Add it to these tokens:',
      '  gap, written as 16',
      '  wide, written as 16',
    ].join('\n'),
  );
  const css = await variables(project);
  // The leading spaces, the semicolon and the line break are part of the match, so a value with
  // something added before or after it doesn't pass.
  for (const [name, [, , value]] of Object.entries(tokens)) expect(css).toContain(`  --${name}: ${value};\n`);
  // The token brings along an original value, a name and a path. Its $value and its place in the
  // tree must count, not those: not #0000ff, and not "other".
  expect(css).toContain('  --edited: #ff0000;\n');
});

test('colours of which a published system keeps only the channels reach its stylesheets as they stand', async () => {
  // From @onfido/castor-tokens 1.0.0, whose stylesheets say "rgba(var(--color-border-action))".
  const color = {
    $type: 'color',
    neutral: { 900: { $value: '30, 30, 36' }, white: { $value: '255, 255, 255' } },
    primary: { 500: { $value: '54, 64, 245' } },
    border: { action: { $value: '{color.primary.500}, 1' } },
    background: { disabled: { $value: '{color.neutral.900}, 0.1' } },
  };
  // The other two layers are emptied because the default ones refer to color.blue.60 and others
  // that this primitive layer doesn't have.
  const project = await projectWith({
    'tokens/default/primitive.tokens.json': { color },
    'tokens/default/semantic.tokens.json': {},
    'tokens/default/component.tokens.json': {},
  });
  expect((await rebuildTokensAllPlatforms(project.root)).warning).toBe(null);
  // The channels only make a colour once the page puts them into rgba(). The border arrives as
  // "54, 64, 245, 1" and is opaque; the disabled background brings its 0.1 along; the last one
  // gets its 50% from the page.
  const { light } = await computedIn(await variables(project), {
    color: 'rgba(var(--color-border-action))',
    'background-color': 'rgba(var(--color-background-disabled))',
    'border-left-color': 'rgba(var(--color-primary-500), 50%)',
  });
  expect(light).toBe('rgb(54, 64, 245) | rgba(30, 30, 36, 0.1) | rgba(54, 64, 245, 0.5)');
});

test('values of several parts are written whole, without a type too, or left out by name', async () => {
  const shadow = { color: '#000', offsetX: '1px', offsetY: '2px', blur: { value: 3, unit: 'px' } };
  const project = await projectWith({
    'tokens/default/component.tokens.json': {
      shadows: { $value: [shadow, { ...shadow, inset: true }] },
      gap: { $value: { value: 4, unit: 'px' } },
      fade: { $type: 'transition', $value: { duration: { value: 1, unit: 's' }, timingFunction: [0, 0, 1, 1] } },
      moves: {
        $type: 'transition',
        $value: [
          { duration: '1s', timingFunction: 'ease' },
          { duration: '2s', timingFunction: 'ease', delay: '1s' },
        ],
      },
      sky: {
        $type: 'gradient',
        $value: [
          { color: '{color.red}', position: 0 },
          { color: { colorSpace: 'srgb', components: [0, 0, 1] }, position: 1 },
        ],
      },
      odd: { $value: { depth: 3 } },
      steps: [{ $value: '1px' }, { $value: '{steps.0}' }],
      stack: { $type: 'fontFamily', $value: ['Open Sans, serif'] },
      // Refers to the token whose custom property it shares.
      Stack: { $value: '{stack}' },
    },
  });
  const { stderr } = await runStyleDictionaryBuild(project.root);
  // Only odd may be listed. Arrays of shadows or transitions, and a size without a type, have a
  // CSS form and must not appear.
  expect(stderr.match(/^Left out.*/gm)).toEqual(['Left out, since CSS has no form for its value: odd']);
  expect((await rebuildTokensAllPlatforms(project.root)).warning).toMatch(
    /^Warning: tokens are missing [^\n]*\n {2}odd$/,
  );
  const css = await variables(project);
  // Worked through: timingFunction [0, 0, 1, 1] becomes cubic-bezier(), a delay follows the
  // easing, and array positions become part of the name, as in steps-1. Without a kind of gradient
  // only its stops are written. Stack and stack share --stack; a declaration that refers to itself
  // would be circular and invalid in CSS, so the list itself has to be there.
  for (const declaration of [
    'shadows: 1px 2px 3px #000, inset 1px 2px 3px #000',
    'gap: 4px',
    'fade: 1s cubic-bezier(0, 0, 1, 1)',
    'moves: 1s ease, 2s ease 1s',
    "stack: 'Open Sans', serif",
    'steps-1: var(--steps-0)',
    'sky: var(--color-red) 0%, color(srgb 0 0 1 / 1) 100%',
  ]) {
    expect(css).toContain(`  --${declaration};\n`);
  }
  // "undefined" and "[object" are what JavaScript writes when a missing value or a plain object is
  // turned into text.
  expect(css).not.toMatch(/undefined|\[object|--odd/);
});

test.each(['shopify-polaris', 'ibm-carbon', 'microsoft-fluent', 'figma-sds', 'github-primer'])(
  'published tokens are found, configured and built: %s',
  async (system) => {
    const project = await projectWith({});
    // Takes the default tokens away, so the proposal has just the copied system to find.
    await rm(project.at('tokens'), { recursive: true });
    await cp(join(published, 'node_modules', 'dtcg-examples', system), project.at('design'), { recursive: true });
    const { proposals, recommended } = await buildImportProposal(project.root);
    expect(recommended).toBe(true);
    await writeCorvalenConfig(project.root, proposals[0]?.yaml ?? '', proposals[0]?.candidate.brands);
    await rebuildTokensAllPlatforms(project.root);

    const { layers, cssVariables } = await readTokenLayers(project.root);
    const names = Object.values(layers).flatMap((layer) =>
      flattenTokens(layer).map(({ path }) => tokenPathToCssVar(path)),
    );
    // Guards the comparison below, which two empty sets would pass too.
    expect(names.length).toBeGreaterThan(50);
    // As sets, because the same path may occur in several layers and the order doesn't matter.
    expect(new Set(cssVariables)).toEqual(new Set(names));
    // Besides failed conversions, this looks for empty values and for a brace followed directly by
    // a word character, which is what an unresolved reference looks like.
    expect(await variables(project)).not.toMatch(/undefined|\[object|NaN|: *;|\{\w/);
  },
);

// One modifier is used as the brand, by passing its context to the build, and the other as the
// mode. The dark file belongs to both sizes.
test('each theme of a resolver document gets its own files and no others', async () => {
  const project = await projectWith({
    'corvalen.yml': 'tokens: { dir: design }',
    'design/resolver.json': {
      sets: { base: { sources: ['base.json'] } },
      modifiers: {
        size: { contexts: { usual: [], large: ['large.json'] } },
        mode: { contexts: { light: [], dark: ['dark.json'] } },
      },
    },
    'design/base.json': { text: { $root: { $value: '16px' }, ink: { $value: 'black' } } },
    'design/large.json': { text: { $root: { $value: '20px' }, ink: { $value: '#111' } } },
    'design/dark.json': { text: { ink: { $value: 'white' } } },
  });
  // A $root token takes the name of its group, so text.$root is read as --text beside --text-ink.
  // The large size changes the ink to #111, which is 17, 17, 17, and the dark file still has to
  // win over it.
  for (const [brand, size, ink] of [
    ['usual', '16px', 'rgb(0, 0, 0)'],
    ['large', '20px', 'rgb(17, 17, 17)'],
  ]) {
    await runStyleDictionaryBuild(project.root, brand);
    const seen = await computedIn(await variables(project), { 'font-size': 'var(--text)', color: 'var(--text-ink)' });
    expect(seen).toMatchObject({ light: `${size} | ${ink}`, dark: `${size} | rgb(255, 255, 255)` });
  }
});

test('one platform that fails keeps no other from its stylesheets', async () => {
  const project = await projectWith({ 'corvalen.yml': 'tokens: { cssPrefix: ds }' }, ['lit', 'react', 'vue']);
  const broken = (sentence: string) => `throw new Error('${sentence}');`;
  // Breaks the first and the last platform of the list. react stands between them and keeps its
  // working configuration.
  await project.lay({
    'platforms/lit/ds-lib/style-dictionary.config.js': broken('first'),
    'platforms/vue/ds-lib/style-dictionary.config.js': broken('second'),
  });
  // The failures are gathered in the order of the platforms, with a blank line between them,
  // instead of the first one ending the run.
  await expect(rebuildTokensAllPlatforms(project.root)).rejects.toThrow(
    '[lit] Style Dictionary failed: first\n\n[vue] Style Dictionary failed: second',
  );
  expect(await variables(project)).toContain('--ds-color-primary');

  const path = 'tokens/default/semantic.dark.tokens.json';
  await project.lay({ 'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }', [path]: '{\n<<<<<<< HEAD\n}' });
  // The unreadable overlay hits all three platforms alike, so one message carries all their names.
  // The conflict marker in the file is recognised and explained as an unfinished merge.
  await expect(rebuildTokensAllPlatforms(project.root)).rejects.toThrow(
    `[lit, react, vue] Token overlay "semantic" for mode "dark" at ${project.at(path)} is not valid JSON: two versions of it are waiting to be merged.`,
  );
});

test('a mode that fails is named, and takes neither itself nor the others out of the stylesheet', async () => {
  const dark = (value: string) => ({ color: { primary: { $value: value } } });
  const project = await projectWith({
    'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
    'tokens/default/semantic.dark.tokens.json': dark('{color.red}'),
  });
  await runStyleDictionaryBuild(project.root);
  // A good build comes first, so that there is a dark block that the failing one could lose.
  const before = await variables(project);
  expect(before).toContain("[data-theme='dark']");
  await project.lay({ 'tokens/default/semantic.dark.tokens.json': dark('{color.gone}') });
  await expect(runStyleDictionaryBuild(project.root)).rejects.toThrow(/^In the mode "dark": Style Dictionary failed: /);
  // The whole text is compared: the stylesheet must stay as it was, neither without its dark block
  // nor with a new default part.
  expect(await variables(project)).toBe(before);
});

test('broken references are named, but not by the thousand', async () => {
  const names = Array.from({ length: 2000 }, (_, index) => `token-${index}`);
  const project = await projectWith({
    'tokens/default/component.tokens.json': Object.fromEntries(names.map((name) => [name, { $value: '{b.c}' }])),
  });
  // If the build didn't fail, this would be its result and not a message, and the next line would
  // fail.
  const message = await runStyleDictionaryBuild(project.root).catch((error: Error) => error.message);
  expect(message).toContain('{token-0} tries to reference {b.c}, which is not defined.');
  // At most 1200 characters may follow the opening words, and then an ellipsis. [\s\S] is used
  // because the message runs over several lines, which a dot wouldn't match.
  expect(message).toMatch(/^Style Dictionary failed: [\s\S]{1,1200}…$/);
});

test('a reference that leads nowhere fails the build, and keeps no other token from the stylesheets', async () => {
  const component = 'tokens/default/component.tokens.json';
  // Different ways to lead nowhere: lost names a path that doesn't exist, while round and about
  // refer to each other in a circle.
  const tokens = { lost: { $value: '{b.c}' }, round: { $value: '{about}' }, about: { $value: '{round}' } };
  // It was a scale before.
  const flat = { grey: { $value: '#808080' }, tint: { $value: '{grey.50}' } };
  // tint asks for a path below grey, which is itself a token, and after fails only because lost
  // does. sound is the one that must survive.
  const project = await projectWith({
    [component]: { ...tokens, ...flat, after: { $value: '{lost}' }, sound: { $value: '7px' } },
  });
  await expect(rebuildTokensAllPlatforms(project.root)).rejects.toThrow(
    '{lost} tries to reference {b.c}, which is not defined.',
  );
  // The build has been rejected by now, yet the stylesheet is written: an error here doesn't mean
  // that the files were left untouched.
  expect(await variables(project)).toContain('--sound: 7px;');
  expect(await variables(project)).not.toMatch(/--(lost|after|round|about|tint)/);
  expect(brokenReferences(project.root)).toMatch(
    /^lost \(component\) can’t be built: it refers to b\.c, which.*round .*about/,
  );
  // Replaces the component file whole, which removes the broken tokens, so both the build and the
  // check must come out without complaint.
  await project.lay({ [component]: { sound: { $value: '8px' } } });
  await rebuildTokensAllPlatforms(project.root);
  expect(brokenReferences(project.root)).toBeNull();
});

test('a reference that leads nowhere costs no other token either in a brand that goes without a layer', async () => {
  // small does without the file that large adds, so the brand to be built has fewer layers than
  // another one. The modifiers are written here as a list with names, unlike in the tests above.
  const contexts = { small: ['base.json'], large: ['base.json', 'more.json'] };
  const project = await projectWith({
    'tokens/resolver.json': { modifiers: [{ name: 'brand', contexts }] },
    'tokens/base.json': { lost: { $value: '{gone}' }, sound: { $value: '7px' } },
    'tokens/more.json': {},
  });
  await expect(rebuildTokensAllPlatforms(project.root, 'small')).rejects.toThrow('{gone}');
  expect(await variables(project)).toContain('--sound: 7px;');
});

test("a library's own configuration that knows no modes keeps the default values", async () => {
  const project = await projectWith({
    'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
    'tokens/default/semantic.dark.tokens.json': { color: { primary: { $value: '#000000' } } },
  });
  const config = 'platforms/react/ds-lib/style-dictionary.config.js';
  const present = await project.text(config);
  // Takes the lookup of the mode out of the configuration. If the generated text no longer
  // contained this phrase, nothing would be replaced and the check for "dark" below would fail.
  const withoutModes = present.replace('process.env.SD_MODE ??', '');
  // The second writes into the library whatever it is told.
  for (const text of [withoutModes, withoutModes.replaceAll('SD_OUTPUT_DIR', 'ELSEWHERE')]) {
    // The stylesheet is emptied first, so what is found afterwards comes from this build.
    await project.lay({ [config]: text, 'platforms/react/ds-lib/src/tokens/variables.css': '' });
    await runStyleDictionaryBuild(project.root);
    const css = await variables(project);
    expect(css).toContain('--color-primary: var(--color-blue-60)');
    expect(css).not.toContain('dark');
  }
  // This one knows the modes again but not the output folder; the dark block must still reach the
  // combined stylesheet.
  await project.lay({ [config]: present.replaceAll('SD_OUTPUT_DIR', 'ELSEWHERE') });
  await runStyleDictionaryBuild(project.root);
  expect(await variables(project)).toContain("[data-theme='dark']");
});

test("no value changes what stands beside it, nor itself, in a library's own configuration either", async () => {
  // The third entry is the colour that the browser should compute. Rows without one must be left
  // out: the first would end its declaration and open another rule, the second opens two
  // parentheses and closes one, and the third leaves a quote open.
  const values: [type: string, value: string, seen?: string][] = [
    ['color', 'rgb(0 0 0 / 40%)', 'rgba(0, 0, 0, 0.4)'],
    ['color', 'color-mix(in srgb, rgb(0 0 0), white 50%)', 'color(srgb 0.5 0.5 0.5)'],
    ['color', 'oklch(0.7 0.1 250 / 0.5)', 'oklch(0.7 0.1 250 / 0.5)'],
    ['color', 'FF8800', 'rgb(255, 136, 0)'],
    ['color', 'red; } body { display: none'],
    ['dimension', 'calc(100% - (2 * 8px)'],
    ['string', "Don't"],
    ['color', 'rgb(0, 0, 0, 0.4)', 'rgba(0, 0, 0, 0.4)'],
  ];
  // The names v0 to v7 come from the position in the list, and "v4" and the like are written out
  // below, so a new row belongs at the end.
  const layer = Object.fromEntries(values.map(([$type, $value], index) => [`v${index}`, { $type, $value }]));
  const modes = 'tokens: { modes: { contexts: [light, dark] } }';
  // user refers to v5 and has to be left out along with it. last comes after the unusable values,
  // which shows that none of them swallows its neighbour.
  const project = await projectWith({
    'corvalen.yml': modes,
    'tokens/default/semantic.tokens.json': { ...layer, user: { $value: '{v5}' }, last: { $value: 'rgb(1, 2, 3)' } },
    'tokens/default/semantic.dark.tokens.json': { ...layer, last: { $value: 'rgb(4, 5, 6)' } },
    // As a design tool writes that a colour is transparent.
    'tokens/default/component.tokens.json': {
      half: { $type: 'number', $value: 0.5 },
      scrim: { $type: 'color', $value: 'rgba({last}, 0.5)' },
      veil: { $value: 'rgba({ last },{half})' },
      card: { $type: 'shadow', $value: { color: 'rgba({last}, 50%)', offsetX: '0px', offsetY: '1px', blur: '2px' } },
      glow: { $type: 'boxShadow', $value: '0 1px 2px rgba({last}, .5)' },
    },
  });
  const config = 'platforms/react/ds-lib/style-dictionary.config.js';
  // A configuration written by hand that picks the tokens of a mode by their extension entry. The
  // backslashes keep the inner template strings for the library, where the mode is known, instead
  // of filling them in here.
  const own = `const { SD_BRAND_DIR, SD_MODE, SD_MODE_SELECTOR, SD_OUTPUT_DIR } = process.env;
    export default {
      source: [SD_BRAND_DIR + '/*.tokens.json'], usesDtcg: true,
      platforms: { css: { transformGroup: 'css', buildPath: SD_OUTPUT_DIR + '/', files: [{
        destination: SD_MODE ? \`variables.\${SD_MODE}.css\` : 'variables.css', format: 'css/variables',
        filter: (token) => !SD_MODE || token.$extensions?.['com.corvalen']?.mode === SD_MODE,
        options: { outputReferences: true, selector: SD_MODE_SELECTOR },
      }] } },
    };`;
  for (const text of [await project.text(config), own]) {
    await project.lay({ [config]: text });
    const { leftOut } = await rebuildTokensAllPlatforms(project.root);
    // The dark overlay repeats the same values, so entries that carry a mode are set aside and
    // each path is counted once.
    expect(leftOut.filter(({ mode }) => !mode).map(({ path }) => path)).toEqual(['v4', 'v5', 'v6', 'user']);
    const css = await variables(project);
    for (const [index, [, , seen]] of values.entries()) {
      if (seen === undefined) expect(css).not.toContain(`--v${index}:`);
      else expect(Object.values(await computedIn(css, { color: `var(--v${index})` }))).toEqual(Array(4).fill(seen));
    }
    const [light, dark] = ['rgb(1, 2, 3)', 'rgb(4, 5, 6)'];
    const last = await computedIn(css, { color: 'var(--last)' });
    expect(last).toEqual({ light, dark, darkChosen: dark, lightChosen: light });
    // The same colour in four places, because two of the tokens are bare colours and two are whole
    // shadows, and each needs a property that accepts it.
    const transparent = (color: string) => ({
      color,
      'background-color': color,
      'box-shadow': `0 1px 2px ${color}`,
      'text-shadow': `0 1px 2px ${color}`,
    });
    const names = ['scrim', 'veil', 'card', 'glow'].map((name) => `var(--${name})`);
    // Pairs tokens and properties by position: scrim with color, veil with background-color, card
    // with box-shadow and glow with text-shadow. The argument doesn't matter here, as only the
    // keys are used.
    const shown = Object.fromEntries(Object.keys(transparent('')).map((name, at) => [name, names[at] as string]));
    const read = await computedIn(css, shown);
    for (const [theme, color] of Object.entries({ light, dark })) {
      // The browser works out the expected values itself, from the mode's colour at half opacity,
      // so both sides are written in the same form. No stylesheet is involved, which is why the
      // light look is enough for both modes.
      const wanted = await computedIn('', transparent(`rgb(from ${color} r g b / 0.5)`));
      expect(read[theme as 'light']).toBe(wanted.light);
    }
  }
});

test('a library without Style Dictionary gets nothing installed behind its back', async () => {
  // Laid without the workshop folder, unlike in projectWith, so the linked packages can't be found
  // from here.
  const project = await freshProject({ 'platforms/react/ds-lib/package.json': {}, ...TOKENS });
  const library = project.at('platforms/react/ds-lib');
  // The configuration is written all the same, so the missing package is what stops the build.
  await writeStyleDictionaryConfig(library, '');
  // Nor does anyone wait for a registry.
  vi.stubEnv('npm_config_registry', 'http://127.0.0.1:1');
  // Registered before the expectation, so the environment is restored even if that fails and later
  // code in this process doesn't inherit the registry.
  onTestFinished(() => void vi.unstubAllEnvs());
  await expect(runStyleDictionaryBuild(project.root)).rejects.toThrow(
    `Style Dictionary is not installed in ${library}. Run "npm install" there.`,
  );
});
