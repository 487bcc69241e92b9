/*
 * Puts one short question to the configured model and waits for the whole answer, without a
 * stream. The settings choose one of two `Call` objects, which builds the request and finds the
 * text in the reply; `ask` does the sending between the two. Whatever fails on that way ends as
 * null, so callers need no error handling. The search for a URL is built on top and checks the
 * model's answer before handing it on.
 */
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import { needsKey } from '../../common/account/settings.ts';
import { aiServiceOf } from '../settings/ai-services.ts';
import { getProviderSettings, type ProviderSettings } from '../settings/provider-settings.ts';
import { usesResponsesApi } from './openai-form.ts';
import {
  ANTHROPIC_VERSION,
  bearer,
  endpointOf,
  type HttpRequest,
  type JsonQuestion,
  postJson,
} from './provider-http.ts';
import { armIdleTimeout } from './stream-limits.ts';

/**
 * Given to `armIdleTimeout` for each request, whichever of the two functions here asks.
 */
const EXTRACT_TIMEOUT_MS = 30_000;
const MAX_TOKENS = 256;

const SYSTEM_PROMPT = `You extract a single URL from text and output only the URL, without quotes, prose or Markdown around it.
When the text holds no URL, you output exactly "none".`;

/** A short question to the configured model, for what can do without the answer: null whatever goes wrong. */
export async function askSingleShotLLM(system: string, message: string, request?: HttpRequest): Promise<string | null> {
  // The `await` on `ask` has to stay inside this block: a promise returned as it is would reject
  // past the `catch`.
  try {
    const settings = await getProviderSettings();
    const { provider, model, apiKey } = settings;
    const service = aiServiceOf(provider);
    // A missing key is no obstacle where `needsKey` says that none is needed, and `pays` leaves
    // only services that are paid by key.
    if ((!apiKey && needsKey(settings)) || !model || service?.pays !== 'key') return null;
    const { question, answerIn } = service.form === 'openai' ? chatCall : anthropicCall;
    const answer = answerIn(await ask(question(settings, system, message), request));
    // An empty text counts as no answer, and so does content that isn't text.
    return typeof answer === 'string' && answer ? answer : null;
  } catch {
    return null;
  }
}

/**
 * The two halves belong together: `answerIn` reads only the form that its own `question` asks for.
 */
interface Call {
  question(settings: ProviderSettings, system: string, message: string): JsonQuestion;
  // biome-ignore lint/suspicious/noExplicitAny: whatever is missing in an answer makes it none
  answerIn(body: any): unknown;
}

const anthropicCall: Call = {
  question: ({ baseUrl, apiKey, model }, system, message) => ({
    address: endpointOf(baseUrl, '/messages'),
    headers: { 'x-api-key': apiKey ?? '', ...ANTHROPIC_VERSION },
    body: { model, max_tokens: MAX_TOKENS, system, messages: [{ role: 'user', content: message }] },
  }),
  // Other blocks may come before the text, so the first one of type `text` is taken. Without any,
  // the result is undefined, and the caller answers null.
  answerIn: ({ content }) => content.find(({ type }: { type: string }) => type === 'text')?.text,
};

const chatCall: Call = {
  question: ({ baseUrl, apiKey, model }, system, message) => ({
    address: endpointOf(baseUrl, '/chat/completions'),
    headers: bearer(apiKey),
    body: {
      model,
      // OpenAI's newer models refuse the name that all others know.
      [usesResponsesApi(baseUrl) ? 'max_completion_tokens' : 'max_tokens']: MAX_TOKENS,
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: message },
      ],
    },
  }),
  // An answer without choices throws here, which `askSingleShotLLM` turns into null.
  answerIn: ({ choices }) => choices[0].message.content,
};

async function ask(question: JsonQuestion, request?: HttpRequest): Promise<unknown> {
  const sent = postJson(question, { request });
  armIdleTimeout(sent, EXTRACT_TIMEOUT_MS);
  // It may also break while the answer is read, which then fails.
  sent.on('error', () => {});
  // `once` also rejects when `error` comes first, so a connection that fails before the answer
  // doesn't leave this waiting.
  const [response] = (await once(sent, 'response')) as [IncomingMessage];
  const { statusCode = 0 } = response;
  if (statusCode >= 200 && statusCode < 300) return json(response);
  // The body of a refusal isn't read, so the connection is closed instead of being left open with
  // it.
  sent.destroy();
  throw new Error(`status ${statusCode}`);
}

/** The address of what is described, as the model finds it in a text; null unless it is safe to fetch. */
export async function extractUrlWithLLM(
  text: string,
  { description, hostAllowlist }: { description: string; hostAllowlist: ReadonlySet<string> },
  request?: HttpRequest,
): Promise<string | null> {
  const question = `Extract the URL of the ${description} from this text. If multiple URLs are present, return the one that best matches that description.\n\n---\n${text}\n---`;
  const answer = await askSingleShotLLM(SYSTEM_PROMPT, question, request);
  // "none" is no address and parses to null, as does an address with prose around it. One quote or
  // backtick at either end is forgiven.
  const url = URL.parse(
    (answer ?? '')
      .trim()
      .replace(/^["'`]|["'`]$/g, '')
      .trim(),
  );
  // The host has to be on the list exactly, and `href` is the parsed form, so what is returned is
  // what was checked.
  return url?.protocol === 'https:' && hostAllowlist.has(url.hostname) ? url.href : null;
}
