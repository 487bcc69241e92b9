import http, { type ClientRequest, type RequestOptions } from 'node:http';
import https from 'node:https';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';
import { wellFormedJson } from '../../common/text/well-formed-json.ts';
import { sendableHeaders } from '../settings/sendable-headers.ts';

export const USER_AGENT = { 'user-agent': 'Corvalen' };
export const ANTHROPIC_VERSION = { 'anthropic-version': '2023-06-01' };

/** Nothing for a server that needs no key: some refuse one that is empty. */
export const bearer = (key: string | null): Record<string, string> => (key ? { authorization: `Bearer ${key}` } : {});

export interface JsonQuestion {
  address: URL;
  headers: Record<string, string>;
  body: unknown;
}

/** How a request goes out. Tests bring their own to look at what would reach a public host. */
export type HttpRequest = (address: URL, options: RequestOptions) => ClientRequest;

const httpRequest: HttpRequest = (address, options) =>
  (address.protocol === 'https:' ? https : http).request(address, options);

/** Sends a question. A header of its own replaces the usual one. */
export function postJson(
  { address, headers, body }: JsonQuestion,
  { request = httpRequest, ...options }: RequestOptions & { request?: HttpRequest },
): ClientRequest {
  const bytes = Buffer.from(wellFormedJson(body));
  const sent = request(address, {
    ...options,
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      ...USER_AGENT,
      ...sendableHeaders(headers),
      'content-length': bytes.length,
    },
  });
  sent.end(bytes);
  return sent;
}

export function endpointOf(baseUrl: string, path: string): URL {
  const address = URL.parse(withoutTrailingSlashes(baseUrl) + path);
  if (!address || !/^https?:$/.test(address.protocol)) {
    throw new Error(`The AI provider has no usable address: "${baseUrl}". It has to begin with http:// or https://.`);
  }
  return address;
}
