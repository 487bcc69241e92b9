import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { openBridgeStream } from '../stream/bridge-stream.ts';
import { openDevelopmentStream, parseAgentError } from '../stream/development-route.ts';
import type { ModelQuestion } from '../stream/model-question.ts';
import { type MessageStreamResult, readMessageStream } from '../stream/read-message-stream.ts';
import { RateLimitError, TransientNetworkError } from '../stream/stream-failures.ts';
import {
  isAbort,
  isRateLimitError,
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
}

/** One answer, asked for as often as it is worth it. Null when there is none: an "error" event has said why. */
export async function askModel(
  question: ModelQuestion,
  { openStream, onEvent, now, sleep }: Attempts,
): Promise<MessageStreamResult | null> {
  const { signal } = question;
  const retry = async (type: 'rate_limit' | 'retry', message: string, retryAfterSeconds: number, attempt: number) => {
    onEvent({ type, message, retryAfterSeconds, attempt });
    await sleep(retryAfterSeconds, signal);
  };
  let rateLimits = 0;
  let breaks = 0;
  for (;;) {
    const startedAt = now();
    try {
      const response = await openStream(question);
      return await readMessageStream(response, onEvent, signal, startedAt, now, callsIn(question.messages));
    } catch (failure) {
      if (isAbort(failure)) throw failure;
      const message = normalizeAgentError(failure);
      if (isRateLimitError(failure)) {
        rateLimits += 1;
        await retry('rate_limit', message, rateLimitWait(failure, rateLimits), rateLimits);
      } else if (isTransientError(failure) && breaks < MAX_TRANSIENT_RETRIES) {
        breaks += 1;
        await retry('retry', message, transientWait(breaks), breaks);
      } else {
        onEvent({ type: 'error', error: message });
        return null;
      }
    }
  }
}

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
  if (rateLimited) throw new RateLimitError(sentence, retryAfterSeconds);
  throw transient ? new TransientNetworkError(sentence) : new Error(sentence);
}
