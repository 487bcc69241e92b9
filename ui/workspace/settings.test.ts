/*
 * Lets each test settle the reads of the settings in an order of its own, through the promises in
 * `reads`: index 0 belongs to the test's first `refreshSettings`, index 1 to its second.
 */
import { beforeEach, expect, test } from 'vitest';
import type { SettingsView } from '../../common/account/settings.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { mirrorSettings, refreshSettings, settings } from './settings.ts';

/** Each read is answered when the test says so. */
let reads: PromiseWithResolvers<Partial<SettingsView>>[];

beforeEach(() => {
  reads = [];
  const getSettings = () => {
    const read = Promise.withResolvers<Partial<SettingsView>>();
    reads.push(read);
    return read.promise;
  };
  standInDesktop({ getSettings });
});

test('an answer that comes after a newer one is dropped', async () => {
  const asked = [refreshSettings(), refreshSettings()];
  reads[1]?.resolve({ model: 'newer' });
  await asked[1];
  reads[0]?.resolve({ model: 'older' });
  await asked[0];
  expect(settings.get().model).toBe('newer');
});

test('a setting saved during a read keeps its value', async () => {
  const read = refreshSettings();
  // Has to follow `refreshSettings`, which empties the record of changes. This false is then laid
  // over the read's true, while `model` comes from the read.
  mirrorSettings({ gitAutoCommit: false });
  reads[0]?.resolve({ gitAutoCommit: true, model: 'read' });
  await read;
  expect(settings.get()).toMatchObject({ gitAutoCommit: false, model: 'read' });
});

test('a failed read leaves everything as it was', async () => {
  const before = settings.get();
  const read = refreshSettings();
  reads[0]?.reject(new Error('offline'));
  expect(await read).toBeNull();
  // The same object, not just an equal one: nothing was set at all.
  expect(settings.get()).toBe(before);
});
