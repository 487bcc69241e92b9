import type { ModelImage } from '../../../common/agent/model-images.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { isTooLarge } from '../checks/agent-error.ts';
import type { PlanReviewResult, QuestionnaireAnswer, ScriptPermission } from '../tools/questions.ts';
import type { KnownFiles } from '../tools/tool-callbacks.ts';
import { type OpenQuestion, openQuestion } from './open-question.ts';
import type { ChatMessage } from './session-state.ts';

/** What the tools of a run have asked the designer. */
export interface Questions {
  questionnaire: OpenQuestion<QuestionnaireAnswer>;
  plan: OpenQuestion<PlanReviewResult>;
  permission: OpenQuestion<ScriptPermission>;
}

/** What a run has of its conversation. */
export interface Turn {
  /** Aborts when the run is stopped, or replaced by another one. */
  signal: AbortSignal;
  /** What was said since the model was last heard out: requests that were broken off, and how far they came. */
  missed: readonly ChatMessage[];
  /** The images of the request, and those of what the model has missed. */
  images: readonly ModelImage[];
  /** The conversation with the model, as the run before left it. */
  history: readonly ModelMessage[];
  /** What the model has seen in it. */
  known: KnownFiles;
  /** For a model that has refused the request with its history. */
  startOver(refusal: string): FreshTurn;
}

/** The turn of a model that knows nothing of the conversation. */
export interface FreshTurn extends Pick<Turn, 'missed' | 'known'> {
  /** From then on that holds for the turn itself. */
  onTaken(): void;
}

export interface Heard {
  /** The conversation with the model, to go on from. */
  history: readonly ModelMessage[];
  /** Why the run failed. */
  error: string | null;
}

export type RunEnd = { how: 'finished' } | { how: 'stopped' } | { how: 'failed'; reason: string };

/** What the model knows when it is asked next. */
export interface Memory extends Pick<Turn, 'history' | 'known'> {
  /** How many of the messages on the screen the history covers. */
  heard: number;
  /** The images of requests that were broken off. */
  unseenImages: readonly ModelImage[];
}

/** For a model that was asked for too much at once: it would read the same long files once more. */
const OVERRUN: ChatMessage = {
  role: 'assistant',
  text: 'I had read too much for one request, and it could not be sent. Of long files I now read only the parts that I need.',
};

/** The memory of a model that has heard nothing. What stands on the screen already, it is told with the next request. */
export const emptyMemory = (heard = 0): Memory => ({
  history: [],
  known: new Map([['conversation', crypto.randomUUID()]]),
  heard,
  unseenImages: [],
});

/** What the designer and the model have said to each other. */
const talkIn = (messages: readonly ChatMessage[]) => messages.filter(({ role }) => role !== 'studio');

export type Conversation = ReturnType<typeof createConversation>;

/**
 * A conversation with the model, one run at a time. A run that is stopped or replaced leaves what the model knows as it
 * was, and the next one tells it what it has missed. `shown` is what stands on the screen.
 */
export function createConversation(shown: () => readonly ChatMessage[]) {
  const questions: Questions = {
    questionnaire: openQuestion({ status: 'skipped' }),
    plan: openQuestion({ status: 'cancelled' }),
    permission: openQuestion({ status: 'denied' }),
  };
  let memory = emptyMemory();
  let current: AbortController | null = null;
  let isRunning = false;

  /** Answers whether that has broken off a run. */
  function stop(): boolean {
    // Tools that wait for the designer don't watch the signal.
    for (const question of Object.values(questions)) question.abandon();
    current?.abort();
    current = null;
    const wasRunning = isRunning;
    isRunning = false;
    return wasRunning;
  }

  /** Takes the place of what is under way. */
  function hold(): AbortSignal {
    stop();
    current = new AbortController();
    return current.signal;
  }

  return {
    questions,
    stop,
    hold,
    memory: () => memory,
    /** Another conversation, or one from before. */
    restart(next = emptyMemory()): void {
      stop();
      memory = next;
    },
    /** Has `work` ask the model, and keeps what came of it. */
    async run(images: readonly ModelImage[], work: (turn: Turn) => Promise<Heard>): Promise<RunEnd> {
      const signal = hold();
      isRunning = true;
      const known = new Map(memory.known);
      const said = shown();
      const missed = talkIn(said.slice(memory.heard));
      const startOver = (refusal: string): FreshTurn => {
        const fresh = emptyMemory().known;
        const onTaken = () => {
          known.clear();
          for (const [thing, content] of fresh) known.set(thing, content);
        };
        return { missed: [...talkIn(said), ...(isTooLarge(refusal) ? [OVERRUN] : [])], known: fresh, onTaken };
      };
      // What was broken off is often sent again.
      const isNew = ({ data }: ModelImage) => !images.some((image) => image.data === data);
      const shownImages = [...memory.unseenImages.filter(isNew), ...images];
      memory = { ...memory, unseenImages: shownImages };
      try {
        const { history } = memory;
        const heard = await work({ signal, missed, images: shownImages, history, known, startOver });
        signal.throwIfAborted();
        const { error } = heard;
        memory = { ...emptyMemory(shown().length), history: heard.history, known };
        return error === null ? { how: 'finished' } : { how: 'failed', reason: error };
      } catch (failure) {
        return signal.aborted ? { how: 'stopped' } : { how: 'failed', reason: failureText(failure) };
      } finally {
        if (!signal.aborted) isRunning = false;
      }
    },
  };
}
