import { beforeEach, expect, test, vi } from 'vitest';
import type { SettingsView } from '../../common/settings.ts';
import { mirrorSettings, refreshSettings, settings } from './settings.ts';

type Answer = (reply: Partial<SettingsView> | Error) => void;
const answers: Answer[] = [];

beforeEach(() => {
  answers.length = 0;
  vi.stubGlobal('fetch', () => {
    const { promise, resolve, reject } = Promise.withResolvers<Response>();
    answers.push((reply) => (reply instanceof Error ? reject(reply) : resolve(Response.json(reply))));
    return promise;
  });
  return () => vi.unstubAllGlobals();
});

test('an answer that comes after a newer one is dropped', async () => {
  const reads = [refreshSettings(), refreshSettings()];
  answers[1]?.({ model: 'newer' });
  await reads[1];
  answers[0]?.({ model: 'older' });
  await reads[0];
  expect(settings.get().model).toBe('newer');
});

test('a setting saved during a read keeps its value', async () => {
  const read = refreshSettings();
  mirrorSettings({ gitAutoCommit: false });
  answers[0]?.({ gitAutoCommit: true, model: 'read' });
  await read;
  expect(settings.get()).toMatchObject({ gitAutoCommit: false, model: 'read' });
});

test('a failed read leaves everything as it was', async () => {
  const before = settings.get();
  const read = refreshSettings();
  answers[0]?.(new Error('offline'));
  expect(await read).toBeNull();
  expect(settings.get()).toBe(before);
});
