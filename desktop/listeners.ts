/**
 * Keeps callbacks in a set hidden in a closure; `add` returns the removal, and `call` runs them in
 * the order of adding.
 */
export interface Listeners<Values extends unknown[]> {
  /** Answers how to take it back. */
  add(listener: (...values: Values) => void): () => void;
  call(...values: Values): void;
}

export function listeners<Values extends unknown[]>(): Listeners<Values> {
  const all = new Set<(...values: Values) => void>();
  return {
    add: (listener) => {
      all.add(listener);
      return () => void all.delete(listener);
    },
    call: (...values) => {
      // Goes through a copy, so a listener added meanwhile waits for the next call.
      for (const listener of [...all]) listener(...values);
    },
  };
}

/** Calls its listeners at the first call only. */
export function listenersOnce<Values extends unknown[]>(): Listeners<Values> {
  const { add, call } = listeners<Values>();
  let isDone = false;
  return {
    add,
    call: (...values) => {
      if (isDone) return;
      // Set before the round, so a listener that calls again starts no second one.
      isDone = true;
      call(...values);
    },
  };
}
