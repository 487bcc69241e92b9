/*
 * Runs the steps that prepare a library against project folders and reads back what they wrote.
 * The manifest tests check which of the library's own scripts and ranges survive, and which are
 * raised or replaced. The Storybook tests do the same for its configuration. Several tests run a
 * step twice, since it must change nothing the second time. The last table calls
 * `ensureFrameworkFloor` on plain objects, without a folder.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { ensureFrameworkFloor } from './framework-floor.ts';
import { ensurePackageScriptsAndDeps, ensureStorybookDependencies } from './library-dependencies.ts';
import { ensurePreviewTokenImport, renewStorybookConfig, writeStorybookConfig } from './library-storybook.ts';

// Each entry meets a rule of its own: Vue 2 and Vite 6 lie below their floors and are raised,
// "build:tokens" is always replaced, and the other script and ranges stay.
test("a library keeps its own scripts and ranges where they don't matter to Corvalen", async () => {
  const project = await freshProject({
    'package.json': {
      name: '@acme/ui',
      private: true,
      scripts: { storybook: 'storybook dev -p 7007', 'build:tokens': 'mine' },
      dependencies: { vue: '^2.7.0', 'date-fns': '^4.0.0' },
      devDependencies: {
        vitest: '^4.0.18',
        vite: '^6.0.0',
        'style-dictionary': '^4.0.0',
        '@storybook/vue3-vite': '^9.0.0',
      },
    },
    'src/index.ts': "export * from './mine';\n",
  });
  const conventions = {
    framework: 'vue',
    output: { stylePattern: '{ComponentName}.scss' },
    storybook: { baseUrl: 'http://localhost:6106' },
  };
  const prepare = async () => {
    await ensurePackageScriptsAndDeps(project.root, 'vue', conventions);
    await ensureStorybookDependencies(project.root, 'vue', conventions);
    return project.text('package.json');
  };
  const first = await prepare();
  const manifest = JSON.parse(first);
  expect(manifest).not.toHaveProperty('private');
  expect(manifest.engines).toEqual({ node: '>=22.12' });
  expect(manifest.scripts).toMatchObject({
    storybook: 'storybook dev -p 7007',
    'build:tokens': 'style-dictionary build -c style-dictionary.config.js && node ./scripts/build-font-assets.mjs',
  });
  // The floor is raised before the manifest takes its package form, so the peer has the new range
  // and not "^2.7.0".
  expect(manifest).toMatchObject({ dependencies: { 'date-fns': '^4.0.0' }, peerDependencies: { vue: '^3.4.0' } });
  expect(manifest.devDependencies).toMatchObject({
    vite: '^7.2.4',
    'style-dictionary': '^4.0.0',
    '@storybook/vue3-vite': '^9.0.0',
    // Of another version than Vitest itself, it couldn't be installed.
    '@vitest/browser-playwright': '^4.0.18',
    sass: '^1.109.0',
  });
  expect(await project.text('vite.lib.config.ts')).toContain('name: "acmeUi"');
  expect(await project.text('src/index.ts')).toBe("export * from './mine';\n");
  // Compares the text and not the parsed value, so a changed order of keys would fail as well.
  expect(await prepare()).toBe(first);
});

test('a package gets its types, unless the library builds it in a way of its own', async () => {
  // Equal to `PACKAGE_BUILD`, so it counts as generated and may be replaced.
  const former = 'npm run build:tokens && vite build --config vite.lib.config.ts';
  const buildOf = async (script: string, conventions = {}) => {
    const project = await freshProject({ 'package.json': { scripts: { 'build:lib': script } } });
    await ensurePackageScriptsAndDeps(project.root, 'vue', conventions);
    const { scripts, types } = await project.json('package.json');
    return [scripts['build:lib'], types, (await project.files()).includes('scripts/build-types.mjs')];
  };
  const types = './dist/index.d.ts';
  expect(await buildOf(former)).toEqual([
    `${former} && node scripts/build-types.mjs tsconfig.types.json vue-tsc`,
    types,
    true,
  ]);
  // A build script of the library's own stays, though the script for the types is still written
  // beside it.
  expect(await buildOf('rollup -c')).toEqual(['rollup -c', types, true]);
  expect(await buildOf(former, { distribution: { declarations: 'none' } })).toEqual([former, undefined, false]);
});

test("a library's own Storybook preview gets the tokens, and no second one beside it", async () => {
  const project = await freshProject({ '.storybook/preview.tsx': 'export default { decorators };\n' });
  // The second round would show imports that are added twice.
  for (const _ of ['first', 'second']) {
    await writeStorybookConfig(project.root, 'react', {});
    await ensurePreviewTokenImport(project.root);
  }
  expect(await project.text('.storybook/preview.tsx')).toBe(
    "import '../src/tokens/variables.css';\nimport '../src/tokens/fonts.css';\nexport default { decorators };\n",
  );
  expect(await project.files()).toEqual(
    ['main.ts', 'preview.tsx', 'vitest.setup.ts'].map((name) => `.storybook/${name}`),
  );
});

test('a Storybook configuration of before spares git in the studio, unless somebody has changed it', async () => {
  const main = '.storybook/main.ts';
  const project = await freshProject();
  await writeStorybookConfig(project.root, 'vue', {});
  const written = await project.text(main);
  // Cuts from the comment's first line to the next blank line: "m" lets the pattern start at any
  // line, "s" lets it run across several.
  const before = written.replace(/^\/\/ Every few seconds.*?\n\n/ms, '');
  // Had the pattern matched nothing, both texts would be equal and the first case below would pass
  // without any renewal.
  expect(before).not.toContain('CORVALEN_STUDIO');
  for (const [text, renewed] of [
    [before, written],
    [`${before}// Mine\n`, `${before}// Mine\n`],
  ] as const) {
    await project.lay({ [main]: text });
    await renewStorybookConfig(project.root);
    expect(await project.text(main)).toBe(renewed);
  }
});

// The manifest is updated first, so its failure comes before any configuration or script is
// written.
test('a library without a readable package is left alone', async () => {
  const project = await freshProject({ 'package.json': '{ "name": ' });
  await expect(ensurePackageScriptsAndDeps(project.root, 'react', {})).rejects.toThrow('is not valid JSON');
  expect(await project.files()).toEqual(['package.json']);
});

// Null stands for a manifest that stays as it is. Only the first number of a range counts:
// "^3.2.0" passes for Vue with 3, while "latest" has none and is replaced. A range is raised in
// the section where it was found.
test.each([
  ['svelte', { devDependencies: { svelte: '^4.2.0' } }, { devDependencies: { svelte: '^5.0.0' } }],
  ['svelte', {}, { devDependencies: { svelte: '^5.0.0' } }],
  ['svelte', { dependencies: { svelte: '~5.1.0' } }, null],
  ['vue', { dependencies: { vue: '^3.2.0' } }, null],
  ['lit', { dependencies: { lit: 'latest' } }, { dependencies: { lit: '^3.0.0' } }],
  ['lit', { peerDependencies: { lit: '^2.0.0' } }, { peerDependencies: { lit: '^3.0.0' } }],
  ['react', {}, null],
])('the floor of %s under %j', (framework, before, raised) => {
  // The function changes its argument in place, and `before` is still needed for the comparison.
  const manifest = structuredClone(before);
  expect(ensureFrameworkFloor(manifest, framework)).toBe(raised !== null);
  expect(manifest).toEqual(raised ?? before);
});
