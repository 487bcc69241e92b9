import { jsonRecord } from '../../../common/text/json-text.ts';
import { isRecord } from '../../../common/values/records.ts';
import { type ModelQuestion, questionBody } from './model-question.ts';
import { abortFailure } from './stream-failures.ts';

/** A refusal of the development server, as far as it says what it is. */
export interface AgentRouteFailure {
  message: string;
  rateLimited?: boolean;
  retryAfterSeconds?: number;
  transient?: boolean;
}

/** Without the desktop shell the server that serves the page asks the model. Answers its refusals too. */
export async function openDevelopmentStream(question: ModelQuestion): Promise<Response> {
  try {
    return await fetch('/api/agent', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(questionBody(question)),
      signal: question.signal ?? null,
    });
  } catch (error) {
    throw question.signal?.aborted ? abortFailure() : error;
  }
}

/** Whatever the body holds, there is a message. */
export async function parseAgentError(response: Response): Promise<AgentRouteFailure> {
  const text = await response.text();
  const body = jsonRecord(text) ?? {};
  const message = isRecord(body.error) ? body.error.message : body.error;
  if (typeof message !== 'string') return { message: text };
  return {
    message,
    rateLimited: body.rateLimited === true,
    ...(typeof body.retryAfterSeconds === 'number' && { retryAfterSeconds: body.retryAfterSeconds }),
    transient: body.transient === true,
  };
}
