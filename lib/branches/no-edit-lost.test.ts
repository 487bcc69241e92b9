import { expect, test, vi } from 'vitest';
import { type Journey, ROADS, STATES, TROUBLES, travel, WORKS } from '../../e2e/harness/branch-roads.ts';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { randomFrom } from '../../e2e/harness/random-numbers.ts';

/**
 * `SEEDS=200-300 vitest run lib/branches/no-edit-lost` goes many more. With `JOURNEY`, a `Journey` as JSON, each seed is
 * the step at which that one ends.
 */
const { SEEDS = '1-8', JOURNEY } = process.env;
const [from = 1, to = from] = SEEDS.split('-').map(Number);
const seeds = Array.from({ length: to - from + 1 }, (_, index) => from + index);

test.each(seeds)('no road from one branch to another loses an edit (seed %i)', async (seed) => {
  await freshHome();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const random = randomFrom(seed);
  const pick = <Entry>(entries: readonly Entry[]) => entries[random(entries.length)] as Entry;
  const journey: Journey = JOURNEY
    ? { ...JSON.parse(JOURNEY), step: seed }
    : { road: pick(ROADS), state: pick(STATES), work: pick(WORKS), trouble: pick(TROUBLES) };
  expect(await travel(await freshCloud(), journey, random)).toEqual([]);
});
