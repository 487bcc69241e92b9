/*
 * Runs `runDistributionBuild` with fake steps and checks both its answer and the order in which it
 * takes them. `noted` fills up a case's own steps with harmless ones and wraps each, so that a
 * call leaves its name in `taken`. The table holds one good end and three failures after the
 * start; the last test lets the start itself fail.
 */
import { expect, test } from 'vitest';
import { type DistributionSteps, runDistributionBuild } from './distribution-build.ts';

/** Steps that note in which order they are taken. */
function noted(steps: Partial<DistributionSteps>) {
  const taken: string[] = [];
  const all: DistributionSteps = {
    start: async () => 7,
    prepareWorkspace: async () => 'folder',
    make: async () => ({ artifactBlobs: { 'a.tgz': 'sha' }, packageName: 'a' }),
    complete: async () => {},
    fail: async () => {},
    cleanup: async () => {},
    cancel: () => {},
    ...steps,
  };
  const entries = Object.entries(all).map(([name, step]) => [
    name,
    (...given: unknown[]) => {
      // Noted before the step runs, so a step that throws is in the list too. For `fail` the log
      // goes with the name, as the server has to get the same one as the result.
      taken.push(name === 'fail' ? `fail: ${given[1]}` : name);
      return (step as (...given: unknown[]) => unknown)(...given);
    },
  ]);
  return { taken, steps: Object.fromEntries(entries) as DistributionSteps };
}
const failing = (message: string) => async () => {
  throw new Error(message);
};

// In the second case the message has 30,001 characters, of which the last 20,000 are kept: 19,999
// times "x" and the "y".
test.each<[what: string, Partial<DistributionSteps>, taken: string[], result: object]>([
  [
    'everything goes well',
    { cleanup: failing('busy') },
    ['make', 'complete', 'cleanup'],
    { ok: true, distributionId: 7, artifacts: ['a.tgz'] },
  ],
  [
    'the package can’t be built',
    { make: failing(`${'x'.repeat(30_000)}y`), fail: failing('offline') },
    ['make', `fail: ${'x'.repeat(19_999)}y`, 'cleanup'],
    { ok: false, distributionId: 7, log: `${'x'.repeat(19_999)}y` },
  ],
  [
    'the server doesn’t take the package',
    { complete: failing('No') },
    ['make', 'complete', 'fail: No', 'cleanup'],
    { ok: false, distributionId: 7, log: 'No' },
  ],
  [
    'there is no room on the disk',
    { prepareWorkspace: failing('Full') },
    ['fail: Full'],
    { ok: false, distributionId: 7, log: 'Full' },
  ],
])('the server hears of one end when %s', async (_, given, expected, result) => {
  const { taken, steps } = noted(given);
  expect(await runDistributionBuild(steps)).toEqual(result);
  expect(taken).toEqual(['start', 'prepareWorkspace', ...expected]);
});

test('a build that the server knows nothing of leaves nothing to tell', async () => {
  const { taken, steps } = noted({ start: failing('Not today') });
  expect(await runDistributionBuild(steps)).toEqual({ ok: false, distributionId: null, log: 'Not today' });
  // With no id there is nothing to call `fail` with, and no folder to clean.
  expect(taken).toEqual(['start']);
});
