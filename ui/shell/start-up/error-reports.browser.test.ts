import { beforeEach, expect, test, vi } from 'vitest';
import { reportRendererError } from './error-reports.ts';

let reports: unknown[];

beforeEach(() => {
  reports = [];
  const invoke = async (name: string, argument: unknown) => reports.push([name, argument]);
  window.loomDesk = { isDesktop: true, invoke } as unknown as typeof window.loomDesk;
  vi.useFakeTimers({ now: Date.now() + 10_000 });
  return () => {
    delete window.loomDesk;
    vi.useRealTimers();
  };
});

test('failures that follow within a second give one report', () => {
  const first = new Error('first');
  reportRendererError(first);
  vi.advanceTimersByTime(999);
  reportRendererError(new Error('second'));
  vi.advanceTimersByTime(1);
  reportRendererError('a text has no stack');
  expect(reports).toEqual([
    ['reportRendererError', { stack: first.stack }],
    ['reportRendererError', { stack: undefined }],
  ]);
});
