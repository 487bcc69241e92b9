import { AsyncLocalStorage } from 'node:async_hooks';
import { isInPassage } from '../files/project-gate.ts';

/** Never a failure. */
let earlier: Promise<unknown> = Promise.resolve();

/** What was begun in a turn and outlives it, such as a question to the user, may ask for one of its own. */
const turn = new AsyncLocalStorage<{ isOver: boolean }>();

/**
 * A handler of what moves a project between its branches and the cloud, or puts other files onto the disk. They run one
 * at a time, in the order of their calls: a pass must not send one branch's files to another. Only handlers take the
 * turn.
 */
export function inSyncTurn<Arguments extends unknown[], Reply>(
  handler: (...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return async (...call) => {
    // Both would wait for ever: for their own end, and for somebody who waits for the gate.
    if (turn.getStore()?.isOver === false) throw new Error('Whoever has the sync’s turn can’t ask for it again.');
    if (isInPassage()) throw new Error('The sync’s turn can’t be had from behind the project’s gate.');
    const own = { isOver: false };
    const reply = earlier.then(() => turn.run(own, async () => handler(...call)));
    earlier = reply
      .catch(() => {})
      .finally(() => {
        own.isOver = true;
      });
    return reply;
  };
}
