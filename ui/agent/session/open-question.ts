/** A question of the agent to the designer. The tool that asked waits until it is answered, however that comes about. */
export interface OpenQuestion<Answer> {
  ask(answer: (answer: Answer) => void): void;
  /** Answers whether anybody was waiting. */
  answer(answer: Answer): boolean;
  /** For a run that ends before the designer has answered. */
  abandon(): void;
}

export function openQuestion<Answer>(whenAbandoned: Answer): OpenQuestion<Answer> {
  let waiting: ((answer: Answer) => void) | null = null;
  const answer = (given: Answer) => {
    const answered = waiting;
    waiting = null;
    answered?.(given);
    return answered !== null;
  };
  return {
    ask(next) {
      answer(whenAbandoned);
      waiting = next;
    },
    answer,
    abandon: () => void answer(whenAbandoned),
  };
}
