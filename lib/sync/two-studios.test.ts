/*
 * Runs one random course of events per seed and then holds the two studios' files against each
 * other. Each assertion carries the joined log as its message, so a failing seed shows what led to
 * it.
 */
import { expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { liveThroughAnHour, lostMarks, unaskedReverts } from '../../e2e/harness/random-hour.ts';

/** `SEEDS=200-300 vitest run lib/sync/two-studios` goes through many more. */
const [from = 1, to = from] = (process.env.SEEDS ?? '1-6').split('-').map(Number);
/**
 * Both ends count: "1-6" gives six seeds, 1 to 6, and a lone "7" gives just 7.
 */
const seeds = Array.from({ length: to - from + 1 }, (_, index) => from + index);

test.each(seeds)('two studios end with the same files, whatever an hour brings (seed %i)', async (seed) => {
  await freshHome();
  const course = await liveThroughAnHour(await freshCloud(), seed);
  const [mira, noor] = await Promise.all(course.studios.map((studio) => studio.files()));
  const log = course.log.join('\n');
  expect(course.faults, log).toEqual([]);
  expect(unaskedReverts(course), log).toEqual([]);
  expect(mira, log).toEqual(noor);
  // Whatever has moved is in one place.
  const stories = Object.keys(mira ?? {}).filter((path) => path.endsWith('.stories.tsx'));
  const isTwice = (path: string) => stories.some((other) => other !== path && nameOf(other) === nameOf(path));
  expect(stories.filter(isTwice), log).toEqual([]);
  expect(await lostMarks(course), log).toEqual([]);
});

/**
 * Drops the folders between `ds-lib` and the file name: `ds-lib/atoms/Button/Button.stories.tsx`
 * becomes `ds-lib/Button.stories.tsx`. What precedes `ds-lib` stays, so equal names in different
 * libraries don't count as twice.
 */
const nameOf = (path: string) => path.replace(/(?<=ds-lib).*\//, '/');
