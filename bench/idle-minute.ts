/**
 * What an open project costs the services while nobody does anything, in a small and a large library, as a share of one
 * core: `node bench/idle-minute.ts`. The passes in the background are all of it, git's processes included.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { DesktopShell } from '../common/desktop/desktop-shell.ts';
import { Project } from '../e2e/harness/project.ts';
import { putUnderGit } from '../e2e/harness/repository.ts';
import { registerCloudProjectHandlers } from '../ipc-handlers/cloud-projects.ts';
import { registerComponentSyncHandlers } from '../ipc-handlers/sync.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { MAX_REST_MS } from '../lib/sync/quiet-copy.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { PASS_EVERY_MS, PASS_UNSEEN_MS } from '../ui/cloud/pass-times.ts';
import { layLibrary } from './large-library.ts';
import { median } from './median.ts';

const SIZES = [9, 500];
const MOST = 2;
const ROUNDS = 15;
/** Linux counts the time of processes in hundredths of a second. */
const TICK_MS = 10;

const [, , measured] = process.argv;
if (measured === undefined) await compare();
else process.send?.(await costOfPass());

async function compare(): Promise<void> {
  const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
  const cloud = withCloud();
  await cloud.plane.start();
  try {
    const costs: number[] = [];
    for (const size of SIZES) {
      const home = join(root, `home-${size}`);
      process.env.HOME = home;
      const project = new Project(join(root, `northwind-${size}`));
      await layLibrary(project, size);
      const { uuid } = cloud.addProject({ slug: `northwind-${size}` });
      await project.lay({
        'corvalen.yml': `cloud: { project: ${uuid} }\n`,
        '.gitignore': '.corvalen/\n',
        'tokens/default/primitive.tokens.json': { red: { $value: 'red' } },
      });
      await putUnderGit(project);
      const corvalenSessionToken = cloud.openStudio('Mira');
      await writeSettings({ controlPlaneUrl: cloud.address, projectRoot: project.root, corvalenSessionToken });
      // By itself, since the cloud's own work is none of the studio's.
      const studio = fork(import.meta.filename, ['pass'], { env: { ...process.env, HOME: home } });
      const [cost] = (await once(studio, 'message')) as [PassCost];
      await once(studio, 'exit');
      const minuteAt = (every: number) => (60_000 / every) * cost.quiet + (60_000 / MAX_REST_MS) * cost.whole;
      const share = (ms: number) => `${(ms / 600).toFixed(2)} %`;
      costs.push(minuteAt(PASS_EVERY_MS));
      console.log(
        `${size} components`.padEnd(16),
        `${cost.quiet.toFixed(1)} ms a pass, ${cost.whole.toFixed(1)} ms a whole one:`,
        `${share(minuteAt(PASS_EVERY_MS))} of a core, minimised ${share(minuteAt(PASS_UNSEEN_MS))}`,
      );
    }
    const [small = 0, large = 0] = costs;
    console.log(`${(large / small).toFixed(2)} ×, ${MOST} × at most`);
    if (large > MOST * small) process.exitCode = 1;
  } finally {
    await cloud.plane.stop();
    await rm(root, { recursive: true, force: true });
  }
}

/** In milliseconds, once nothing has changed for a while. */
interface PassCost {
  quiet: number;
  /** Of one that looks at everything, as one does now and then. */
  whole: number;
}

async function costOfPass(): Promise<PassCost> {
  const services = new Map(
    [
      ...registerComponentSyncHandlers(),
      ...registerCloudProjectHandlers({} as { shell: DesktopShell; window: never }),
    ].map(({ operation, handler }) => [operation.name, handler]),
  );
  const pass = async (isBackground: boolean) => {
    await services.get('syncTokens')?.();
    for (const name of ['syncComponents', 'syncProjectSnapshot']) await services.get(name)?.({ isBackground });
  };
  const costOf = async (isBackground: boolean) => {
    for (let round = 0; round < 3; round += 1) await pass(isBackground);
    const costs: number[] = [];
    const childrenBefore = childrenMs();
    for (let round = 0; round < ROUNDS; round += 1) {
      const before = process.cpuUsage();
      await pass(isBackground);
      const { user, system } = process.cpuUsage(before);
      costs.push((user + system) / 1000);
    }
    return median(costs) + (childrenMs() - childrenBefore) / ROUNDS;
  };
  await pass(false);
  // A file that was only just written could change again without anybody seeing it.
  await wait(2500);
  const whole = await costOf(false);
  return { whole, quiet: await costOf(true) };
}

function childrenMs(): number {
  try {
    const fields = readFileSync('/proc/self/stat', 'utf8')
      .replace(/^.*\) /, '')
      .split(' ');
    return (Number(fields[13]) + Number(fields[14])) * TICK_MS;
  } catch {
    return 0;
  }
}
