/*
 * Checks the wording of elapsed times against a fixed clock.
 */
import { expect, test } from 'vitest';
import { recentTimeAgo } from './recent-time.ts';

const now = Date.parse('2027-03-01T12:00:00Z');
const ago = (seconds: number) => recentTimeAgo(new Date(now - seconds * 1000).toISOString(), now);

// Minutes are rounded first: 89 s is 1.48, so 1 and still just now, while 90 s is 1.5, so 2.
test.each([
  [-60, 'just now'],
  [89, 'just now'],
  [90, '2m ago'],
  [119 * 60, '2h ago'],
  [29 * 86_400, '29d ago'],
  [40 * 86_400, new Date(now - 40 * 86_400_000).toLocaleDateString()],
])('%i seconds ago reads "%s"', (seconds, text) => {
  expect(ago(seconds)).toBe(text);
});

test('an unknown time is left out', () => {
  expect([recentTimeAgo(undefined), recentTimeAgo('soon')]).toEqual(['', '']);
});
