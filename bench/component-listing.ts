/** How long the components of a large project take to list: `node bench/component-listing.ts`. */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Project } from '../e2e/harness/project.ts';
import { deleteComponent } from '../lib/components/component-deletion.ts';
import { listComponents } from '../lib/components/component-store.ts';
import { listAllPlatformComponents } from '../lib/components/platform-renderings.ts';
import { publicComponentExports } from '../lib/components/public-component-exports.ts';
import { median } from './median.ts';

const COMPONENTS = 500;
/**
 * Every component is laid once for each of these, which makes 2,500 component folders with four
 * files each.
 */
const PLATFORMS = ['react', 'lit', 'vue', 'svelte', 'vanilla'];
const ROUNDS = 9;

const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
const project = new Project(root);
const library = join(root, 'platforms', 'react', 'ds-lib', 'src');

try {
  const names = Array.from({ length: COMPONENTS }, (_, index) => `Component${index}`);
  await project.lay({ 'platforms/platforms.json': { active: 'react', platforms: PLATFORMS } });
  // Only react gets an index of its library, the one that the public exports are read from below.
  await project.lay({
    'platforms/react/ds-lib/src/index.ts': names.map((name) => `export * from './components/${name}';\n`).join(''),
  });
  for (const name of names) {
    await project.lay({
      [`specs/${name.toLowerCase()}.spec.yaml`]: `name: ${name}\ndescription: ${'A part of the page. '.repeat(100)}\n`,
    });
    for (const id of PLATFORMS) {
      const folder = `platforms/${id}/ds-lib/src/components/${name}`;
      await project.lay({
        [`${folder}/${name}.tsx`]: `export const ${name} = () => <div />;\n${'// A line of source.\n'.repeat(100)}`,
        [`${folder}/${name}.css`]: '',
        [`${folder}/index.ts`]: `export * from './${name}';\n`,
        [`${folder}/.corvalen.json`]: { component: name, specHash: 'sha256:0', deviations: [] },
      });
    }
  }

  // The entries run in the order they are written. Deleting comes last because it shrinks both the
  // library and names: each round pops another name, from Component499 down to Component491 over
  // nine rounds, so no round deletes what is already gone.
  const work = {
    'reading the folders alone': () =>
      Promise.all(names.map((name) => readdir(join(library, 'components', name), { withFileTypes: true }))),
    'the active platform': () => listComponents(root),
    'all five with conformance': () => listAllPlatformComponents(root),
    'public exports': () => publicComponentExports(join(library, 'index.ts')),
    'deleting one component': () => deleteComponent(root, names.pop() as string),
  };
  // Each case finishes all its rounds before the next one starts, so two cases never compete for
  // the disk.
  for (const [name, run] of Object.entries(work)) console.log(name.padEnd(28), `${(await timeOf(run)).toFixed(0)} ms`);
} finally {
  // Runs after a failure too, so a bench that breaks off leaves no library behind.
  await rm(root, { recursive: true, force: true });
}

/**
 * Calls run afresh for each round, one after another, and answers the middle time. The first round
 * counts as well, unlike in measureInTurns, but a single slow one hardly moves the median: of nine
 * sorted times the fifth is taken.
 */
async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return median(times);
}
