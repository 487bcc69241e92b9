import type { ChildProcess } from 'node:child_process';
import type { Readable } from 'node:stream';
import { wellFormedJson } from '../../common/text/well-formed-json.ts';
import { startProcess } from '../process/run-process.ts';
import { requirePluginAIProvider } from './ai-providers.ts';
import { launchOf } from './plugin-manifest.ts';
import { secretsAmong } from './plugin-registry.ts';
import { followErrorOutput } from './server-output.ts';

const PROTOCOL = 'corvalen.ai-provider.v1';

/** Hears of one answer: its pieces, what went wrong, and exactly once its end. */
export interface CommandStreamListener {
  onChunk(text: string): void;
  onError(message: string): void;
  onDone(): void;
}

/**
 * Starts the program of a plugin's provider for one question. It reads the question from its input and writes the answer
 * to its output, as event text in Anthropic's form. Aborting the signal ends it.
 */
export async function startPluginAIProviderCommandStream(
  id: string,
  request: Record<string, unknown>,
  listener: CommandStreamListener,
  signal?: AbortSignal,
): Promise<ChildProcess> {
  const { plugin, declaration, config } = await requirePluginAIProvider(id);
  if (declaration.type !== 'command') throw new Error(`AI provider "${id}" is not a command provider`);
  if (!declaration.request) throw new Error(`AI provider "${id}" is missing request command configuration`);

  const { command, args, cwd, env } = launchOf(declaration.request, plugin.folder, config);
  const model = typeof request.model === 'string' ? request.model : '';
  const child = startProcess(command, args, {
    cwd,
    env: { ...env, CORVALEN_AI_PROVIDER_ID: id, CORVALEN_AI_MODEL: model },
    signal,
  });
  const log = (text: string) => console.error(`[plugin-ai:${id}]`, text);
  const lastWords = followErrorOutput(child.stderr as Readable, log, secretsAmong(config, plugin.manifest));
  reportEnd(child, lastWords, listener, signal);
  child.stdout?.setEncoding('utf8').on('data', listener.onChunk);
  // A program may answer without reading its question to the end.
  child.stdin?.on('error', () => {});
  child.stdin?.end(
    wellFormedJson({
      protocol: PROTOCOL,
      provider: { id, pluginId: plugin.manifest.id, pluginProviderId: declaration.id, type: declaration.type },
      config,
      request,
    }),
  );
  return child;
}

function reportEnd(
  child: ChildProcess,
  lastWords: () => string,
  { onError, onDone }: CommandStreamListener,
  signal?: AbortSignal,
): void {
  let hasEnded = false;
  const end = (failure?: string) => {
    if (hasEnded) return;
    hasEnded = true;
    if (failure) onError(failure);
    onDone();
  };
  child.on('error', ({ message }) => {
    if (child.pid === undefined) end(`AI provider process failed: ${message}`);
  });
  child.on('close', (code, endedBy) => {
    // Only what was stopped from here may end early and count as an answer.
    if (signal?.aborted || code === 0) end();
    else end(lastWords() || (endedBy ? `process was ended by ${endedBy}` : `process exited with code ${code}`));
  });
}
