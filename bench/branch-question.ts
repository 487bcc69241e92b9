/** How long an edit waits for the question about a branch, with and without a cloud: `node bench/branch-question.ts`. */
import type { BridgeObject } from '../common/desktop/bridge-object.ts';
import { guardBranches } from '../ui/branches/branch-gate.ts';
import { branchesKnown } from '../ui/branches/branches.ts';
import { requestWork } from '../ui/branches/work-gate.ts';
import { project } from '../ui/workspace/project.ts';
import { settings } from '../ui/workspace/settings.ts';

const EDITS = 200;

const main = { name: 'main', status: 'open', protected: false, requiresReview: false, acceptsDirectPushes: true };
/**
 * Each entry stands in for the bridge's invoke, whatever it is asked. The first passes its answer
 * to setTimeout as the extra argument, which resolve receives after 300 ms.
 */
const clouds: Record<string, () => Promise<unknown>> = {
  'a cloud that answers after 300 ms': () =>
    new Promise((resolve) => setTimeout(resolve, 300, { branches: [main], current: 'main' })),
  'no way to the cloud': () => Promise.reject(new Error('Out of reach.')),
  'a cloud that never answers': () => new Promise(() => {}),
};

settings.set({ corvalenSignedIn: true });
const stop = guardBranches();
for (const [name, invoke] of Object.entries(clouds)) {
  globalThis.loomDesk = { isDesktop: true, invoke } as unknown as BridgeObject;
  project.set({ root: name });
  // As when the project is opened.
  await branchesKnown();
  // Opening is left out of the figure. With the cloud that never answers, branchesKnown has to
  // come back by itself, or the loop never gets here.
  let longest = 0;
  for (let edit = 0; edit < EDITS; edit += 1) {
    const start = performance.now();
    // An edit's time runs until requestWork calls resolve. Edits go one at a time, and the slowest
    // of the 200 is what gets printed.
    await new Promise<void>((resolve) => requestWork({ kind: 'change', name: 'Card' }, resolve));
    longest = Math.max(longest, performance.now() - start);
  }
  console.log(name.padEnd(36), `${longest.toFixed(1)} ms at most`);
}
stop();
process.exit();
