import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import type { PluginServerTool, PluginToolResult } from '../../common/extensions/plugins.ts';
import { contentOf } from '../../common/extensions/tool-answer.ts';
import { isRecord } from '../../common/values/records.ts';
import { isFolder } from '../files/folders.ts';
import { startProcess } from '../process/run-process.ts';
import { followErrorOutput, withoutSecrets } from './server-output.ts';

/** For the first answer, and for the list of tools; npx may have to fetch the server first. */
const START_LIMIT_MS = 120_000;
/** Without an answer or a word of progress. */
const CALL_LIMIT_MS = 5 * 60_000;
/** The pages that a server's list of tools may have. */
const MOST_PAGES = 1000;
/** The protocol's error codes. */
const METHOD_NOT_FOUND = -32601;
const REQUEST_TIMEOUT = -32001;

export interface ServerProgram {
  command: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** Kept out of the log and out of every error. */
  secrets: string[];
  log: (errorOutput: string) => void;
}

/** A running server of tools that speaks the Model Context Protocol over its standard streams. */
export interface ToolServer {
  tools: PluginServerTool[];
  /** The server is told when the signal ends the call. */
  call(tool: string, input: Record<string, unknown>, signal?: AbortSignal): Promise<PluginToolResult>;
  /** Resolves with why the server ended by itself; never, when it was closed from here. */
  lost: Promise<string>;
  close(): Promise<void>;
}

export async function startToolServer(
  program: ServerProgram,
  signal: AbortSignal,
  limitMs = START_LIMIT_MS,
): Promise<ToolServer> {
  // Loaded on first use: most of the time that it takes would otherwise be the studio's start.
  const [{ Client }, { ResultSchema }, { ServerTransport }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/types.js'),
    import('./server-transport.ts'),
  ]);
  const child = await startChild(program);
  const lastWords = followErrorOutput(child.stderr as Readable, program.log, program.secrets);
  const transport = new ServerTransport(child);
  const client = new Client({ name: 'loom-desk', version: '0.3.0' });
  let isClosed = false;
  const close = () => {
    isClosed = true;
    return transport.close();
  };
  const lost = transport.ended.then(() => {
    if (isClosed) return new Promise<string>(() => {});
    const { exitCode, signalCode } = child;
    const end = transport.fault ?? (signalCode ? `was ended by ${signalCode}` : `ended with exit code ${exitCode}`);
    const reason = reasonIn(lastWords());
    return `The plugin's server ${end}${reason && `: ${reason}`}`;
  });

  /** Servers like to repeat the key that was refused. */
  const showable = ({ message }: Error) => new Error(withoutSecrets(message, program.secrets));

  // Not the library's own way to cancel: it would tell the server so for every request that is long done.
  const giveUp = () => void close();
  signal.addEventListener('abort', giveUp, { once: true });
  if (signal.aborted) giveUp();
  try {
    await client.connect(transport, { timeout: limitMs });
    const tools = await listTools(async (cursor) => {
      const question = { method: 'tools/list', ...(cursor !== undefined && { params: { cursor } }) };
      return client.request(question, ResultSchema, { timeout: limitMs });
    });
    return {
      tools,
      lost,
      close,
      call: async (name, input, signal) => {
        // Read as it comes: a block that this library doesn't know may be one that the agent's model does.
        const question = { method: 'tools/call', params: { name, arguments: input } };
        const limits = {
          timeout: CALL_LIMIT_MS,
          resetTimeoutOnProgress: true,
          onprogress: () => {},
          ...(signal && { signal }),
        };
        const answer = await client.request(question, ResultSchema, limits).catch((error: Error) => {
          throw showable(error);
        });
        return { content: contentOf(answer), isError: answer.isError as boolean | undefined };
      },
    };
  } catch (error) {
    // The library knows only that the connection is closed.
    if (!isClosed && (child.exitCode !== null || child.signalCode !== null)) throw new Error(await lost);
    await close();
    if ((error as { code?: unknown }).code !== REQUEST_TIMEOUT) throw showable(error as Error);
    throw new Error(`The plugin's server did not answer within ${limitMs / 1000} s.`);
  } finally {
    signal.removeEventListener('abort', giveUp);
  }
}

async function startChild({ command, args, cwd, env }: ServerProgram): Promise<ChildProcess> {
  // The system reports a missing folder as a missing program.
  if (!(await isFolder(cwd))) {
    throw new Error(`The folder in which the plugin's server should run is missing: ${cwd}`);
  }
  const child = startProcess(command, args, { cwd, env });
  try {
    await once(child, 'spawn');
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    throw new Error(
      code === 'ENOENT'
        ? `The plugin needs "${command}", which is not on this machine. Install it and switch the plugin on again.`
        : `The plugin's server can't be started: ${message}`,
    );
  }
  return child;
}

/** What an error output says: the error that ended the program, or all but npm's own news. */
function reasonIn(output: string): string {
  const lines = output.split('\n').filter((line) => line.trim() && !/^npm (notice|warn)\b/.test(line));
  return lines.findLast((line) => /^\w*Error\b.*: /.test(line)) ?? lines.join('\n');
}

/** Page after page, up to one that has come before. */
async function listTools(ask: (cursor?: string) => Promise<Record<string, unknown>>): Promise<PluginServerTool[]> {
  const tools: PluginServerTool[] = [];
  const seen = new Set<unknown>();
  let cursor: string | undefined;
  do {
    seen.add(cursor);
    const page = await ask(cursor).catch((error: { code?: unknown }) => {
      // A server of prompts or resources alone.
      if (error.code === METHOD_NOT_FOUND) return {} as Record<string, unknown>;
      throw error;
    });
    if (Array.isArray(page.tools)) tools.push(...page.tools.flatMap(toolOf));
    cursor = typeof page.nextCursor === 'string' ? page.nextCursor : undefined;
  } while (cursor !== undefined && !seen.has(cursor) && seen.size < MOST_PAGES);
  return tools;
}

function toolOf(listed: unknown): PluginServerTool[] {
  if (!isRecord(listed) || typeof listed.name !== 'string') return [];
  const { name, description, inputSchema } = listed;
  return [
    {
      name,
      ...(typeof description === 'string' && { description }),
      input_schema: isRecord(inputSchema) ? inputSchema : { type: 'object' },
    },
  ];
}
