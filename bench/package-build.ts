/** How long a package takes beside the same commands by hand, for a library with every starter: `node bench/package-build.ts`. */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { STARTER_COMPONENT_PACKS, type StarterComponentPack } from '../common/project/project-scaffold.ts';
import type { ReleasedUnits } from '../common/releases/releases.ts';
import { createProject } from '../e2e/harness/new-project.ts';
import { blobSha } from '../lib/cloud/blobs.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { execNpm } from '../lib/process/spawn-utils.ts';
import { runDistributionBuild } from '../lib/releases/distribution-build.ts';
import { type DistributionIo, distributionSteps } from '../lib/releases/distribution-steps.ts';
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
const target = { id: 1, kind: 'npm', packageName: 'northwind-ui', registryUrl: null, platform: 'react' } as const;

try {
  await createProject(project, { starterComponents: Object.keys(STARTER_COMPONENT_PACKS) as StarterComponentPack[] });
  const io = await cloudWithAll(join(library, 'src', 'components'));
  const { byHand = 0, studio = 0 } = await measureInTurns(ROUNDS, {
    byHand: async () => async () => {
      await execNpm(['run', 'build:lib'], { cwd: library });
      await execNpm(['pack'], { cwd: library });
    },
    studio: async () => async () => {
      const result = await runDistributionBuild(await distributionSteps(project, io, '1.0.0', target));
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

/** A cloud without a network, whose release holds the library's components as they are. */
async function cloudWithAll(components: string): Promise<DistributionIo> {
  const blobs = new Map<string, string>();
  const units: ReleasedUnits = {};
  for (const name of await readdir(components)) {
    const manifest: Record<string, string> = {};
    for (const file of await readdir(join(components, name))) {
      const text = await readFile(join(components, name, file), 'utf8');
      const sha = blobSha(text);
      blobs.set(sha, text);
      manifest[file] = sha;
    }
    units[name] = { manifest };
  }
  return {
    start: async () => 1,
    releaseManifest: async () => ({ tokens: {}, components: units, blobs: [], cursor: 0 }),
    download: async (sha) => blobs.get(sha) ?? '',
    prepareUploads: async () => [],
    upload: async () => {},
    complete: async () => {},
    fail: async () => {},
  };
}
