/*
 * Runs the watch for 20 seconds of fake time against pages that answer, hang, aren't awaited or
 * are busy, and compares what it reports.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchAnswers } from './answer-watch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each<[string, { answers?: boolean; isAwaited?: boolean; isBusy?: boolean }, string]>([
  ['answers each time', { answers: true }, ''],
  ['is kept busy', {}, 'silent lost'],
  ['loads, or is seen by nobody', { isAwaited: false }, ''],
  ['has much to do', { isBusy: true }, 'silent'],
])('a page that %s', (_, { answers = false, isAwaited = true, isBusy = false }, told) => {
  const heard: string[] = [];
  const watch = watchAnswers({
    ask: () => void (answers && queueMicrotask(() => watch.answered())),
    isAwaited: () => isAwaited,
    isBusy: () => isBusy,
    onSilence: (isSilent) => isSilent && heard.push('silent'),
    onLoss: () => {
      heard.push('lost');
      watch.stop();
    },
  });
  vi.advanceTimersByTime(4000);
  expect(heard).toEqual([]);
  // The async form lets queued answers in between ticks. Silence is told at the 5th unanswered
  // tick and loss at the 11th; a busy page would be lost at the 21st, which these 20 don't reach.
  return vi.advanceTimersByTimeAsync(16_000).then(() => {
    watch.stop();
    expect(heard.join(' ')).toBe(told);
  });
});
