/*
 * Gets one answer from the model and decides after each failure whether and how to ask again.
 * askModel opens a stream, reads it to its end and, when either fails, waits, shortens the
 * question or gives up. RefusedQuestion holds the messages of the next attempt, and sight, which
 * the caller hands in, limits how many pictures go along. openModelStream makes the request itself
 * and turns an error response into an error that the loop can sort.
 */
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { openBridgeStream } from '../stream/bridge-stream.ts';
import { openDevelopmentStream, parseAgentError } from '../stream/development-route.ts';
import type { ModelQuestion } from '../stream/model-question.ts';
import { type MessageStreamResult, readMessageStream } from '../stream/read-message-stream.ts';
import { RateLimitError, TransientNetworkError } from '../stream/stream-failures.ts';
import { countPictures, withNewestPictures } from './pictures.ts';
import { type LeftOut, RefusedQuestion, type StartAnew } from './refused-questions.ts';
import { mostPictures, noteSight, type Sight } from './sight.ts';
import {
  isAbort,
  isRateLimitError,
  isRefusal,
  isTransientError,
  MAX_TRANSIENT_RETRIES,
  normalizeAgentError,
  rateLimitWait,
  transientWait,
} from './waiting.ts';

export interface Attempts {
  openStream(question: ModelQuestion): Promise<Response>;
  onEvent(event: AgentEvent): void;
  now(): number;
  sleep(seconds: number, signal?: AbortSignal): Promise<void>;
  sight: Sight;
}

export interface Answered {
  answer: MessageStreamResult;
  /** The conversation as the model has taken it, to go on from. */
  asked: readonly ModelMessage[];
}

/** One answer, asked for as often as it is worth it. Null when there is none: an "error" event has said why. */
export async function askModel(
  question: ModelQuestion,
  { openStream, onEvent, now, sleep, sight }: Attempts,
  startAnew?: StartAnew,
): Promise<Answered | null> {
  const { signal } = question;
  // The limit is read at each use, so a fresh start made after a refusal is cut down by what sight
  // says then.
  const visible = (messages: readonly ModelMessage[]) => withNewestPictures(messages, mostPictures(sight));
  const asked = new RefusedQuestion(
    visible(question.messages),
    startAnew &&
      (async (refusal) => {
        const fresh = await startAnew(refusal);
        return { ...fresh, messages: visible(fresh.messages) };
      }),
  );
  // The event goes out before the wait, so a listener can show how long it will take. Cancelling
  // during the sleep leaves askModel through it, past the catch below.
  const retry = async (type: 'rate_limit' | 'retry', message: string, retryAfterSeconds: number, attempt: number) => {
    onEvent({ type, message, retryAfterSeconds, attempt });
    await sleep(retryAfterSeconds, signal);
  };
  let rateLimits = 0;
  // Rate limits and broken connections are counted apart, and only the breaks have a maximum. Both
  // counts last for this one question.
  let breaks = 0;
  for (;;) {
    // Taken anew for each attempt, so earlier waits don't count as time of this answer.
    const startedAt = now();
    // Holds on to what this attempt sends: shorten puts another list in its place.
    const { messages } = asked;
    try {
      const response = await openStream({ ...question, messages });
      // Reading is inside the try as well, so a stream that breaks halfway is asked for again from
      // its beginning.
      const answer = await readMessageStream(response, onEvent, signal, startedAt, now, callsIn(messages));
      asked.onTaken();
      noteSight(sight, asked);
      // With three pictures attached and one of them sent, unseen is 2 and seen is 1.
      const unseen = attachedNow(question.messages) - attachedNow(messages);
      if (unseen > 0) onEvent({ type: 'pictures_left_out', unseen, seen: attachedNow(messages) });
      return { answer, asked: messages };
    } catch (failure) {
      // Must come first: a cancelled run ends by throwing, with neither a retry nor an "error"
      // event.
      if (isAbort(failure)) throw failure;
      const message = normalizeAgentError(failure);
      // With this true, shorten declines unless the refusal speaks of pictures, and the same
      // question is repeated after a wait.
      const mayPass = isTransientError(failure) && breaks < MAX_TRANSIENT_RETRIES;
      if (isRateLimitError(failure)) {
        rateLimits += 1;
        await retry('rate_limit', message, rateLimitWait(failure, rateLimits), rateLimits);
      } else if (isRefusal(failure) && (await asked.shorten(message, mayPass))) {
        // shorten has already replaced the messages, so the next round sends them at once, without
        // a wait.
        onEvent({ type: 'asked_again', message, without: asked.leftOut as LeftOut });
      } else if (mayPass) {
        breaks += 1;
        await retry('retry', message, transientWait(breaks), breaks);
      } else {
        onEvent({ type: 'error', error: message });
        return null;
      }
    }
  }
}

/** Those that the designer has attached to what is asked just now. */
const attachedNow = (messages: readonly ModelMessage[]) => countPictures(messages.slice(-1), 'attached');

function callsIn(messages: readonly ModelMessage[]): string[] {
  const blocks = messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content));
  return blocks.flatMap((block) => (block.type === 'tool_use' ? [block.id] : []));
}

/** Through the services or, in an ordinary browser, through the server that serves the page. */
export async function openModelStream(question: ModelQuestion): Promise<Response> {
  if (isDesktopShell()) return openBridgeStream(question);
  const response = await openDevelopmentStream(question);
  if (response.ok) return response;
  const { message, rateLimited, retryAfterSeconds, transient } = await parseAgentError(response);
  const sentence = normalizeAgentError(message);
  // A rate limit wins where the response is marked as both, since it may state its own wait.
  if (rateLimited) throw new RateLimitError(sentence, retryAfterSeconds);
  throw transient ? new TransientNetworkError(sentence) : new Error(sentence);
}
