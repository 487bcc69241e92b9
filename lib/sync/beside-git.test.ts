/*
 * Plays seeded runs of studios at work beside git, each against a cloud of its own, and fails with
 * the run's log when one reports faults.
 */
import { expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { liveBesideGit } from '../../e2e/harness/hour-beside-git.ts';
import { freshHome } from '../../e2e/harness/project.ts';

/** `SEEDS=1-300 vitest run lib/sync/beside-git` goes through many more. */
const [from = 1, to = from] = (process.env.SEEDS ?? '1-4').split('-').map(Number);

// Both ends count: '1-4' gives four seeds, and a lone '7' runs just seed 7.
test.each(Array.from({ length: to - from + 1 }, (_, index) => from + index))(
  'whatever git takes back, nothing that a teammate has sent is undone for everybody (seed %i)',
  async (seed) => {
    await freshHome();
    const { faults, log } = await liveBesideGit(await freshCloud(), seed);
    expect(faults, log.join('\n')).toEqual([]);
  },
);
