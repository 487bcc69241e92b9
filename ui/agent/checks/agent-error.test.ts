/*
 * Holds in place what `classifyAgentError` makes of raw error texts. The first table compares
 * headlines word for word, the second looks at hints and at whether the provider's settings may
 * help, and the last test at the `isNearby` argument. The classifier returns at its first matching
 * branch, so several rows carry the marks of two branches and would fail if the branches changed
 * places.
 */
import { expect, test } from 'vitest';
import { NO_CREDIT } from '../../../common/agent/account-credit.ts';
import { SESSION_ENDED } from '../../../common/agent/session-ended.ts';
import { classifyAgentError, WITHOUT_HISTORY } from './agent-error.ts';

/**
 * Longer than the 160 characters that a headline may have, so it is cut to 157 and an ellipsis.
 * The newline put before it in the table has to be trimmed first, or the first line would be
 * empty.
 */
const long = 'x'.repeat(200);

// Some rows depend on the order of the branches: the 500 about `tools` must be read before the
// general case for 500 and above, and "flagged" before the general 403. The validation rows count
// codes: two of one kind give "2 token references", two and one of another give 3 issues, and a
// text without codes still counts as 1.
test.each([
  ['API error 413: too big', 'The request was too large to send.'],
  ['API error: Request body too large for model', 'The request was too large to send.'],
  ['API error: 401 invalid x-api-key', 'The AI provider rejected the API key.'],
  ['Error 403: forbidden', 'The AI provider rejected the API key.'],
  [
    'API error 403: Country, region, or territory not supported',
    'The AI provider refused the request: Country, region, or territory not supported',
  ],
  ['API error 403: Invalid API key', 'The AI provider rejected the API key.'],
  ['API error 400: API key not valid. Please pass a valid API key.', 'The AI provider rejected the API key.'],
  ['API error 403: Your input was flagged', 'The AI provider’s filter refused the request.'],
  ['API error 400: gemma2:2b does not support tools', 'This model can’t use tools, and the agent works with them.'],
  ['API error 500: tools param requires --jinja flag', 'This model can’t use tools, and the agent works with them.'],
  [`${NO_CREDIT} You exceeded your current quota.`, 'The account at the AI provider has no credit.'],
  [SESSION_ENDED, 'Your session has ended.'],
  ['API error: Error 429', 'The AI provider is rate-limiting requests.'],
  [
    'Rate limit reached for this model/deployment. Try again in about 1 second.',
    'The AI provider is rate-limiting requests.',
  ],
  ['API error: the provider sent no stream of events. It sent: <html>', "The AI provider's answer can't be read."],
  ['Request failed with status 502', 'The AI service is temporarily unavailable.'],
  ['API error 404: network of models unknown', "Couldn't reach the AI service."],
  ['API error 404: no such model\nat line 1', 'API error 404: no such model'],
  ["This model's maximum context length is 128000 tokens", 'The conversation has become too long for the model.'],
  [
    `API error 429: Request too large: Limit 30,000, Requested 41,000. ${WITHOUT_HISTORY}`,
    'The limit of 30,000 tokens at the AI provider is too small for the agent.',
  ],
  ['Error rebuilding tokens: exit 1', 'The token build failed.'],
  ['Style Dictionary gave up', 'The token build failed.'],
  ['API error: connect ECONNREFUSED 127.0.0.1:1', "Couldn't reach the AI service."],
  ['API error: Proxy error: read ECONNRESET', "Couldn't reach the AI service."],
  [`\n${long}`, `${long.slice(0, 157)}…`],
  [
    'Preflight validation failed: [reference_not_found] a\n[reference_not_found] b',
    "Validation caught 2 token references pointing at values that don't exist yet.",
  ],
  [
    'Preflight validation failed: [reference_not_found] a\n[reference_not_found] b\n[type_mismatch] c',
    'Validation caught 3 issues in the generated tokens.',
  ],
  ['preflight validation failed', 'Validation caught 1 issue in the generated tokens.'],
])('%s', (raw, headline) => {
  expect(classifyAgentError(raw).headline).toBe(headline);
});

// The same 413 gives other advice once WITHOUT_HISTORY ends it: starting anew can't help when no
// history was sent. A limit of 0 needs its own branch before the one for large requests, where 0
// would count as no limit.
test.each([
  ['API error 413: too big', /Send your request again/, undefined],
  [`API error 413: too big ${WITHOUT_HISTORY}`, /Shorten it/, true],
  [`API error 429: Request too large: Limit 30000, Requested 41000. ${WITHOUT_HISTORY}`, /64,000 tokens at once/, true],
  ['API error 429: Quota exceeded for free_tier_requests, limit: 0, model: m', /limit raised/, true],
  ['API error 404: model: claude-2', undefined, true],
  ['API error 400: messages: too many', undefined, true],
  ['Max turns reached without completion', undefined, undefined],
])('%s: what helps', (raw, hint, isAboutProvider) => {
  // An undefined column adds no expectation, so a row without a hint says nothing about hints.
  expect(classifyAgentError(raw)).toMatchObject({
    ...(hint && { hint: expect.stringMatching(hint) }),
    ...(isAboutProvider && { isAboutProvider }),
  });
  // `toMatchObject` passes over extra properties, so the missing flag has to be asserted
  // separately.
  if (!isAboutProvider) expect(classifyAgentError(raw).isAboutProvider).toBeUndefined();
});

test('a window that somebody has chosen nearby can be made larger there', () => {
  // "context size" marks it as a length error. The ending matters too: without it the advice would
  // be to send the request again, nearby or not.
  const text = `API error 400: the request exceeds the available context size ${WITHOUT_HISTORY}`;
  expect(classifyAgentError(text, true).hint).toMatch(/^It needs 64,000 tokens\. Set that where the model is loaded/);
  expect(classifyAgentError(text).hint).toMatch(/takes in more/);
});
