import { createHash } from 'node:crypto';
import { controlPlaneAccess, requestControlPlane } from '../account/control-plane.ts';
import { getCorvalenSessionToken } from '../settings/provider-settings.ts';

const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;
const BATCH = 50;
const UPLOAD_LIMIT_MS = 10_000;

export interface ProductEvent {
  id: string;
  installation_id: string;
  session_id: string;
  name: string;
  /** Operating system and processor, as Node names them: "darwin-arm64". */
  platform: string;
  app_version: string;
  /** ISO 8601 in UTC. */
  occurred_at: string;
  source: 'desktop';
  duration_ms?: number;
  workflow?: string;
  /** Tells which session was in effect when the event was recorded. Never uploaded. */
  authHash?: string;
}

/** Tells sessions apart without keeping their tokens. Undefined when signed out. */
export async function sessionHash(): Promise<string | undefined> {
  return hashOf(await getCorvalenSessionToken());
}

export function isFresh(event: ProductEvent): boolean {
  return Date.now() - Date.parse(event.occurred_at) <= MAX_AGE_MS;
}

/**
 * Uploads the first events of the queue that may travel together, and answers the ids that the server took. An event
 * is sent with a session's token only when it was recorded under that very session.
 */
export async function uploadBatch(queue: ProductEvent[], cancel: AbortSignal): Promise<Set<string>> {
  const { controlPlaneUrl, token } = await controlPlaneAccess();
  const hash = hashOf(token);
  const isOfSession = (event?: ProductEvent) => hash !== undefined && event?.authHash === hash;
  const signedIn = isOfSession(queue[0]);
  const batch = queue.filter((event) => isOfSession(event) === signedIn).slice(0, BATCH);

  const { ok, fields } = await requestControlPlane(
    { controlPlaneUrl, token: signedIn ? token : null },
    `/api/product-events${signedIn ? '' : '/anonymous'}`,
    { body: { events: batch.map(({ authHash: _, ...event }) => event) }, timeLimit: UPLOAD_LIMIT_MS, cancel },
  );
  const accepted: unknown = fields.accepted;
  if (!ok || !Array.isArray(accepted)) throw new Error('The usage events were not accepted.');
  return new Set(batch.map(({ id }) => id).filter((id) => accepted.includes(id)));
}

function hashOf(token: string | null): string | undefined {
  return token === null ? undefined : createHash('sha256').update(token).digest('hex');
}
