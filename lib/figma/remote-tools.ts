import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';

/** The address of Figma's own tool server. */
export const FIGMA_MCP_URL = process.env.CORVALEN_FIGMA_MCP_URL?.trim() || 'https://mcp.figma.com/mcp';

/** A large frame takes longer than the library's own minute. */
const CALL_LIMIT_MS = 5 * 60_000;

const EXPIRED = 'Figma authentication expired. Please reconnect your Figma account in Settings.';

/** What a tool answers: `content` is a list of blocks; `isError` marks a refusal. */
export type ToolAnswer = Record<string, unknown>;

export type CallTool = (name: string, input: object) => Promise<ToolAnswer>;

/**
 * Connections are opened one after the other. Two that found the token expired would both renew it, and the server,
 * which takes each refresh token once, would refuse the second and end the sign-in.
 */
let lastConnect: Promise<unknown> = Promise.resolve();

function connectInTurn(connect: () => Promise<void>): Promise<void> {
  const connected = lastConnect.then(connect, connect);
  lastConnect = connected;
  return connected;
}

/** Lends `work` a connection of its own. */
export async function withFigmaTools<Result>(
  serverUrl: string,
  authProvider: OAuthClientProvider,
  work: (call: CallTool) => Promise<Result>,
): Promise<Result> {
  // Loaded on first use: most of the time that it takes would otherwise be the studio's start.
  const [{ Client }, { StreamableHTTPClientTransport }, { UnauthorizedError }, { ResultSchema }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/client/streamableHttp.js'),
    import('@modelcontextprotocol/sdk/client/auth.js'),
    import('@modelcontextprotocol/sdk/types.js'),
  ]);
  const client: Client = new Client({ name: 'loom-desk', version: '0.3.0' });
  try {
    const transport = new StreamableHTTPClientTransport(new URL(serverUrl), { authProvider });
    await connectInTurn(() => client.connect(transport));
    return await work((name, input) =>
      client.request({ method: 'tools/call', params: { name, arguments: input } }, ResultSchema, {
        timeout: CALL_LIMIT_MS,
      }),
    );
  } catch (error) {
    throw error instanceof UnauthorizedError ? new Error(EXPIRED, { cause: error }) : error;
  } finally {
    await client.close().catch(() => {});
  }
}
