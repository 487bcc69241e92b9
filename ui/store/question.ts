import { createStore } from './store.ts';

/** What plain functions ask the designer in a dialog. One question takes the place of another, which then has no answer. */
export function createQuestion<Asked extends object, Answer>() {
  const state = createStore<{ asked: Asked | null }>({ asked: null });
  let give: (answer: Answer | null) => void = () => {};
  const answer = (given: Answer | null): void => {
    state.set({ asked: null });
    give(given);
  };
  return {
    /** Nothing is asked while `asked` is null. */
    state,
    /** Answers null when the designer breaks it off. */
    ask(asked: Asked): Promise<Answer | null> {
      answer(null);
      const { promise, resolve } = Promise.withResolvers<Answer | null>();
      give = resolve;
      state.set({ asked });
      return promise;
    },
    answer,
  };
}
