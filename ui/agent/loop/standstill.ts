/** Notices a run that doesn't get on any more: every round of it is a paid request. */
import type { ToolResultBlock, ToolUseBlock } from '../../../common/agent/model-messages.ts';

const REPEATS_NOTICED = 4;
const REPEATS_GIVEN_UP = 8;
const CUTS_GIVEN_UP = 3;

/** For one run. */
export function createStandstill() {
  /** By call, with its input. */
  const answers = new Map<string, string>();
  const cuts = new Map<string, number>();
  let lastCut: string | null = null;
  let idleRounds = 0;
  let isTold = false;

  return {
    /** After a round whose calls were carried out. Answers whether the model has to be told that it only repeats itself. */
    follow(calls: readonly ToolUseBlock[], results: readonly ToolResultBlock[]): boolean {
      let isIdle = true;
      for (const [index, call] of calls.entries()) {
        const key = `${call.name} ${JSON.stringify(call.input)}`;
        const answer = inShort(results[index]);
        if (answers.get(key) !== answer) isIdle = false;
        answers.set(key, answer);
        cuts.delete(beginningOf(call));
      }
      lastCut = null;
      idleRounds = isIdle ? idleRounds + 1 : 0;
      // Of calls that fail, the model is told as it is.
      const isDue = idleRounds >= REPEATS_NOTICED && !isTold && !results.at(-1)?.is_error;
      isTold = isDue || (isTold && isIdle);
      return isDue;
    },
    /** After a round whose last call came cut off, and was refused. `sent` is the call's input as far as it came. */
    followCut(call: ToolUseBlock, sent?: string): void {
      const beginning = beginningOf(call, sent);
      const isAgain = beginning === lastCut;
      cuts.set(beginning, isAgain ? CUTS_GIVEN_UP : (cuts.get(beginning) ?? 0) + 1);
      lastCut = beginning;
      idleRounds += 1;
    },
    /** Why the run ends here, for the designer; null while there is hope. */
    end(): string | null {
      if (lastCut !== null && (cuts.get(lastCut) === CUTS_GIVEN_UP || idleRounds >= REPEATS_GIVEN_UP)) {
        return `${TOO_LONG}\nCut off last: ${lastCut.split(' ', 1)[0]}`;
      }
      return idleRounds >= REPEATS_GIVEN_UP ? IN_CIRCLES : null;
    },
  };
}

/** A first line is what the designer reads, and has to fit into the notice. */
const TOO_LONG =
  "The model's answers were too long for it again and again. Ask for a smaller piece of the work, or choose a model that gives longer answers.";
const IN_CIRCLES =
  'The agent went in circles: it repeated the same steps without getting on. Say what it should do next, or choose another model.';

export const REPEATING = `Heuristic notice: for ${REPEATS_NOTICED} turns you have only repeated earlier calls, and each gave the answer that you had already. Nothing will change by asking again. Go on with what you know, or finish: tell the user what is done and what is missing. The run ends if you keep repeating yourself.`;

/** The tool and the first of its arguments, which names what the call is about. */
function beginningOf({ name, input }: ToolUseBlock, sent = JSON.stringify(input)): string {
  return `${name} ${/^\s*\{\s*"[^"]*"\s*:\s*"[^"]*"/.exec(sent)?.[0].replace(/\s/g, '') ?? ''}`;
}

/** Pictures are told apart by their size. */
function inShort(result: ToolResultBlock | undefined): string {
  return JSON.stringify(result?.content, (key, value) => (key === 'data' ? String(value).length : value));
}
