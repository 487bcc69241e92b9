/*
 * Signs in to a Figma account and reads designs, variables and pictures through Figma's remote
 * tools. Signing in runs through the callback server, which receives the code from the browser,
 * and through the SDK's auth function, which trades it for tokens. Reading parses the link first,
 * then checks for a client, calls a tool over an authorised connection and turns its answer into
 * the application's own shapes. The sign-in and the connections share one set of means, but use
 * different auth providers.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { FigmaDesignContext, FigmaScreenshotResult, FigmaVariableMap } from '../../common/extensions/figma.ts';
import { AuthCallback } from './auth-callback.ts';
import { ConnectionAuthProvider, clearFigmaMcpTokens, FIGMA_SCOPE, FigmaMcpAuthProvider } from './auth-provider.ts';
import { type FigmaMcpClientInfo, getFigmaMcpClientInfo } from './client-credentials.ts';
import { parseDesignContext } from './design-context.ts';
import { CLIENT_CODE, parseFigmaUrl } from './figma-link.ts';
import { type OutlinedNode, outermostFrames } from './page-outline.ts';
import { type CallTool, FIGMA_MCP_URL, withFigmaTools } from './remote-tools.ts';
import { extractContentFromResult, textOfSuccess } from './tool-answer.ts';
import { parseVariableDefsResponse } from './variable-definitions.ts';

const CODE_WAIT_MS = 120_000;
/** Every answer takes seconds, and Figma counts the calls of an account. */
const MOST_FRAMES = 8;
/** Every file's first page. It has no variables of its own. */
const PAGE_ROOT = '0:1';
const NOT_AVAILABLE =
  'Figma account connection is not available in this build. Use the Corvalen Figma plugin instead (run it from inside your Figma file).';

/** The way into Figma through an account there, and Figma's own tool server. */
export interface FigmaAccount {
  /** Figma admits this build. */
  isAvailable(): Promise<boolean>;
  isConnected(): Promise<boolean>;
  /** Through the system browser, unless what is stored can be renewed. */
  connect(): Promise<{ connected: true }>;
  disconnect(): Promise<{ connected: false }>;
  extractDesign(url: string): Promise<FigmaDesignContext>;
  /**
   * The variables of the first node that has some. Fails, rather than giving an empty map, when
   * none has.
   */
  extractVariables(url: string): Promise<FigmaVariableMap>;
  screenshot(url: string): Promise<FigmaScreenshotResult>;
  /** What one of the server's tools says. Fails with its words when it refuses. */
  ask(tool: string, input: object): Promise<string>;
}

/**
 * Only openAddress has no default. codeWait is in milliseconds.
 */
interface AccountOptions {
  openAddress: (address: string) => Promise<void>;
  serverUrl?: string;
  clientInfo?: () => Promise<FigmaMcpClientInfo | null>;
  callback?: AuthCallback;
  codeWait?: number;
}

export function figmaAccount({
  openAddress,
  serverUrl = FIGMA_MCP_URL,
  clientInfo = getFigmaMcpClientInfo,
  callback = new AuthCallback(),
  codeWait = CODE_WAIT_MS,
}: AccountOptions): FigmaAccount {
  const means = { openAddress, clientInfo, callback };
  // Asked anew each time, as a client may turn up later; remembering it is left to clientInfo.
  const isAvailable = async () => (await clientInfo()) !== null;
  const requireClient = async () => {
    if (!(await isAvailable())) throw new Error(NOT_AVAILABLE);
  };
  // Work that needs several calls makes them all inside one use of this, over the same connection.
  const withTools = async <Result>(work: (call: CallTool) => Promise<Result>) => {
    await requireClient();
    return withFigmaTools(serverUrl, new ConnectionAuthProvider(means), work);
  };

  return {
    isAvailable,
    // Tokens are of no use without a client, so they are looked for only if there is one.
    isConnected: async () => (await isAvailable()) && Boolean(await new FigmaMcpAuthProvider(means).tokens()),

    connect: async () => {
      await requireClient();
      // Has to listen before the browser can be sent back to it. If the port is taken, this fails
      // before a sign-in has begun, so none is left pending.
      await callback.ensureServer();
      const signIn = callback.begin();
      let isConnected = false;
      try {
        const provider = new FigmaMcpAuthProvider(means, signIn.state);
        const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js');
        // AUTHORIZED means that stored tokens could be renewed. Otherwise this call has sent the
        // user to the browser, and the code is still to come.
        if ((await auth(provider, { serverUrl, scope: FIGMA_SCOPE })) !== 'AUTHORIZED') {
          const authorizationCode = await inTime(signIn.code, codeWait);
          // The same provider makes both calls, because the exchange needs the code verifier that
          // belongs to the first.
          await auth(provider, { serverUrl, scope: FIGMA_SCOPE, authorizationCode });
        }
        isConnected = true;
      } finally {
        // Runs on refusal, timeout and failed exchange too. The browser's page waits for this
        // outcome, so isConnected is set only after the last step that can fail.
        signIn.end(isConnected);
      }
      return { connected: true };
    },
    disconnect: async () => {
      // Tokens go first, so the account is signed out even if the server fails to stop.
      await clearFigmaMcpTokens();
      await callback.stopServer();
      return { connected: false };
    },

    extractDesign: async (url) => {
      const target = parseFigmaUrl(url);
      const answer = await withTools((call) => call('get_design_context', { ...target, ...CLIENT_CODE }));
      const { text, screenshot } = await extractContentFromResult(answer);
      return { ...parseDesignContext(url, text), screenshot };
    },
    extractVariables: async (url) => {
      const { fileKey, nodeId } = parseFigmaUrl(url);
      return withTools(async (call) => {
        // An empty id and 0:1 both mean the page as a whole, which has to be broken down into
        // frames.
        const hasNode = nodeId !== '' && nodeId !== PAGE_ROOT;
        const nodes = hasNode ? [{ id: nodeId, name: null }] : await framesOfFirstPage(call, fileKey);
        // One after the other, stopping at the first frame with variables, to spend few calls: at
        // most eight here, after the one for the outline. Results of several frames are never
        // merged.
        for (const { id } of nodes) {
          const answer = await call('get_variable_defs', { fileKey, nodeId: id });
          const variables = parseVariableDefsResponse(textOfSuccess(answer));
          if (Object.keys(variables).length > 0) return variables;
        }
        throw new Error(whatWasRead(nodes));
      });
    },
    screenshot: async (url) => {
      const target = parseFigmaUrl(url);
      return extractContentFromResult(await withTools((call) => call('get_screenshot', target)));
    },
    ask: async (tool, input) => textOfSuccess(await withTools((call) => call(tool, input))),
  };
}

async function framesOfFirstPage(call: CallTool, fileKey: string): Promise<OutlinedNode[]> {
  const frames = outermostFrames(textOfSuccess(await call('get_metadata', { fileKey, nodeId: PAGE_ROOT })));
  if (frames.length > 0) return frames.slice(0, MOST_FRAMES);
  throw new Error(
    'Could not find any nodes in this Figma file. Try a URL with a specific frame selected (node-id parameter).',
  );
}

/** For nodes without variables: those of the file may well be used elsewhere in it. */
function whatWasRead(nodes: OutlinedNode[]): string {
  const names = nodes.map(({ id, name }) => (name ? `“${name}”` : id));
  // Up to four names are shown in full. Of six, the first three are followed by "3 more"; the rest
  // is never "1 more", as five names already leave two.
  const shown = names.length > 4 ? [...names.slice(0, 3), `${names.length - 3} more`] : names;
  const which =
    nodes.length === 1 ? `the frame ${shown[0]}, which uses none` : `these frames, which use none: ${shown.join(', ')}`;
  return `No variables found. Figma was asked about ${which}. Copy the link of a frame that uses the file’s variables, and import that.`;
}

async function inTime(code: Promise<string>, limit: number): Promise<string> {
  // A refusal rejects the code and so ends the race at once. Null can only come from the timer,
  // which doesn't keep the process alive by itself.
  const received = await Promise.race([code, wait(limit, null, { ref: false })]);
  if (received === null) throw new Error('Figma authentication timed out (2 minutes)');
  return received;
}
