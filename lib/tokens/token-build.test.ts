/*
 * Runs token builds in fresh projects and checks what they leave on disk and what they report. Two
 * paths are covered: a build command declared in the project's `corvalen.yml`, and the built-in
 * one that goes through the component libraries. Commands are stood in for by small Node programs
 * that write to files of the project, so a test can read afterwards how often, with what input and
 * in what order they ran.
 */
import { beforeEach, expect, it } from 'vitest';
import { allowCommands } from '../../e2e/harness/commands.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { rebuildTokensAllPlatforms, runStyleDictionaryBuild } from './token-build.ts';

beforeEach(allowCommands);

/**
 * `isConfigured` asks only whether the configuration file exists, so its content doesn't matter
 * here.
 */
const LIBRARIES = Object.fromEntries(
  ['react', 'lit', 'vue'].map((id) => [`platforms/${id}/ds-lib/style-dictionary.config.js`, '']),
);
/**
 * JSON is valid YAML, so the configuration can be stringified. `process.execPath` is the Node that
 * runs the tests, which needs no lookup on the PATH.
 */
const ownBuild = (program: string) => ({
  'build.cjs': program,
  'corvalen.yml': JSON.stringify({
    tokens: {
      modes: { contexts: ['light', 'dark'] },
      build: { command: process.execPath, args: ['build.cjs', '--brand={brand}'] },
    },
  }),
});

it("runs the project's own build once for all platforms", async () => {
  // The program appends instead of overwriting, so a run for each of the three libraries would
  // show as a longer text.
  const program = `
    const fs = require('node:fs');
    const { CORVALEN_BRAND, CORVALEN_TOKENS_DIR, CORVALEN_MODES, CORVALEN_DEFAULT_MODE } = process.env;
    fs.appendFileSync('runs', [process.argv[2], CORVALEN_BRAND, CORVALEN_TOKENS_DIR, CORVALEN_MODES, CORVALEN_DEFAULT_MODE].join(' '))`;
  const project = await freshProject({ ...LIBRARIES, ...ownBuild(program) });
  await rebuildTokensAllPlatforms(project.root, 'acme');
  expect(await project.text('runs')).toBe(`--brand=acme acme ${project.at('tokens')} light,dark light`);
  // The declared build returns before any library is looked for, so the React library keeps only
  // what was laid there.
  expect(await project.files('platforms/react')).toEqual(['ds-lib/style-dictionary.config.js']);
});

// A silent program ends the message after the exit code, output is trimmed, and stderr is
// preferred to stdout.
it.each([
  ['process.exit(3)', ', exit 3).'],
  ["console.log(' out '); process.exit(3)", ', exit 3):\nout'],
  ["console.log('out'); console.error('err'); process.exit(3)", ', exit 3):\nerr'],
])("tells how the project's own build failed: %s", async (program, end) => {
  const project = await freshProject(ownBuild(program));
  await expect(rebuildTokensAllPlatforms(project.root, 'acme')).rejects.toThrow(
    `Token build failed (${process.execPath} build.cjs --brand=acme in ${project.root}${end}`,
  );
});

it('lets builds of one project wait for each other, after a failed one too', async () => {
  // Each run writes its closing parenthesis 60 ms after its opening one, so two that overlap would
  // leave "((" in the log.
  const program = `const fs = require('node:fs');
    fs.appendFileSync('log', '(');
    setTimeout(() => { fs.appendFileSync('log', ')'); process.exit(process.env.CORVALEN_BRAND === 'bad' ? 1 : 0) }, 60)`;
  const project = await freshProject(ownBuild(program));
  // The turn has to be shared by both entry points and by a root with a trailing slash.
  // `allSettled` waits for all three, although the first one rejects.
  const outcomes = await Promise.allSettled([
    rebuildTokensAllPlatforms(project.root, 'bad'),
    runStyleDictionaryBuild(project.root),
    rebuildTokensAllPlatforms(`${project.root}/`),
  ]);
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
  expect(await project.text('log')).toBe('()()()');
});

it('warns of tokens that share a custom property, but not of one that is replaced or spelled in two ways', async () => {
  const library = 'platforms/react/ds-lib';
  // `gap` has one path in two layers, so the later replaces the earlier. `Gap` refers to `gap` and
  // has the same value, so `warnOfClashes` drops it. Only `entityTag` and `entity-tag` compete.
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    [`${library}/style-dictionary.config.js`]: '',
    [`${library}/node_modules/style-dictionary/package.json`]: { bin: 'build.js' },
    [`${library}/node_modules/style-dictionary/build.js`]: '',
    'tokens/default/primitive.tokens.json': { entityTag: { $value: 'red' }, gap: { $value: '1px' } },
    'tokens/default/semantic.tokens.json': {
      'entity-tag': { $value: 'blue' },
      gap: { $value: '2px' },
      Gap: { $value: '{gap}' },
    },
  });
  const { warning } = await rebuildTokensAllPlatforms(project.root);
  // The first line is the heading; comparing the whole rest proves that `gap` isn't listed.
  expect(warning?.split('\n').slice(1)).toEqual(['  --entity-tag: entityTag, entity-tag']);
});

it("tells of a build that wrote nothing, and beside the project's own build of shared names and faults", async () => {
  const tokens = { 'tokens/default/primitive.tokens.json': { aB: { $value: 'red' }, 'a-b': { $value: 'blue' } } };
  // The platform is named but has no configuration file, so `findLibraries` comes back empty.
  const bare = await freshProject({ ...tokens, 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
  expect((await rebuildTokensAllPlatforms(bare.root)).warning).toMatch(/^No stylesheet was written, /);
  // The unclosed `calc(` stands only in the dark overlay, so it shows only once that mode is laid
  // over the base.
  const own = await freshProject({
    ...tokens,
    ...ownBuild(''),
    'tokens/default/semantic.tokens.json': { gap: { $root: { $type: 'dimension', $value: '1px' } } },
    'tokens/default/semantic.dark.tokens.json': { gap: { $root: { $value: 'calc(2px' } } },
  });
  const { warning } = await rebuildTokensAllPlatforms(own.root);
  expect(warning).toContain('\n  --a-b: aB, a-b');
  expect(warning).toContain('\n  gap (semantic, dark): “calc(2px” is not one complete CSS value.');
});

it('names what a library lacks for a build', async () => {
  const project = await freshProject({ 'platforms/react/platform.yml': 'paths: { libraryRoot: packages/ui }' });
  await expect(runStyleDictionaryBuild(project.root)).rejects.toThrow(
    `No token build for this platform: its library at ${project.at('packages/ui')} is not one Corvalen scaffolded. Declare the project's own build as tokens.build in corvalen.yml.`,
  );
  // A library that is passed in bypasses the active platform, so this reaches the second refusal,
  // for the configuration file.
  const library = project.at('platforms/vue/ds-lib');
  await expect(runStyleDictionaryBuild(project.root, 'default', library)).rejects.toThrow(
    `No token build for this platform: ${library}/style-dictionary.config.js does not exist. This project builds its tokens itself; run its own build to regenerate the stylesheets.`,
  );
  // Libraries that are not set up, or build their own tokens, are no failure of a rebuild.
  await rebuildTokensAllPlatforms(project.root);
  expect(await project.files('tokens')).toEqual(['brands.json']);
});
