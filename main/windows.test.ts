/*
 * Checks when and in which order `revealAfterSplash` closes the splash and shows the main window.
 * Plain objects take the place of both windows and note each call with its time, on a fake clock
 * that starts at 0, when the splash appeared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShellWindow } from '../common/desktop/desktop-shell.ts';
import { revealAfterSplash } from './windows.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});

afterEach(() => {
  vi.useRealTimers();
});

/** Both windows, and what happened to them when. */
function openBoth({ isHidden = true } = {}) {
  const events: string[] = [];
  const triggers: Record<string, () => void> = {};
  const log = (name: string) => async () => void events.push(`${name} at ${Date.now()}`);
  const main = {
    isClosed: false,
    isHidden,
    // The listeners are kept so that a test can fire them at a moment of its choice.
    onReadyToShow: (listener: () => void) => (triggers.ready = listener),
    onLoadFailed: (listener: () => void) => (triggers.failed = listener),
    show: log('main shown'),
    focus: async () => {},
  };
  const splash = {
    isClosed: false,
    close: async () => {
      // `revealAfterSplash` reads this flag to skip the wait and a second close.
      splash.isClosed = true;
      await log('splash closed')();
    },
  };
  revealAfterSplash(main as unknown as ShellWindow, { window: splash as unknown as ShellWindow, shownAt: 0 });
  return { main, splash, events, triggers };
}

// Ready at 300, the splash waits the remaining 4700 ms; at 7000 the minimum has passed and nothing
// is left to wait.
test.each([
  ['ready', 300, 5000],
  ['failed', 300, 5000],
  ['ready', 7000, 7000],
])('a page that is %s after %i ms is shown after %i ms', async (trigger, after, shown) => {
  const { events, triggers } = openBoth();
  await vi.advanceTimersByTimeAsync(after);
  triggers[trigger]?.();
  await vi.runAllTimersAsync();
  expect(events).toEqual([`splash closed at ${shown}`, `main shown at ${shown}`]);
});

test('a window that was closed meanwhile is not shown, but the splash still goes', async () => {
  const { main, events, triggers } = openBoth();
  triggers.ready?.();
  main.isClosed = true;
  await vi.runAllTimersAsync();
  expect(events).toEqual(['splash closed at 5000']);
});

test('the splash never stands beside a main window that could not be hidden', async () => {
  const { events, triggers } = openBoth({ isHidden: false });
  // Here the listeners are registered only after the splash's close has resolved, so time must
  // advance before one is fired.
  await vi.advanceTimersByTimeAsync(300);
  triggers.ready?.();
  await vi.runAllTimersAsync();
  expect(events).toEqual(['splash closed at 0', 'main shown at 300']);
});
