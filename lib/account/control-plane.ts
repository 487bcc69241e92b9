import { filledText } from '../../common/filled-text.ts';
import { isRecord } from '../../common/records.ts';
import type { Settings } from '../../common/settings.ts';
import { getCorvalenSessionToken } from '../settings/provider-settings.ts';
import { controlPlaneAddress } from '../settings/service-addresses.ts';
import { readSettings } from '../settings/settings-store.ts';

/** Where the account lives and the key to it, both from one reading of the settings. */
export interface AccountAccess {
  address: string;
  token: string;
  settings: Settings;
}

export async function accountAccess(signedOut: string): Promise<AccountAccess> {
  const settings = await readSettings();
  const token = await getCorvalenSessionToken(settings);
  if (!token) throw new Error(signedOut);
  return { address: controlPlaneAddress(settings), token, settings };
}

interface Question {
  /** Sent as JSON, by POST. Without it the request is a GET. */
  body?: unknown;
  /** In milliseconds. Running out of it fails with the time-out's own message. */
  timeLimit?: number;
  /** The members of a refusal that may hold its reason, the first filled one counting. */
  reasons?: string[];
  /** Said when the control plane can't be reached or gives no reason. */
  failure: string;
}

/** Asks the control plane as the signed-in user; an answer that is no record counts as an empty one. */
export async function askControlPlane(
  { address, token }: AccountAccess,
  path: string,
  { body, timeLimit, reasons = ['error'], failure }: Question,
): Promise<Record<string, unknown>> {
  const posted = body === undefined ? {} : { method: 'POST', body: JSON.stringify(body) };
  let response: Response;
  let answer: unknown;
  try {
    response = await fetch(address + path, {
      ...posted,
      headers: {
        authorization: `Bearer ${token}`,
        accept: 'application/json',
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      signal: timeLimit === undefined ? null : AbortSignal.timeout(timeLimit),
    });
    answer = parsed(await response.text());
  } catch (error) {
    if ((error as Error).name === 'TimeoutError') throw error;
    throw new Error(failure, { cause: error });
  }
  const fields = isRecord(answer) ? answer : {};
  if (response.ok) return fields;
  throw new Error(reasons.map((key) => filledText(fields[key])).find((reason) => reason !== null) ?? failure);
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
