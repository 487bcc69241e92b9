import type { AgentStreamFrame } from '../../../common/agent/agent-stream.ts';

/** The provider asks for patience. Worth any number of tries. */
export class RateLimitError extends Error {
  override readonly name = 'RateLimitError';
  /** Absent when the provider doesn't say. */
  readonly retryAfterSeconds: number | undefined;

  constructor(message: string, retryAfterSeconds?: number) {
    super(message);
    this.retryAfterSeconds = retryAfterSeconds;
  }
}

/** The connection or the provider's server failed. The same request may succeed in a moment. */
export class TransientNetworkError extends Error {
  override readonly name = 'TransientNetworkError';
}

/** By its name callers tell a cancelled run from a failed one. */
export function abortFailure(): DOMException {
  return new DOMException('Aborted', 'AbortError');
}

export function failureOf(frame: AgentStreamFrame & { type: 'error' }): Error {
  if (frame.rateLimited) return new RateLimitError(frame.error || 'Rate limit reached.', frame.retryAfterSeconds);
  if (frame.transient) return new TransientNetworkError(frame.error || 'Connection to the provider failed.');
  return new Error(frame.error || 'Stream error');
}
