/*
 * Sends an operation as an HTTP request and answers with the parsed JSON. When that fails, the
 * operation's own description decides whether a substitute answer is given or an error is thrown,
 * and how the error's sentence is read from the response. The device sign-in shares
 * `responseErrorText` for its own requests.
 */
import type { FallbackRequest } from '../../common/contract/operation.ts';

/** Performs an operation's request to the development server that serves the page in an ordinary browser. */
export async function requestFallback(request: FallbackRequest, argument: unknown): Promise<unknown> {
  const route = typeof request.route === 'string' ? request.route : request.route(argument as never);
  const response = await send(request, route, argument);
  if (response?.ok) return response.json();
  // Status 0 stands for a request that got no response at all, so `otherwise` can tell that from
  // an HTTP error.
  const otherwise = request.otherwise?.({ status: response?.status ?? 0 });
  // Without a response and without a substitute this answers undefined and doesn't throw, since
  // there is no body to read a reason from.
  if (otherwise || !response) return otherwise?.answer;
  throw new Error(await failureText(response, request));
}

async function send(request: FallbackRequest, route: string, argument: unknown): Promise<Response | null> {
  const body = request.body ? request.body(argument as never) : argument;
  // Only POST and PATCH carry a body; with other methods the argument reaches the server only as
  // far as the route contains it.
  const hasBody = (request.method === 'POST' || request.method === 'PATCH') && body !== undefined;
  try {
    return await fetch(route, {
      method: request.method,
      ...(hasBody ? { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) } : {}),
    });
  } catch (error) {
    // `fetch` rejects when the network fails, not on a status such as 500, which comes back as a
    // response. So null means unreachable, and only for operations that allow it.
    if (request.answersWhenUnreachable) return null;
    throw error;
  }
}

async function failureText(response: Response, { form, failure }: FallbackRequest): Promise<string> {
  switch (form) {
    case 'fixed':
      return failure;
    case 'readable':
      return responseErrorText(response, failure);
    case 'error':
      // A body that isn't JSON makes this reject with the parse error, where 'lenient' below falls
      // back to `failure`.
      return errorField(await response.json()) || failure;
    case 'lenient':
      return errorField(await response.json().catch(() => ({}))) || failure;
    case 'text':
      return (await response.text()) || failure;
  }
}

/** The sentence that a failed response carries, else the fixed text. Never fails. */
export async function responseErrorText(response: Response, fixed: string): Promise<string> {
  const error = errorField(await response.json().catch(() => null));
  // Trimming serves only to spot a blank sentence; one with words is handed on with its spaces.
  return error.trim() ? error : fixed;
}

/**
 * Takes any parsed body, null included. A missing `error`, or one that isn't a string, gives an
 * empty string, which callers replace with their fixed text.
 */
function errorField(body: unknown): string {
  const error = (body as { error?: unknown } | null)?.error;
  return typeof error === 'string' ? error : '';
}
