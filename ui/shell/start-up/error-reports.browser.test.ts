import { beforeEach, expect, test, vi } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { reportRendererError } from './error-reports.ts';

let reports: unknown[];

beforeEach(() => {
  reports = [];
  standInDesktop({ reportRendererError: (report) => reports.push(report) });
  vi.useFakeTimers({ now: Date.now() + 10_000 });
  return () => vi.useRealTimers();
});

test('failures that follow within a second give one report', () => {
  const first = new Error('first');
  reportRendererError(first);
  // At 999 ms the second is dropped without moving the mark, so at 1000 ms the third goes out.
  vi.advanceTimersByTime(999);
  reportRendererError(new Error('second'));
  vi.advanceTimersByTime(1);
  reportRendererError('a text has no stack');
  expect(reports).toEqual([{ stack: first.stack }, { stack: undefined }]);
});
