/** Never a failure. */
let earlier: Promise<unknown> = Promise.resolve();

/**
 * A handler of what moves a project between its branches and the cloud, or puts other files onto the disk. They run one
 * at a time, in the order of their calls: a pass must not send one branch's files to another. Only handlers take the
 * turn. Whoever has it and asks again waits for ever, as does whoever asks behind a project's closed gate.
 */
export function inSyncTurn<Arguments extends unknown[], Reply>(
  handler: (...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return (...call) => {
    const reply = earlier.then(() => handler(...call));
    earlier = reply.catch(() => {});
    return reply;
  };
}
