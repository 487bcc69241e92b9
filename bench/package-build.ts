/** How long a package takes beside the same commands by hand, for a library with every starter: `node bench/package-build.ts`. */
import { mkdtemp, rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { STARTER_COMPONENT_PACKS, type StarterComponentPack } from '../common/project/project-scaffold.ts';
import { buildLocalRelease } from '../e2e/harness/local-release.ts';
import { createProject } from '../e2e/harness/new-project.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { execNpm } from '../lib/process/spawn-utils.ts';
import { applicationFolders } from '../main/folders.ts';
import { measureInTurns } from './median.ts';

const ROUNDS = 5;
/** What the commands may cost more when the studio runs them. */
const MOST = 1.2;

setResourcesFolder(applicationFolders().resources);
const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
// A project that has been created opens: the settings that say so are not to be the user's own.
process.env.npm_config_cache ??= join(homedir(), '.npm');
process.env.HOME = join(root, 'home');
const project = join(root, 'northwind');
const library = join(project, 'platforms', 'react', 'ds-lib');

try {
  await createProject(project, { starterComponents: Object.keys(STARTER_COMPONENT_PACKS) as StarterComponentPack[] });
  const { byHand = 0, studio = 0 } = await measureInTurns(ROUNDS, {
    byHand: async () => async () => {
      await execNpm(['run', 'build:lib'], { cwd: library });
      await execNpm(['pack'], { cwd: library });
    },
    studio: async () => async () => {
      const { result } = await buildLocalRelease(project, 'react', 'northwind-ui');
      if (!result.ok) throw new Error(result.log);
    },
  });
  console.log(`by hand ${byHand.toFixed(0)} ms, studio ${studio.toFixed(0)} ms: ${(studio / byHand).toFixed(2)} ×`);
  if (studio > byHand * MOST) {
    console.error(`The studio takes more than ${MOST} times as long as the commands by hand.`);
    process.exitCode = 1;
  }
} finally {
  await rm(root, { recursive: true, force: true });
}
