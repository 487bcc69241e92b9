/** Which failures of a question to the model are worth another try, and after how long. */
import { saysNoCredit } from '../../../common/agent/account-credit.ts';
import { errorStatus } from '../../../common/agent/error-status.ts';
import { fixedLimit } from '../../../common/agent/fixed-limit.ts';
import { statedWait } from '../../../common/agent/stated-wait.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { abortFailure, RateLimitError, TransientNetworkError } from '../stream/stream-failures.ts';

/** For providers that ask for patience and don't say how much. */
const RATE_LIMIT_BACKOFF_STEP_S = 30;
const RATE_LIMIT_BACKOFF_MAX_S = 300;
export const MAX_TRANSIENT_RETRIES = 3;
const TRANSIENT_BACKOFF_MAX_S = 15;

/** What the network, Node and the providers say of a failure that may pass. */
const TRANSIENT_ERROR_PATTERN =
  /socket hang up|ECONNRESET|ETIMEDOUT|ECONNREFUSED|EPIPE|EAI_AGAIN|overloaded|timed out|connection (?:failed|closed|lost|reset|refused)/i;

export function isAbort(failure: unknown): boolean {
  return failure instanceof Error && failure.name === 'AbortError';
}

export function isRateLimitError(failure: unknown): boolean {
  const text = failureText(failure);
  if (failure instanceof RateLimitError) return true;
  return /rate limit|quota|capacity/i.test(text) && !saysNoCredit(text) && fixedLimit(text) === null;
}

export function isTransientError(failure: unknown): boolean {
  if (failure instanceof TransientNetworkError) return true;
  if (failure instanceof RateLimitError || isAbort(failure)) return false;
  return TRANSIENT_ERROR_PATTERN.test(failureText(failure));
}

/**
 * The question was refused for what it is. A server that is only busy takes it later. The program of a plugin says so in words
 * of its own.
 */
export function isRefusal(failure: unknown): boolean {
  const text = failureText(failure);
  return errorStatus(text) <= 500 && (text.startsWith('API error') || !isTransientError(failure));
}

/** The sentence as the screens show it. */
export function normalizeAgentError(failure: unknown): string {
  const text = failureText(failure);
  return /^(?:API error|Rate limit reached)/.test(text) ? text : `API error: ${text}`;
}

/** In seconds. `attempt` counts from 1. */
export function rateLimitWait(failure: unknown, attempt: number): number {
  const stated = failure instanceof RateLimitError ? failure.retryAfterSeconds : undefined;
  const wait = stated ?? statedWait(failureText(failure), 'try again in about', 'retry after');
  return wait === undefined
    ? Math.min(RATE_LIMIT_BACKOFF_MAX_S, RATE_LIMIT_BACKOFF_STEP_S * attempt)
    : Math.max(1, wait);
}

/** In seconds. `attempt` counts from 1. */
export function transientWait(attempt: number): number {
  return Math.min(TRANSIENT_BACKOFF_MAX_S, 2 ** attempt);
}

/** A timer of more milliseconds than this goes off at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export async function abortableSleep(seconds: number, signal?: AbortSignal): Promise<void> {
  for (let left = seconds * 1000; left > 0; left -= LONGEST_TIMER_MS) {
    await oneTimer(Math.min(left, LONGEST_TIMER_MS), signal);
  }
  if (signal?.aborted) throw abortFailure();
}

function oneTimer(milliseconds: number, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return Promise.reject(abortFailure());
  return new Promise((resolve, reject) => {
    const abort = () => {
      clearTimeout(timer);
      reject(abortFailure());
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', abort);
      resolve();
    }, milliseconds);
    signal?.addEventListener('abort', abort, { once: true });
  });
}
