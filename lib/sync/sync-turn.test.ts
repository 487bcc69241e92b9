/*
 * Checks that wrapped handlers run one at a time in call order, and that a call which could only
 * wait for itself is rejected. The first test settles its handlers by hand, so the log shows which
 * have begun; the second asks from inside a turn, behind the gate, and after a turn has ended.
 */
import { AsyncResource } from 'node:async_hooks';
import { expect, test } from 'vitest';
import { withGateClosed } from '../files/project-gate.ts';
import { inSyncTurn } from './sync-turn.ts';

test('turns come one after another, in the order of their calls, whatever became of the ones before', async () => {
  const log: string[] = [];
  const ends = new Map<string, { resolve(): void; reject(error: Error): void }>();
  const work = inSyncTurn((name: string) => {
    log.push(name);
    return new Promise<string>((resolve, reject) => ends.set(name, { resolve: () => resolve(name), reject }));
  });
  const replies = [work('one'), work('two'), inSyncTurn(() => 'three')()];
  await expect.poll(() => log).toEqual(['one']);
  // A failed turn must still let the next begin, so `two` is logged only after this.
  ends.get('one')?.reject(new Error('offline'));
  await expect(replies[0]).rejects.toThrow('offline');
  await expect.poll(() => log).toEqual(['one', 'two']);
  ends.get('two')?.resolve();
  expect(await Promise.all(replies.slice(1))).toEqual(['two', 'three']);
});

test('whoever could only wait for ever is told at once', async () => {
  const ask = inSyncTurn(() => 'never');
  await expect(inSyncTurn(() => ask())()).rejects.toThrow('can’t ask for it again');
  await expect(withGateClosed('/northwind', () => ask())).rejects.toThrow('behind the project’s gate');
  let later = async () => 'nobody';
  // The bound call keeps this turn's context, but the turn is over by then, so it gets its own.
  await inSyncTurn(() => {
    later = AsyncResource.bind(inSyncTurn(() => 'later'));
  })();
  expect(await later()).toBe('later');
});
