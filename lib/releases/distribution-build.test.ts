import { expect, test } from 'vitest';
import { type DistributionSteps, runDistributionBuild } from './distribution-build.ts';

/** Steps that note in which order they are taken. */
function noted(steps: Partial<DistributionSteps>) {
  const taken: string[] = [];
  const all: DistributionSteps = {
    start: async () => 7,
    prepareWorkspace: async () => 'folder',
    materialize: async () => {},
    build: async () => ({ ok: true, log: '' }),
    collectArtifacts: async () => [{ name: 'a.tgz', bytes: Buffer.from('a') }],
    uploadArtifacts: async () => ({ 'a.tgz': 'sha' }),
    complete: async () => {},
    fail: async () => {},
    cleanup: async () => {},
    cancel: () => {},
    ...steps,
  };
  const entries = Object.entries(all).map(([name, step]) => [
    name,
    (...given: unknown[]) => {
      taken.push(name === 'fail' ? `fail: ${given[1]}` : name);
      return (step as (...given: unknown[]) => unknown)(...given);
    },
  ]);
  return { taken, steps: Object.fromEntries(entries) as DistributionSteps };
}
const failing = (message: string) => async () => {
  throw new Error(message);
};

test.each<[what: string, Partial<DistributionSteps>, taken: string[], result: object]>([
  [
    'everything goes well',
    { cleanup: failing('busy') },
    ['materialize', 'build', 'collectArtifacts', 'uploadArtifacts', 'complete', 'cleanup'],
    { ok: true, distributionId: 7, artifacts: ['a.tgz'] },
  ],
  [
    'the package can’t be built',
    { build: async () => ({ ok: false, log: `${'x'.repeat(30_000)}y` }), fail: failing('offline') },
    ['materialize', 'build', `fail: ${'x'.repeat(19_999)}y`, 'cleanup'],
    { ok: false, distributionId: 7, log: `${'x'.repeat(19_999)}y` },
  ],
  [
    'the server doesn’t take the package',
    { complete: failing('No') },
    ['materialize', 'build', 'collectArtifacts', 'uploadArtifacts', 'complete', 'fail: No', 'cleanup'],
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
  expect(taken).toEqual(['start']);
});
