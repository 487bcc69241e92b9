import type { Store } from '../../store/store.ts';

interface Replacement {
  consent: string;
}

/** What an install would replace, until the user has answered. */
export type Asked<Question> = (Question & { answer: (isAgreed: boolean) => void }) | null;

/** Installs, once more if the user agrees to what that would replace. Null when nothing was installed. */
export async function installAgreed<Question extends Replacement, Installation extends object>(
  state: Store<{ question: Asked<Question> }>,
  request: (agreed?: Question) => Promise<Installation | Question | null>,
): Promise<Installation | null> {
  let answer = await request();
  while (answer && 'consent' in answer) {
    if (!(await isAgreed(state, answer))) return null;
    answer = await request(answer);
  }
  return answer;
}

function isAgreed<Question>(state: Store<{ question: Asked<Question> }>, question: Question): Promise<boolean> {
  state.get().question?.answer(false);
  return new Promise((resolve) => {
    const answer = (isAgreed: boolean) => {
      state.set({ question: null });
      resolve(isAgreed);
    };
    state.set({ question: { ...question, answer } });
  });
}
