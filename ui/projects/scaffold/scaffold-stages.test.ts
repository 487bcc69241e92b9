/*
 * Checks scaffoldProgress with jobs whose step events are cut off after a chosen count, as if the
 * job had come that far. Each event's time is its index in STEPS, so the clock readings in the
 * tests are small numbers, with ten minutes added where a long wait matters.
 */
import { expect, test } from 'vitest';
import type { PlatformJobEvent } from '../../../common/platforms/platform-job.ts';
import type { FollowedJob } from '../../workspace/followed-job.ts';
import { scaffoldProgress } from './scaffold-stages.ts';

/**
 * One step, something_new, belongs to no stage, so the tests also cover that an unknown step moves
 * nothing back.
 */
const STEPS = [
  'copy_tokens',
  'copy_specs',
  'create_platforms',
  'scaffold_vue_platform',
  'create_vite',
  'npm_install',
  'something_new',
  'build_tokens',
  'rebuild_tokens',
  'save_settings',
];

const jobAfter = (count: number, status: FollowedJob['status'] = 'running'): FollowedJob => ({
  id: 'job-1',
  platformId: 'vue',
  status,
  events: STEPS.slice(0, count).map((step, ts): PlatformJobEvent => ({ type: 'step', step, ts })),
  error: null,
});

test('the share only ever grows, also while packages take their time', () => {
  // Each count gives two shares, one at once and one ten minutes later, so the even indexes hold
  // those taken at once.
  const shares = STEPS.flatMap((_, count) =>
    [count, count + 600_000].map((now) => scaffoldProgress(jobAfter(count), now).percent),
  );
  const starts = shares.filter((_, index) => index % 2 === 0);
  expect(starts).toEqual(starts.toSorted((a, b) => a - b));
  // The sixth step, npm_install, has time 5. At 5 no time has passed and the share is the stage's
  // start, 20; later it nears 84, where the next stage begins.
  const [atOnce, muchLater] = [0, 600_000].map((wait) => scaffoldProgress(jobAfter(6), 5 + wait).percent);
  expect(atOnce).toBe(20);
  expect(muchLater).toBeGreaterThan(80);
  expect(muchLater).toBeLessThanOrEqual(84);
});

test('a failure stays where it happened', () => {
  const { stages } = scaffoldProgress(jobAfter(6, 'failed'), 10);
  expect(stages.map(({ state }) => state)).toEqual(['done', 'done', 'failed', 'pending', 'pending']);
  expect(scaffoldProgress(jobAfter(10, 'success'), 10).percent).toBe(100);
});
