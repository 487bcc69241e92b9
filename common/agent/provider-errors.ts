import { counted } from '../text/counted.ts';
import { parsedJson } from '../text/json-text.ts';
import { fieldsOf, isRecord } from '../values/records.ts';
import { NO_CREDIT } from './account-credit.ts';
import type { AgentStreamFrame } from './agent-stream.ts';
import { fixedLimit } from './fixed-limit.ts';
import { statedWait } from './stated-wait.ts';

/** A provider's failed HTTP answer. */
export interface ProviderError {
  statusCode: number | undefined;
  /** A limit, a quota or a lack of capacity: worth waiting for. */
  isRateLimited: boolean;
  retryAfterSeconds?: number;
  /** Begins with "Rate limit reached" or "API error"; the agent loop relies on it. */
  message: string;
}

/** Never fails, whatever the body holds. */
export function formatProviderError(
  statusCode: number | undefined,
  body: string,
  headers: Record<string, string | string[] | undefined> = {},
): ProviderError {
  const text = providerText(body.trim());
  if (lacksCredit(statusCode, body)) {
    return { statusCode, isRateLimited: false, message: `${NO_CREDIT}${text && ` ${text}`}` };
  }
  const isLimit = statusCode === 429 || /rate[ -]limit|quota|capacity/i.test(text);
  const isRateLimited = isLimit && fixedLimit(text) === null;
  const wait = waitFromHeader(headers) ?? statedWait(text, 'retry after');
  const status = statusCode ? ` ${statusCode}` : '';
  const when = wait === undefined ? 'in a little while' : `in about ${duration(wait)}`;
  return {
    statusCode,
    isRateLimited,
    ...(wait !== undefined && { retryAfterSeconds: wait }),
    message: isRateLimited
      ? `Rate limit reached for this model/deployment. Try again ${when}.${text && ` ${text}`}`
      : `API error${status}${text && `: ${text}`}`,
  };
}

export type Refusal = AgentStreamFrame & { type: 'error' };

/** As the interface hears of it. */
export function refusalOf(
  body: string,
  headers?: Record<string, string | string[] | undefined>,
  statusCode?: number,
): Refusal {
  const { message, isRateLimited, retryAfterSeconds } = formatProviderError(statusCode, body, headers);
  return {
    type: 'error',
    error: message,
    rateLimited: isRateLimited,
    ...(retryAfterSeconds !== undefined && { retryAfterSeconds }),
    transient: statusCode !== undefined && statusCode >= 500,
  };
}

/** What providers call their errors in the middle of a stream, where there is no status. */
const STATUS_BY_NAME: Readonly<Record<string, number>> = {
  invalid_request_error: 400,
  authentication_error: 401,
  billing_error: 402,
  permission_error: 403,
  not_found_error: 404,
  request_too_large: 413,
  rate_limit_error: 429,
  rate_limit_exceeded: 429,
  api_error: 500,
  server_error: 500,
  internal_server_error: 500,
  timeout_error: 504,
  overloaded_error: 529,
};

/** The refusal that an error in mid-stream would have been at its beginning. */
export function refusalInStream(error: unknown): Refusal {
  const { code, type, message } = fieldsOf(error);
  const names = [code, type].map((name) => STATUS_BY_NAME[String(name)] ?? Number(name));
  const status = names.find((status) => status >= 400 && status < 600);
  const said = typeof error === 'string' ? error : message || type || 'The provider reported a mid-stream error.';
  return refusalOf(JSON.stringify({ error: { ...fieldsOf(error), message: said } }), undefined, status);
}

/**
 * The codes and sentences of the providers and of the gateways before them. "Quota" alone may also mean a limit by the minute.
 */
function lacksCredit(statusCode: number | undefined, body: string): boolean {
  return (
    statusCode === 402 ||
    /\binsufficient_quota\b|\bbilling_(?:hard_limit_reached|not_active)\b|credit balance is too low|insufficient (?:credits|balance|funds)|budget has been exceeded|reached your specified API usage limits|\bmonthly (?:quota|limit)\b/i.test(
      body,
    )
  );
}

/** Providers put their sentence in different places, and Google wraps all in a list. */
function providerText(body: string): string {
  const { error, message } = [parsedJson(body)].flat().find(isRecord) ?? {};
  const places = [error, ...(isRecord(error) ? [error.message, error.code] : []), message];
  return withReasonBehind(places.find((place) => typeof place === 'string') ?? body, error);
}

/** OpenRouter's own sentence says nothing: what the provider behind it has answered stands beside it. */
export function withReasonBehind(text: string, error: unknown): string {
  const { raw } = fieldsOf(fieldsOf(error).metadata);
  return typeof raw === 'string' ? `${text}: ${providerText(raw)}` : text;
}

function waitFromHeader(headers: Record<string, string | string[] | undefined>): number | undefined {
  const found = Object.entries(headers).find(([name]) => name.toLowerCase() === 'retry-after')?.[1];
  const value = (Array.isArray(found) ? found[0] : found)?.trim() ?? '';
  if (/^\d+(\.\d+)?$/.test(value)) return Math.round(Number(value));
  // The date parser makes a date of nearly everything, such as "-5".
  const moment = /^(mon|tue|wed|thu|fri|sat|sun)/i.test(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(moment) ? undefined : Math.max(0, Math.round((moment - Date.now()) / 1000));
}

function duration(seconds: number): string {
  if (seconds < 60) return counted(seconds, 'second');
  const minutes = Math.ceil(seconds / 60);
  return minutes < 60 ? counted(minutes, 'minute') : counted(Math.ceil(minutes / 60), 'hour');
}
