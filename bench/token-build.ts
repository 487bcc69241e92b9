/** How long a token build takes beside the library's own Style Dictionary run: `node bench/token-build.ts`. */
import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Project } from '../e2e/harness/project.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { execNpm } from '../lib/process/spawn-utils.ts';
import { writeStyleDictionaryConfig } from '../lib/tokens/library-configuration.ts';
import { rebuildTokensAllPlatforms, runStyleDictionaryBuild } from '../lib/tokens/token-build.ts';
import { applicationFolders } from '../main/folders.ts';
import { measureInTurns } from './median.ts';

const ROUNDS = 15;
const PLATFORMS = ['react', 'lit', 'vue', 'svelte', 'vanilla'];
/** What a run of the tool may cost more when the studio does it. */
const MOST = 1.1;

setResourcesFolder(applicationFolders().resources);
const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
const project = new Project(root);
const library = join(root, 'platforms', 'react', 'ds-lib');
const tool = join(root, 'node_modules', 'style-dictionary', 'bin', 'style-dictionary.js');

try {
  await project.lay({ 'package.json': { private: true } });
  // Installed once at the root: each library below finds the package because Node looks through
  // the parent folders' `node_modules`.
  await execNpm(['install', 'style-dictionary@^5.2.0', '--no-audit', '--no-fund'], { cwd: root });
  // The palette and the roles share these names, c0 to c249, so each reference finds its token.
  const names = Array.from({ length: 250 }, (_, index) => `c${index}`);
  const tree = (value: (name: string, index: number) => object) =>
    Object.fromEntries(names.map((name, index) => [name, value(name, index)]));
  // Pads to the six digits of a hex colour: index 0 is 4096, or 1000 in hex, and gives #001000;
  // index 249 gives #0010f9.
  const colour = (index: number) => ({ $value: `#${(index + 4096).toString(16).padStart(6, '0')}` });
  await project.lay({
    'tokens/default/primitive.tokens.json': {
      palette: { $type: 'color', ...tree((_, index) => colour(index)) },
      fontFamily: { sans: { $value: 'Inter, sans-serif' } },
    },
  });
  // In the base layer each role is a reference, such as `{palette.c7}`, which a build has to
  // resolve. The mode files below hold plain colours instead.
  await project.lay({
    'tokens/default/semantic.tokens.json': { role: tree((name) => ({ $value: `{palette.${name}}` })) },
  });
  await project.lay({ 'tokens/default/component.tokens.json': {} });
  // All three files lie there during every measurement. Which of them count as modes is said by
  // `corvalen.yml` alone.
  for (const mode of ['dark', 'dim', 'sepia']) {
    await project.lay({ [`tokens/default/semantic.${mode}.tokens.json`]: { role: tree((_, index) => colour(index)) } });
  }
  for (const id of PLATFORMS) {
    // With this type, Node reads the library's `style-dictionary.config.js` as an ES module.
    await project.lay({ [`platforms/${id}/ds-lib/package.json`]: { type: 'module' } });
    await writeStyleDictionaryConfig(join(root, 'platforms', id, 'ds-lib'), '');
  }
  await project.lay({ 'platforms/platforms.json': { active: 'react', platforms: PLATFORMS } });

  // Works in two steps: the outer call writes the modes and hands back the build, so the settings
  // are on the disk before the build begins. All entries share that one file, so each has to write
  // it anew. `['dark']` gives the contexts light and dark; an empty list leaves out `modes`
  // altogether.
  const withModes = (modes: string[], build: () => Promise<unknown>) => async () => {
    await project.lay({
      'corvalen.yml': { tokens: modes.length > 0 ? { modes: { contexts: ['light', ...modes] } } : {} },
    });
    return () => build();
  };
  const one = () => runStyleDictionaryBuild(root);
  // `own` starts the tool's script with Node directly, so no npm start-up is in the time that the
  // others are compared with.
  const times = await measureInTurns(ROUNDS, {
    own: withModes([], () =>
      promisify(execFile)(process.execPath, [tool, 'build', '-c', 'style-dictionary.config.js'], { cwd: library }),
    ),
    studio: withModes([], one),
    'one further mode': withModes(['dark'], one),
    'three further modes': withModes(['dark', 'dim', 'sepia'], one),
    'five platforms': withModes([], () => rebuildTokensAllPlatforms(root)),
  });

  const { own = 0, studio = 0 } = times;
  for (const [name, time] of Object.entries(times)) {
    console.log(`${name.padEnd(20)} ${time.toFixed(0).padStart(5)} ms  ${(time / own).toFixed(2)} × own`);
  }
  // Only the plain build, with one platform and no modes, is held to the limit: if the own run
  // takes 200 ms, it may take about 220. The other rows are just printed.
  if (studio > own * MOST) {
    console.error(`The studio's build takes more than ${MOST} times the library's own run.`);
    process.exitCode = 1;
  }
} finally {
  await rm(root, { recursive: true, force: true });
}
