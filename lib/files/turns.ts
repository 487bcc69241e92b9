/** Work that must not meet: one piece at a time for each key, in the order of its coming, whether the earlier failed or not. */
export function createTurns() {
  /** The last piece of each key. */
  const turns = new Map<string, Promise<unknown>>();
  return {
    take<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
      const turn = (turns.get(key) ?? Promise.resolve()).then(work, work);
      turns.set(key, turn);
      const leave = () => {
        if (turns.get(key) === turn) turns.delete(key);
      };
      turn.then(leave, leave);
      return turn;
    },
    isTaken: (key: string) => turns.has(key),
    /** Resolves once nobody is at work. */
    async settled(): Promise<void> {
      while (turns.size > 0) await Promise.allSettled(turns.values());
    },
  };
}
