/**
 * What a switch costs between two branches that differ in 10 of 500 components, its downloads aside, as a multiple of reading
 * the files: `node bench/branch-switch.ts`.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Project } from '../e2e/harness/project.ts';
import { switchBranch } from '../lib/branches/branches.ts';
import { downloadBlob } from '../lib/cloud/blobs.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { cutBranch, readUnit, writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import { COMPONENTS_FOLDER, layLibrary } from './large-library.ts';
import { measureInTurns } from './median.ts';

const COMPONENTS = 500;
const DIFFERENT = 10;
const MOST = 2;

const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
// Set before the first sync, so that whatever looks up the home folder from here on lands within
// root, which the finally block removes.
process.env.HOME = join(root, 'home');
const project = new Project(join(root, 'northwind'));
const cloud = withCloud();
await cloud.plane.start();
try {
  const names = await layLibrary(project, COMPONENTS);
  const shared = cloud.addProject({ slug: 'northwind' });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira'), projectKey: String(shared.uuid) };
  // The library has to be in the cloud before the branch is cut, since readUnit below takes each
  // component's files from there.
  await syncComponents(await openCopy(project.root, config));
  cutBranch(shared, 'draft');
  // The other files are carried over and the spec repeats the text that layLibrary wrote, so only
  // the .tsx of ten components differs. Their hashes are kept for timing the same downloads alone.
  const changed = names.slice(0, DIFFERENT).map((name) => {
    const spec = `name: ${name}\ndescription: ${'A part of the page. '.repeat(100)}\n`;
    const files = { ...readUnit(shared, name), [`${name}.tsx`]: `// Draft of ${name}` };
    return writeUnit(shared, name, files, { branch: 'draft', spec }).manifest[`${name}.tsx`] as string;
  });
  const paths = (await readdir(project.at(COMPONENTS_FOLDER), { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  // A file that was only just written is read again.
  await wait(2500);
  // The branch that the next switch goes to. It flips on every preparation: the untimed first
  // round goes to draft, and the eight timed ones then go to main and draft four times each.
  let target = 'draft';
  const {
    reading = 0,
    downloading = 0,
    switching = 0,
  } = await measureInTurns(8, {
    // A path listed at the start may be gone after a switch, so a failed read counts as null
    // instead of ending the bench.
    reading: async () => () => Promise.all(paths.map((path) => readFile(path).catch(() => null))),
    downloading: async () => async () => {
      for (const sha of changed) await downloadBlob(config, sha);
    },
    switching: async () => {
      const name = target;
      target = name === 'draft' ? 'main' : 'draft';
      return async () => switchBranch(await openCopy(project.root, config), name);
    },
  });
  // With 120 ms for a switch, 40 ms for the downloads and 50 ms for reading, 80 ms remain, which
  // is 1.60 × and passes; more than 100 ms would not.
  const own = switching - downloading;
  console.log(`reading ${paths.length} files: ${reading.toFixed(0)} ms`);
  console.log(
    `a switch without its ${DIFFERENT} downloads: ${own.toFixed(0)} ms, ${(own / reading).toFixed(2)} ×, ${MOST} × at most`,
  );
  // Sets the code without exiting, so that the finally block still stops the cloud and removes the
  // folder.
  if (own > MOST * reading) process.exitCode = 1;
} finally {
  await cloud.plane.stop();
  await rm(root, { recursive: true, force: true });
}
