import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ModelMessage, ToolDefinition } from '../../../common/agent/model-messages.ts';
import { EXPLORATION_SYSTEM_PROMPT } from '../prompts/exploration.ts';
import type { RunServices } from './run-services.ts';

const EXPLORATION_MAX_TURNS = 8;
const EXPLORATION_TIMEOUT_MS = 45_000;

interface ExplorationRequest {
  /** What the designer asked for. */
  description: string;
  /** The tools that only look around. */
  tools: readonly ToolDefinition[];
  signal: AbortSignal;
  /** Hears of the tools and of the waits, not of the model's text. */
  onEvent(event: AgentEvent): void;
}

/**
 * Has a fast model look around the project, and answers its brief. Whatever goes wrong, the run that follows only lacks
 * the brief; it fails with the "AbortError" when the run itself was cancelled.
 */
export async function runExplorationPrepass(
  { description, tools, signal, onEvent }: ExplorationRequest,
  { runAgent, sleep }: Pick<RunServices, 'runAgent' | 'sleep'>,
): Promise<string | null> {
  signal.throwIfAborted();
  if (tools.length === 0) return null;
  const tooLong = new AbortController();
  const over = new AbortController();
  sleep(EXPLORATION_TIMEOUT_MS / 1000, over.signal).then(
    () => tooLong.abort(),
    () => {},
  );
  try {
    const messages = await runAgent({
      system: EXPLORATION_SYSTEM_PROMPT,
      userMessage: `The user's request is:\n\n${description}\n\nGather context and produce the brief.`,
      tools,
      signal: AbortSignal.any([signal, tooLong.signal]),
      maxTurns: EXPLORATION_MAX_TURNS,
      model: 'fast',
      onEvent(event) {
        if (!['text_delta', 'turn_complete', 'error'].includes(event.type)) onEvent(event);
      },
    });
    return briefOf(messages);
  } catch (failure) {
    if (signal.aborted) throw failure;
    console.warn('[exploration] pre-pass failed:', failure);
    return null;
  } finally {
    over.abort();
  }
}

/** What the pass has said last. One that was cut short may have said something that helps, too. */
function briefOf(messages: readonly ModelMessage[]): string | null {
  const content = messages.findLast(({ role }) => role === 'assistant')?.content ?? '';
  if (typeof content === 'string') return content || null;
  const texts = content.flatMap((block) => (block.type === 'text' ? [block.text] : []));
  return texts.join('\n').trim() || null;
}
