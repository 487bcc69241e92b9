/*
 * Pins the thresholds and the rounding down of `gitTimeAgo`, against a fixed `now`.
 */
import { expect, test } from 'vitest';
import { gitTimeAgo } from './time-ago.ts';

test.each([
  [0.5, 'just now'],
  [59.9, '59m ago'],
  [90, '1h ago'],
  [1439, '23h ago'],
  [2880, '2d ago'],
])('%d minutes ago', (minutes, expected) => {
  expect(gitTimeAgo(new Date(1e12 - minutes * 60_000).toISOString(), 1e12)).toBe(expected);
});
