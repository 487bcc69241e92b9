import { expect, test } from 'vitest';
import { type BeforeWork, proceedImmediately } from '../../branches/edit-intent.ts';
import { notice } from '../../workspace/notice.ts';
import { startWork } from './start-work.ts';

const fail = () => Promise.reject(new Error('Button.css has changed since.'));

test('a control waits for work that begins at once, and for nobody who is still being asked', async () => {
  await expect(startWork(proceedImmediately, 'Button', fail)).rejects.toThrow('has changed since');

  let proceed = () => {};
  const ask: BeforeWork = (_, work) => {
    proceed = work;
  };
  await startWork(ask, 'Button', fail);
  expect(notice.get().text).toBeNull();
  proceed();
  await expect.poll(() => notice.get().text).toBe('Button.css has changed since.');
});
