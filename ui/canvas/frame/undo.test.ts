/*
 * Drives a real bridge through changes of args and globals and checks what each undo brings back:
 * which changes merge into one step, which never do, how many steps are kept, and what remains of
 * them for another story. The clock is faked, so the pauses between changes are exact.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CanvasBridge, createCanvasBridge } from './canvas-bridge.ts';

// Only `Date` is faked, as merging compares times from `Date.now()`. Timers stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

const canUndo = ({ state }: CanvasBridge) => state.get().undoSteps.length > 0;
const open = () => createCanvasBridge({ current: null });
const later = (time: number) => vi.setSystemTime(Date.now() + time);

test('changes of one arg that follow each other within a second are undone together', () => {
  const bridge = open();
  const undone = () => {
    bridge.undo();
    return bridge.state.get().args;
  };
  // The last label comes 1800 ms after the first, yet all three merge: each change renews the
  // step's time, so only the 900 ms since the previous one count.
  for (const label of ['S', 'Sa', 'Sav']) {
    bridge.setArg('label', label);
    later(900);
  }
  bridge.setArg('size', 'l');
  expect([undone(), undone()]).toEqual([{ label: 'Sav' }, {}]);

  // 1500 ms is past the limit of 1000, so each label is a step of its own.
  for (const label of ['A', 'B', 'C']) {
    bridge.setArg('label', label);
    later(1500);
  }
  expect([undone(), undone(), undone()]).toEqual([{ label: 'B' }, { label: 'A' }, {}]);
  expect(canUndo(bridge)).toBe(false);
});

test('a global, a cleared arg and a reset are steps of their own, however fast they come', () => {
  const bridge = open();
  bridge.setGlobal('theme', 'dark');
  bridge.setGlobal('theme', 'light');
  bridge.setArg('label', 'A');
  bridge.clearArg('label');
  bridge.setArg('size', 'l');
  bridge.resetArgs();
  const steps: unknown[] = [];
  while (canUndo(bridge)) {
    bridge.undo();
    const { args, globals } = bridge.state.get();
    steps.push([args, globals.theme]);
  }
  expect(steps).toEqual([
    [{ size: 'l' }, 'light'],
    [{}, 'light'],
    [{ label: 'A' }, 'light'],
    [{}, 'light'],
    [{}, 'dark'],
    [{}, undefined],
  ]);
});

test('a hundred steps are kept, and for another story those of globals', () => {
  const bridge = open();
  // These are 101 changes for 100 places. The oldest step drops out, so undoing everything still
  // leaves `arg0` set.
  for (let size = 0; size <= 100; size++) bridge.setArg(`arg${size}`, size);
  while (canUndo(bridge)) bridge.undo();
  expect(bridge.state.get().args).toEqual({ arg0: 0 });
  bridge.setArg('size', 1);
  bridge.setGlobal('theme', 'dark');
  bridge.setArg('size', 2);
  // Of the three steps only the global's outlives the change of story, so a single undo empties
  // the list.
  bridge.selectStory('card--plain');
  bridge.undo();
  const { args, globals } = bridge.state.get();
  expect([canUndo(bridge), args, globals]).toEqual([false, {}, {}]);
});
