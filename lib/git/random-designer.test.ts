/*
 * Lets a designer act for a number of steps per seed, then checks that no save is lost and no
 * conflict markers remain.
 */
import { expect, test } from 'vitest';
import { openRandomDesigner } from '../../e2e/harness/random-designer.ts';

/** `DESIGNER_SEEDS=1-200` tries as many as one likes. */
const [first = 1, last = first] = (process.env.DESIGNER_SEEDS ?? '1-3').split('-').map(Number);
const STEPS = 12;

// Both ends count: "1-3" runs three seeds, a lone "7" just that one.
test.each(Array.from({ length: last - first + 1 }, (_, index) => first + index))(
  'every save that was answered with success is on the disk, in a branch or among the changes that wait (seed %i)',
  async (seed) => {
    const designer = await openRandomDesigner(seed);
    for (let step = 0; step < STEPS; step += 1) await designer.act();
    const { log, ...found } = await designer.lookForSaves();
    expect(found, log.join('\n')).toEqual({ lost: [], hasConflictMarkers: false });
  },
);
