/**
 * A process that goes one road between branches and ends in the middle, as when it is killed: at a request, or before one
 * of its changes to the disk. What it does is its only argument, as JSON. It writes how many steps it took.
 */
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import type { TransportConfig } from '../../lib/cloud/project-requests.ts';
import { openCopy } from '../../lib/sync/copy.ts';

export interface EndedRoad {
  road: 'switch' | 'create' | 'update' | 'share' | 'merge';
  to: string;
  projectRoot: string;
  config: TransportConfig;
  /** It ends before this change of the disk, or after this answer of the cloud; null goes to the end. */
  end: { at: 'change' | 'answer'; step: number } | null;
}

const { road, to, projectRoot, config, end }: EndedRoad = JSON.parse(process.argv[2] as string);
const steps = { change: 0, answer: 0 };

function step(kind: keyof typeof steps): void {
  if (end?.at === kind && end.step === steps[kind]) process.kill(process.pid, 'SIGKILL');
  steps[kind]++;
}

type Call = (...given: unknown[]) => unknown;

for (const [holder, names] of [
  [fs, ['writeFileSync', 'renameSync', 'rmSync']],
  [fs.promises, ['writeFile', 'rename', 'rm', 'rmdir', 'cp', 'mkdir', 'unlink']],
] as const) {
  const functions = holder as unknown as Record<string, Call>;
  for (const name of names) {
    const own = functions[name] as Call;
    functions[name] = (...given) => {
      if (String(given[0]).startsWith(projectRoot)) step('change');
      return own(...given);
    };
  }
}
syncBuiltinESMExports();

const { fetch } = globalThis;
globalThis.fetch = async (...request) => {
  const response = await fetch(...request);
  step('answer');
  return response;
};

const { createBranch, switchBranch, updateBranchFromBase } = await import('../../lib/branches/branches.ts');
const { attemptMerge, createChangeRequest } = await import('../../lib/branches/change-requests.ts');
const roads: Record<EndedRoad['road'], () => Promise<unknown>> = {
  switch: async () => switchBranch(await openCopy(projectRoot, config), to),
  create: async () => createBranch(await openCopy(projectRoot, config), to),
  update: async () => updateBranchFromBase(await openCopy(projectRoot, config)),
  share: async () => createChangeRequest(await openCopy(projectRoot, config), { title: to }),
  merge: async () => attemptMerge(await openCopy(projectRoot, config), 1),
};
const outcome = await roads[road]().catch((error: Error) => ({ failure: error.message }));
process.stdout.write(JSON.stringify({ steps, outcome }), () => process.exit());
