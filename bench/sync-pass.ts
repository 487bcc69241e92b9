/**
 * What a sync of 500 unchanged components costs beside reading their files, and how long it and that of 5,000 tokens keep
 * the services from answering anybody else: `node bench/sync-pass.ts`.
 */
import { mkdtemp, readdir, readFile, rm, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Project } from '../e2e/harness/project.ts';
import { putUnderGit } from '../e2e/harness/repository.ts';
import { readSettings } from '../lib/settings/settings-store.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { COMPONENTS_FOLDER, layLibrary } from './large-library.ts';
import { median } from './median.ts';

const COMPONENTS = 500;
const TOKENS = 5000;
const LONGEST_DELAY_MS = 50;
/** Times what reading the files takes. */
const MOST = 1.5;
const ROUNDS = 9;

const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
process.env.HOME = join(root, 'home');
const project = new Project(join(root, 'northwind'));
const cloud = withCloud();
await cloud.plane.start();
try {
  await layLibrary(project, COMPONENTS);
  const tokens = Array.from({ length: TOKENS }, (_, index) => [`t${index}`, { $value: `#${index}`, $type: 'color' }]);
  await project.lay({ 'tokens/default/primitive.tokens.json': Object.fromEntries(tokens) });
  // While somebody may be at work on the tokens, each pass reads them.
  await utimes(project.at('tokens/default/primitive.tokens.json'), 0, 0);
  const { uuid } = cloud.addProject({ slug: 'northwind' });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira'), projectKey: String(uuid) };
  const sync = async () => syncComponents(await openCopy(project.root, config));
  console.log('the first one, which sends all'.padEnd(34), `${(await timeOf(sync)).toFixed(0)} ms`);

  await syncTokens(await openCopy(project.root, config));
  // Each pass then asks whether git has put other files on the disk.
  await putUnderGit(project);

  // A file that was only just written could change again without anybody seeing it.
  await wait(2500);
  const paths = (await readdir(project.at(COMPONENTS_FOLDER), { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  const reading = await medianOf(() => Promise.all(paths.map((path) => readFile(path))));
  console.log(`reading the ${paths.length} files`.padEnd(34), `${reading.toFixed(0)} ms`);
  const committed = await timeOf(sync);
  // As after a start, or a clone: nothing is known of them by size and time.
  await Promise.all(paths.map((path) => utimes(path, 0, 0)));
  await wait(2500);
  const first = await timeOf(sync);
  const again = await medianOf(sync);
  for (const [name, time] of Object.entries({
    'a pass after a commit': committed,
    'a pass that reads them': first,
    'a pass after that': again,
  })) {
    console.log(name.padEnd(34), `${time.toFixed(0)} ms: ${(time / reading).toFixed(2)} ×`);
  }
  if (first > MOST * reading) process.exitCode = 1;
  for (const [name, pass] of Object.entries({
    tokens: async () => syncTokens(await openCopy(project.root, config)),
    components: sync,
  })) {
    await pass();
    const delays: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) delays.push(await longestDelayOf(pass));
    const delay = median(delays);
    console.log(`${name} delay others by`.padEnd(34), `${delay.toFixed(0)} ms, ${LONGEST_DELAY_MS} ms at most`);
    if (delay > LONGEST_DELAY_MS) process.exitCode = 1;
  }
} finally {
  await cloud.plane.stop();
  await rm(root, { recursive: true, force: true });
}

async function medianOf(run: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) times.push(await timeOf(run));
  return median(times);
}

async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

/** Of small calls that come meanwhile. Each reads a file, which takes several turns. */
async function longestDelayOf(run: () => Promise<unknown>): Promise<number> {
  let isOver = false;
  let longest = 0;
  const others = async () => {
    while (!isOver) {
      longest = Math.max(longest, await timeOf(readSettings));
      await wait(3);
    }
  };
  await Promise.all([
    others(),
    run().finally(() => {
      isOver = true;
    }),
  ]);
  return longest;
}
