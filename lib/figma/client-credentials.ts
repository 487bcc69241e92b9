/*
 * Finds the client id, and the secret if there is one, with which the application presents itself
 * to Figma. Environment variables win over a file in the user folder, and the control plane is
 * asked only when neither gives a client id. All three go through the same check, so a caller gets
 * a filled id or null. The running or finished lookup is kept in the closure of credentialSource
 * and shared by its callers.
 */
import { join } from 'node:path';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { type HttpClient, requestControlPlane } from '../account/control-plane.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { controlPlaneAddress } from '../settings/service-addresses.ts';
import { readSettings, userFolder } from '../settings/settings-store.ts';

const CONTROL_PLANE_FETCH_TIMEOUT_MS = 5_000;
const CONTROL_PLANE_RETRY_MS = 5 * 60 * 1000;

export interface FigmaMcpClientInfo {
  clientId: string;
  clientSecret?: string;
}

interface Surroundings {
  http?: HttpClient;
  now?: () => number;
}

/**
 * Figma admits only the clients that it knows, so none comes with the application. Once found, one stays for the life
 * of the process; that there is none is remembered for five minutes, since screens ask every few seconds.
 */
export function credentialSource({
  http,
  now = Date.now,
}: Surroundings = {}): () => Promise<FigmaMcpClientInfo | null> {
  let lookup: Promise<FigmaMcpClientInfo | null> | null = null;
  let missedAt: number | null = null;

  const look = async () => {
    const near = fromEnvironment() ?? usable(await readJsonLeniently(join(userFolder(), 'figma-mcp-client.json')));
    if (near) return near;
    // Taken before the request, so the time spent waiting for an answer counts towards the five
    // minutes.
    const askedAt = now();
    const found = await fromControlPlane(http).catch(() => null);
    if (!found) missedAt = askedAt;
    return found;
  };
  return () => {
    // After a miss at 0 ms, a call at 299,999 still gets the remembered null, and one at 300,000
    // looks again through all sources.
    if (missedAt !== null && now() - missedAt >= CONTROL_PLANE_RETRY_MS) {
      missedAt = null;
      lookup = null;
    }
    // The promise is kept, not its result, so calls that come during a lookup join it.
    lookup ??= look();
    return lookup;
  };
}

export const getFigmaMcpClientInfo = credentialSource();

function fromEnvironment(): FigmaMcpClientInfo | null {
  const { CORVALEN_FIGMA_MCP_CLIENT_ID, CORVALEN_FIGMA_MCP_CLIENT_SECRET } = process.env;
  return usable({
    clientId: CORVALEN_FIGMA_MCP_CLIENT_ID?.trim(),
    clientSecret: CORVALEN_FIGMA_MCP_CLIENT_SECRET?.trim(),
  });
}

async function fromControlPlane(http?: HttpClient): Promise<FigmaMcpClientInfo | null> {
  // Only the origin counts: a path in the configured address is dropped.
  const { origin } = new URL(controlPlaneAddress(await readSettings()));
  const reply = await requestControlPlane(
    { controlPlaneUrl: origin, token: null, http },
    '/corvalen/desktop/figma-mcp-client',
    { timeLimit: CONTROL_PLANE_FETCH_TIMEOUT_MS },
  );
  return reply.ok ? usable(reply.fields) : null;
}

function usable(stored: unknown): FigmaMcpClientInfo | null {
  if (!isRecord(stored)) return null;
  const clientId = filledText(stored.clientId);
  const clientSecret = filledText(stored.clientSecret);
  // A secret without an id is worth nothing. Without a secret the property is left out altogether.
  return clientId === null ? null : { clientId, ...(clientSecret && { clientSecret }) };
}
