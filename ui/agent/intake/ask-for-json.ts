/** Short questions to the model, whose answers the designer can do without. */
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import type { runAgent } from '../loop/run-agent.ts';

/** Longer than that nobody waits for something that is optional. */
const PATIENCE_MS = 60_000;

export type Run = typeof runAgent;
const readRun = async (): Promise<Run> => (await import('../loop/run-agent.ts')).runAgent;

/** The value that the model answers as JSON; null when there is none, whatever the reason. */
export async function askForJson(
  system: string,
  userMessage: string,
  signal: AbortSignal,
  run?: Run,
): Promise<unknown> {
  const refused = new AbortController();
  try {
    const ask = run ?? (await readRun());
    const messages = await ask({
      system,
      userMessage,
      tools: [],
      model: 'fast',
      reasoningEffort: 'none',
      maxTurns: 1,
      signal: AbortSignal.any([signal, refused.signal, AbortSignal.timeout(PATIENCE_MS)]),
      onEvent({ type }) {
        // The loop would wait, and ask again, for minutes.
        if (type === 'rate_limit') refused.abort();
      },
    });
    return JSON.parse(jsonIn(messages.at(-1)));
  } catch {
    return null;
  }
}

/** Models like to put a code fence around it, and a sentence before that. */
function jsonIn(last: ModelMessage | undefined): string {
  if (last?.role !== 'assistant') return '';
  const { content } = last;
  const text =
    typeof content === 'string' ? content : content.map((block) => (block.type === 'text' ? block.text : '')).join('');
  return (/```(?:json)?([\s\S]*?)```/.exec(text)?.[1] ?? text).trim();
}
