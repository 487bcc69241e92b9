/*
 * Checks how `readProgress` clamps, rounds and chooses its source, and when it gives up.
 */
import { expect, test } from 'vitest';
import { readProgress } from './progress.ts';

// A `value` wins over counts even if it is NaN, which yields undefined rather than falling back to
// 1 of 2.
test.each([
  [{ value: 150 }, { percent: 100, amount: '100%' }],
  [{ value: -5 }, { percent: 0, amount: '0%' }],
  [
    { value: 39.6, completed: 1, total: 2 },
    { percent: 39.6, amount: '40%' },
  ],
  [
    { completed: 7, total: 5 },
    { percent: 100, amount: '5 of 5' },
  ],
  [
    { completed: 2, total: 3 },
    { percent: (2 / 3) * 100, amount: '2 of 3' },
  ],
  [{ completed: 0, total: 0 }, undefined],
  [{ value: Number.NaN, completed: 1, total: 2 }, undefined],
  [{ value: 40, indeterminate: true }, undefined],
  [{}, undefined],
])('%o', (source, progress) => {
  expect(readProgress(source)).toEqual(progress);
});
