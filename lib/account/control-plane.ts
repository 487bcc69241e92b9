import type { Settings } from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';
import { getCorvalenSessionToken } from '../settings/provider-settings.ts';
import { noteSession } from '../settings/refused-session.ts';
import { sendableHeaders } from '../settings/sendable-headers.ts';
import { controlPlaneAddress } from '../settings/service-addresses.ts';
import { readSettings } from '../settings/settings-store.ts';

const TIME_LIMIT_MS = 30_000;

export interface ControlPlaneAccess {
  controlPlaneUrl: string;
  /** The session's token; without one the control plane is asked as nobody. */
  token: string | null;
  /** How it is asked, where that isn't left to the network alone. */
  http?: HttpClient | undefined;
}

/** Stands before the network, or takes its place in a test. */
export interface HttpClient {
  fetch(address: string, init: RequestInit): Promise<Response>;
}

export interface ControlPlaneRequest {
  /** POST with a body and GET without one, when left out. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Sent as JSON, without the members that have no value. */
  body?: unknown;
  /** In milliseconds, for the whole answer. */
  timeLimit?: number;
  cancel?: AbortSignal;
}

export interface ControlPlaneReply {
  ok: boolean;
  status: number;
  text: string;
  /** The members of the answered record; empty when the answer is none. */
  fields: Record<string, unknown>;
}

/** The control plane has answered, and refused. */
export class TransportError extends Error {
  override readonly name = 'TransportError';
  readonly status: number;
  /** What the control plane calls the reason, for callers that have to decide by it. */
  readonly code: string | undefined;

  constructor(message: string, { status, fields }: Pick<ControlPlaneReply, 'status' | 'fields'>) {
    super(message);
    this.status = status;
    this.code = typeof fields.error === 'string' ? fields.error : undefined;
  }
}

/** The control plane has no such thing. Older ones lack some that today's have. */
export function isMissing(error: unknown): boolean {
  return error instanceof TransportError && error.status === 404;
}

/** Reads the settings afresh unless they are given. */
export async function controlPlaneAccess(stored?: Settings): Promise<ControlPlaneAccess> {
  const settings = stored ?? (await readSettings());
  return { controlPlaneUrl: controlPlaneAddress(settings), token: await getCorvalenSessionToken(settings) };
}

/** For what only a signed-in user can do. Fails with the given sentence when nobody is. */
export async function accountAccess(signedOut: string): Promise<ControlPlaneAccess & { settings: Settings }> {
  const settings = await readSettings();
  const access = await controlPlaneAccess(settings);
  if (!access.token) throw new Error(signedOut);
  return { ...access, settings };
}

/** Every request to the control plane goes through here. Fails only when there is no answer; a refusal is one. */
export async function requestControlPlane(
  { controlPlaneUrl, token, http = globalThis }: ControlPlaneAccess,
  path: string,
  { body, method = body === undefined ? 'GET' : 'POST', timeLimit = TIME_LIMIT_MS, cancel }: ControlPlaneRequest = {},
): Promise<ControlPlaneReply> {
  try {
    const response = await http.fetch(withoutTrailingSlashes(controlPlaneUrl) + path, {
      method,
      headers: {
        accept: 'application/json',
        ...(token && sendableHeaders({ authorization: `Bearer ${token}` })),
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
      signal: AbortSignal.any([AbortSignal.timeout(timeLimit), ...(cancel ? [cancel] : [])]),
    });
    const text = await response.text();
    const isPage = response.headers.get('content-type')?.startsWith('text/html');
    if (response.ok && isPage) throw new UnansweredError(foreignAnswer(controlPlaneUrl));
    if (token && (response.ok || response.status === 401)) noteSession(token, response.ok);
    return { ok: response.ok, status: response.status, text, fields: jsonRecord(text) ?? {} };
  } catch (error) {
    if (cancel?.aborted || error instanceof UnansweredError) throw error;
    throw unanswered(controlPlaneUrl, error);
  }
}

/** Nobody has answered a request: neither it nor the next one is worth trying again at once. */
export class UnansweredError extends Error {
  override readonly name = 'UnansweredError';
}

const foreignAnswer = (address: string) =>
  `Something else answers in place of ${address}, as the login page of a Wi-Fi network does. Open any page in your browser and log in there.`;

/** The sentence for a request without an answer. */
export function unanswered(address: string, error: unknown): UnansweredError {
  const isLate = (error as Error).name === 'TimeoutError';
  return new UnansweredError(
    isLate
      ? `${address} did not answer in time. Try again in a moment.`
      : `${address} could not be reached. Check your internet connection.`,
    { cause: error },
  );
}

interface Question extends ControlPlaneRequest {
  /** The members of a refusal that may hold its reason, the first filled one counting. */
  reasons?: string[];
  /** Said when a refusal gives no reason. */
  failure: string;
}

/** For the account's own requests. Fails with a `TransportError` that says the control plane's reason. */
export async function askControlPlane(
  access: ControlPlaneAccess,
  path: string,
  { reasons = ['error'], failure, ...request }: Question,
): Promise<Record<string, unknown>> {
  const reply = await requestControlPlane(access, path, request);
  if (reply.ok) return reply.fields;
  const reason = reasons.map((key) => filledText(reply.fields[key])).find((text) => text !== null);
  throw new TransportError(reason ?? failure, reply);
}
