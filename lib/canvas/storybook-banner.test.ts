/*
 * Feeds each banner to watchBanner in two pieces, cut at every position in turn, and expects
 * exactly one answer.
 */
import { expect, test, vi } from 'vitest';
import { watchBanner } from './storybook-banner.ts';

test.each([
  [
    'Storybook ready!\n│ \u001b[35m│\u001b[39m  - \u001b[1mLocal:\u001b[22m    \u001b[36mhttp://localhost:6007/\u001b[39m  │\n',
    6007,
  ],
  ['  > local:\n\thttp://localhost \n', 80],
  ['LOCAL: HTTP', null],
])('finds the port in %j, wherever it is cut', async (banner, port) => {
  vi.useFakeTimers();
  for (let cut = 0; cut < banner.length; cut++) {
    const tell = vi.fn();
    const read = watchBanner(tell);
    read(banner.slice(0, cut));
    read(banner.slice(cut));
    // Nothing follows the address in the last banner, so its answer comes only when the timer runs
    // out.
    vi.runAllTimers();
    expect(tell.mock.calls).toEqual([[port]]);
  }
  vi.useRealTimers();
});
