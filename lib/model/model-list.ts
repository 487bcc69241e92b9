/*
 * Answers which models the provider in effect offers. Where the settings or a plugin's declaration
 * already say so, no request is made; otherwise the endpoint `/models` under the base URL is
 * asked. The headers carry the key, so redirects are followed by hand and only within the same
 * host. Whatever goes wrong on the way, in the status or in the body becomes an `Error` whose
 * message can be shown.
 */
import { isPluginProvider, type ModelList, needsKey } from '../../common/account/settings.ts';
import { formatProviderError } from '../../common/agent/provider-errors.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';
import { isRecord } from '../../common/values/records.ts';
import { readUpTo } from '../files/limited-body.ts';
import { requirePluginAIProvider } from '../plugins/ai-providers.ts';
import { type AIService, requireAIService } from '../settings/ai-services.ts';
import { followClaudeList } from '../settings/default-claude.ts';
import { getProviderSettings } from '../settings/provider-settings.ts';
import { sendableHeaders } from '../settings/sendable-headers.ts';
import { ANTHROPIC_VERSION, bearer, USER_AGENT } from './provider-http.ts';

/**
 * One limit for all hops together and for reading the body, because they share one signal.
 */
const LIMIT_MS = 15_000;
const MAX_BYTES = 10 * 1024 * 1024;
/**
 * Counts requests, not redirects: the first one and four that are followed. If the fifth answer
 * redirects as well, the search is given up.
 */
const MOST_HOPS = 5;

/** The models of the provider in effect. */
export async function fetchModels(): Promise<ModelList> {
  const settings = await getProviderSettings();
  // A plugin brings its own address and headers, so neither the check for a key nor the list of
  // services applies to it.
  if (isPluginProvider(settings.provider)) return pluginModels(settings.provider);
  const service = requireAIService(settings.provider);
  // Comes before the hosted case, so that whoever isn't signed in gets this error and not a list.
  if (!settings.apiKey && needsKey(settings)) throw new Error('No API key configured');
  // The hosted service routes by tier and lists nothing.
  if (service.pays === 'session') return listOf([settings.model]);
  const list = await requestModels(settings.baseUrl, credentials(service, settings.apiKey), service);
  // Only this provider's list may move the default Claude, not that of another server in the same
  // form.
  if (settings.provider === 'anthropic') followClaudeList(list.data);
  return list;
}

async function pluginModels(id: string): Promise<ModelList> {
  const { declaration, baseUrl, headers } = await requirePluginAIProvider(id);
  // An empty array is truthy, so a declared `[]` is final and the endpoint isn't asked. A command
  // without models gives an empty list.
  if (declaration.models || declaration.type === 'command') return listOf(declaration.models ?? []);
  if (!baseUrl) throw new Error(`AI provider "${id}" does not declare a baseUrl or static models`);
  return requestModels(baseUrl, headers);
}

function credentials({ form }: AIService, apiKey: string | null): Record<string, string> {
  return form === 'anthropic' ? { 'x-api-key': apiKey ?? '', ...ANTHROPIC_VERSION } : bearer(apiKey);
}

async function requestModels(
  baseUrl: string,
  headers: Record<string, string>,
  service?: AIService,
): Promise<ModelList> {
  // Anthropic sends twenty at a time unless asked for more.
  const page = service?.form === 'anthropic' ? '?limit=1000' : '';
  // Declared outside the `try`, so that the errors thrown after it don't get "Failed to fetch
  // models" in front.
  let response: Response;
  let body: string;
  try {
    const { address, authorization } = withoutCredentials(`${withoutTrailingSlashes(baseUrl)}/models${page}`);
    // Later headers win: a plugin's may replace the user agent, and a key goes before a password
    // from the address. Headers that can't be sent throw here, before any request.
    response = await askOwnHost(address, { ...USER_AGENT, ...authorization, ...sendableHeaders(headers) });
    const bytes = await readUpTo(MAX_BYTES, response);
    // `readUpTo` answers null for a body over the limit. Cut JSON couldn't be parsed, so there is
    // nothing to save of it.
    if (bytes === null) throw new Error('the answer is larger than any list of models');
    body = bytes.toString();
  } catch (error) {
    throw new Error(`Failed to fetch models: ${reasonOf(error as Error)}`);
  }
  // Checked after the body has been read, since the provider's own words are in there.
  if (response.status >= 400) {
    throw new Error(formatProviderError(response.status, body, Object.fromEntries(response.headers)).message);
  }
  return modelsIn(body);
}

/** `fetch` by itself takes a key along to wherever the provider's host redirects. */
async function askOwnHost(address: string, headers: Record<string, string>): Promise<Response> {
  const signal = AbortSignal.timeout(LIMIT_MS);
  let at = new URL(address);
  for (let hop = 0; hop < MOST_HOPS; hop++) {
    // With `manual`, `fetch` hands back the redirect itself, and the headers go out again only
    // once its target has been checked.
    const response = await fetch(at, { headers, signal, redirect: 'manual' });
    const location = response.status >= 300 && response.status < 400 && response.headers.get('location');
    if (!location) return response;
    const next = new URL(location, at);
    // `host` includes a port that isn't the default. Going from https to http would send the key
    // in the open, so that is refused even on the same host; the other way is allowed.
    if (next.host !== at.host || (at.protocol === 'https:' && next.protocol !== 'https:')) {
      throw new Error(
        `${at.host} leads on to ${next.origin}, which gets no key. If that is your provider's address, enter it in Settings`,
      );
    }
    at = next;
  }
  throw new Error(`${at.host} only leads from one address to the next`);
}

/** `fetch` refuses an address with a password in it, and repeats it in its error. */
function withoutCredentials(text: string): { address: string; authorization?: Record<string, string> } {
  const address = URL.parse(text);
  if (!address?.username && !address?.password) return { address: text };
  // The address holds both parts percent-encoded, but the header needs the plain text: `p%20w`
  // becomes `p w`. A stray `%` throws, and `requestModels` reports it.
  const credentials = [address.username, address.password].map(decodeURIComponent).join(':');
  address.username = '';
  address.password = '';
  const authorization = `Basic ${Buffer.from(credentials).toString('base64')}`;
  return { address: address.href, authorization: { authorization } };
}

function modelsIn(body: string): ModelList {
  const answer = parsedJson(body);
  // Some servers send the bare list, and null where there are no models yet.
  if (Array.isArray(answer)) return { data: answer };
  if (isRecord(answer) && answer.data === null) return { data: [] };
  // The object is returned whole, so fields next to `data` survive. Its entries aren't checked.
  if (isRecord(answer) && Array.isArray(answer.data)) return answer as unknown as ModelList;
  // A wrong address may be answered with status 200.
  if (isRecord(answer) && answer.error) throw new Error(formatProviderError(undefined, body).message);
  throw new Error('Invalid response from models endpoint');
}

/** `fetch` says only that it failed; what went wrong is the cause. */
function reasonOf(error: Error): string {
  // This is the name that `AbortSignal.timeout` gives its error; the limit of 15000 ms reads "no
  // answer within 15 s".
  if (error.name === 'TimeoutError') return `no answer within ${LIMIT_MS / 1000} s`;
  return error.cause instanceof Error && error.cause.message ? error.cause.message : error.message;
}

function listOf(models: string[]): ModelList {
  return { data: models.map((id) => ({ id })) };
}
