/*
 * Checks both ways through startWork: work that begins at once passes its failure on to the
 * caller, while work held back by a gate reports it as a notice.
 */
import { expect, onTestFinished, test } from 'vitest';
import { guardWork } from '../../branches/work-gate.ts';
import { notice } from '../../workspace/notice.ts';
import { startWork } from './start-work.ts';

const fail = () => Promise.reject(new Error('Button.css has changed since.'));

test('a control waits for work that begins at once, and for nobody who is still being asked', async () => {
  await expect(startWork('Button', fail)).rejects.toThrow('has changed since');

  let proceed = () => {};
  // The gate keeps the work instead of running it, so startWork resolves although the work will
  // fail later.
  const openGate = guardWork((_, work) => {
    proceed = work;
  });
  onTestFinished(openGate);
  await startWork('Button', fail);
  expect(notice.get().text).toBeNull();
  proceed();
  await expect.poll(() => notice.get().text).toBe('Button.css has changed since.');
});
