/*
 * Each body goes through a real `Response` into `parseAgentError`, and the whole failure that
 * comes out is compared.
 */
import { expect, test } from 'vitest';
import { parseAgentError } from './development-route.ts';

// Flags count only as a real `true`, so "yes" becomes false. Without a string as message the raw
// text stands in, alone.
test.each<[body: string, failure: object]>([
  [
    '{"error":{"message":"Slow down"},"rateLimited":true,"retryAfterSeconds":12}',
    { message: 'Slow down', rateLimited: true, retryAfterSeconds: 12, transient: false },
  ],
  [
    '{"error":"Down","rateLimited":"yes","retryAfterSeconds":"12","transient":true}',
    { message: 'Down', rateLimited: false, transient: true },
  ],
  ['{"rateLimited":true}', { message: '{"rateLimited":true}' }],
  ['Bad Gateway', { message: 'Bad Gateway' }],
  ['', { message: '' }],
])('the refusal %j is understood', async (body, failure) => {
  expect(await parseAgentError(new Response(body, { status: 502 }))).toEqual(failure);
});
