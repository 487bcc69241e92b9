/** Work that must not meet: one piece at a time for each key, in the order of its coming, whether the earlier failed or not. */
export function createQueues() {
  /** The last piece of each key. */
  const queues = new Map<string, Promise<unknown>>();
  return {
    take<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
      const turn = (queues.get(key) ?? Promise.resolve()).then(work, work);
      queues.set(key, turn);
      const leave = () => {
        if (queues.get(key) === turn) queues.delete(key);
      };
      turn.then(leave, leave);
      return turn;
    },
    isTaken: (key: string) => queues.has(key),
    /** Resolves once nobody is at work. */
    async settled(): Promise<void> {
      while (queues.size > 0) await Promise.allSettled(queues.values());
    },
  };
}
