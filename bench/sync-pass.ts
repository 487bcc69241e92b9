/** What a sync of 500 unchanged components costs beside reading their files: `node bench/sync-pass.ts`. */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Project } from '../e2e/harness/project.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { median } from './median.ts';

const COMPONENTS = 500;
const ROUNDS = 9;

const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
process.env.HOME = join(root, 'home');
const project = new Project(join(root, 'northwind'));
const components = 'platforms/react/ds-lib/src/components';
const cloud = withCloud();
await cloud.plane.start();
try {
  const names = Array.from({ length: COMPONENTS }, (_, index) => `Component${index}`);
  await project.lay({ 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
  for (const name of names) {
    const folder = `${components}/${name}`;
    await project.lay({
      [`specs/${name.toLowerCase()}.spec.yaml`]: `name: ${name}\ndescription: ${'A part of the page. '.repeat(100)}\n`,
      [`${folder}/${name}.tsx`]: `export const ${name} = () => <div />;\n${'// A line of source.\n'.repeat(200)}`,
      [`${folder}/${name}.css`]: `.${name} {\n${'  color: red;\n'.repeat(50)}}\n`,
      [`${folder}/${name}.stories.tsx`]: '// A line of a story.\n'.repeat(50),
      [`${folder}/index.ts`]: `export * from './${name}';\n`,
      [`${folder}/.corvalen.json`]: { component: name, specHash: 'sha256:0', deviations: [] },
    });
  }
  const { uuid } = cloud.addProject({ slug: 'northwind' });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira'), projectKey: String(uuid) };
  const sync = () => syncComponents(project.root, config);
  console.log('the first one, which sends all'.padEnd(34), `${(await timeOf(sync)).toFixed(0)} ms`);

  // A file that was only just written could change again without anybody seeing it.
  await wait(2500);
  const paths = (await readdir(project.at(components), { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  const reading = await medianOf(() => Promise.all(paths.map((path) => readFile(path))));
  console.log(`reading the ${paths.length} files`.padEnd(34), `${reading.toFixed(0)} ms`);
  const first = await timeOf(sync);
  const again = await medianOf(sync);
  for (const [name, time] of Object.entries({ 'a pass that reads them': first, 'a pass after that': again })) {
    console.log(name.padEnd(34), `${time.toFixed(0)} ms: ${(time / reading).toFixed(2)} ×`);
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
