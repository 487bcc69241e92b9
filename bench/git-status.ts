/** What the studio's look at a repository of 20,000 files costs beside git's own: `node bench/git-status.ts`. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Project } from '../e2e/harness/project.ts';
import { git, openRepository } from '../lib/git/git-command.ts';
import { status } from '../lib/git/status.ts';
import { median } from './median.ts';

const FILES = 20_000;
const ROUNDS = 15;

const root = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
try {
  const names = Array.from({ length: FILES }, (_, index) => `components/${index % 200}/${index}.ts`);
  await new Project(root).lay(Object.fromEntries(names.map((name) => [name, `export const name = '${name}';\n`])));
  const repository = openRepository(root);
  const author = ['-c', 'user.name=Bench', '-c', 'user.email=bench@example.org'];
  await git(repository, ['init', '--quiet']);
  // Git would go on tidying up after the measurement, in a folder that is about to be removed.
  await git(repository, ['config', 'gc.auto', '0']);
  await git(repository, ['add', '--all']);
  await git(repository, [...author, 'commit', '--quiet', '--message', 'All']);

  const own: number[] = [];
  const ours: number[] = [];
  // By turns, so that whatever else the machine does slows both.
  for (let round = 0; round < ROUNDS; round += 1) {
    own.push(await timeOf(() => git(repository, ['status', '--porcelain'])));
    ours.push(await timeOf(() => status(repository)));
  }
  const [reference, measured] = [median(own), median(ours)];
  console.log(
    `git ${reference.toFixed(0)} ms, studio ${measured.toFixed(0)} ms: ${(measured / reference).toFixed(2)} ×`,
  );
} finally {
  await rm(root, { recursive: true, force: true });
}

async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}
