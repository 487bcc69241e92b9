import { useSyncExternalStore } from 'react';

/** State that several screens share. It lives outside React, so that plain functions can change it too. */
export interface Store<State extends object> {
  get(): State;
  /** Fields left out keep their value. */
  set(change: Partial<State>): void;
  /** Answers a function that ends the subscription. */
  subscribe(listener: () => void): () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(change) {
      const names = Object.keys(change) as (keyof State)[];
      if (names.every((name) => Object.is(state[name], change[name]))) return;
      state = { ...state, ...change };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

/**
 * The component renders again only when the selected value changes: `useStore(settings, (now) => now.provider)`.
 * `select` picks, it doesn't build: a new object on every call would never come to rest.
 */
export function useStore<State extends object, Value>(store: Store<State>, select: (state: State) => Value): Value {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}

/**
 * Keeps a late answer from overwriting a newer one. One `createTurns()` for each thing that is loaded:
 *
 *     const isNewest = turn();
 *     const answer = await listPlatforms();
 *     if (isNewest()) platforms.set(answer);
 */
export function createTurns(): () => () => boolean {
  let newest = 0;
  return () => {
    newest += 1;
    const own = newest;
    return () => own === newest;
  };
}
