import { errorStatus } from '../../../common/agent/error-status.ts';
import type { ContentBlock, ModelMessage, TextBlock } from '../../../common/agent/model-messages.ts';
import { isBeyondRepair, WITHOUT_PICTURES } from '../checks/agent-error.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import type { Heard } from './conversation.ts';

export type RunAgent = (options: AgentRunOptions) => Promise<ModelMessage[]>;

/** Has the agent work until the model is done, and keeps of the conversation what can be gone on from. */
export async function hearOut(runAgent: RunAgent, options: AgentRunOptions): Promise<Heard> {
  let error: string | null = null;
  let isFiltered = false;
  const messages = await runAgent({
    ...options,
    onEvent(event) {
      if (event.type === 'error') error = event.error;
      if (event.type === 'turn_complete') isFiltered = FILTERED_ENDS.has(event.stop_reason);
      options.onEvent(event);
    },
  });
  if (isFiltered) return { history: withoutFiltered(messages), error };
  if (error === null) return { history: messages, error };
  if (errorStatus(error) === 413 && !messages.some((message) => withoutImages(message) !== message)) {
    return { history: [], error: `${error} ${WITHOUT_PICTURES}` };
  }
  return { history: historyAfterFailure(messages, error), error };
}

const FILTERED_ENDS: ReadonlySet<string> = new Set(['refusal', 'content_filter']);
/** Some filters look at the question and refuse it as a whole. */
const FILTERED = /content.?(?:filter|management policy|policy)|(?:usage|safety) (?:policy|policies|system)|flagged/i;

/** What a provider's filter has stopped would stop every later request, too. */
function withoutFiltered(messages: readonly ModelMessage[]): ModelMessage[] {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const message = messages[asked];
  if (!message) return [...messages];
  const note = "[Left out: the provider's filter let nothing of this through.]";
  const results =
    typeof message.content === 'string' ? [] : message.content.filter(({ type }) => type === 'tool_result');
  const kept = results.map((block) => ({ ...block, content: note }) as ContentBlock);
  const content: ContentBlock[] = kept.length > 0 ? kept : [{ type: 'text', text: note }];
  return [...messages.slice(0, asked), { role: 'user', content }, ...messages.slice(asked + 1)];
}

/**
 * The conversation with the model after a run that failed with this error, to go on from. A request that the model never
 * answered stays, so that it can be repeated. What may be why the provider refused it goes, since it would be sent again
 * with every later request: its images, or a whole conversation that the model can't take in.
 */
function historyAfterFailure(messages: readonly ModelMessage[], error: string): ModelMessage[] {
  if (isBeyondRepair(error)) return [];
  if (isRefusal(error) && FILTERED.test(error)) return withoutFiltered(messages);
  const last = messages.at(-1);
  if (last?.role !== 'user') return [...messages];
  const bare = withoutImages(last);
  if (bare !== last) return [...messages.slice(0, -1), bare];
  // A model that sees no pictures refuses those, too, that the one before it has seen.
  return isRefusal(error) ? messages.map(withoutImages) : [...messages];
}

const isRefusal = (error: string) => [400, 404, 413, 415, 422].includes(errorStatus(error));

function withoutImages(message: ModelMessage): ModelMessage {
  const { content } = message;
  if (typeof content === 'string') return message;
  const own = content.filter(({ type }) => type === 'image').length;
  const kept = content.filter(({ type }) => type !== 'image').map(withoutShownImages);
  if (own === 0) return kept.some((block, index) => block !== content[index]) ? { ...message, content: kept } : message;
  const note = `[The ${own === 1 ? 'image' : `${own} images`} of this message could not be sent.]`;
  return { ...message, content: [{ type: 'text', text: note }, ...kept] };
}

function withoutShownImages(block: ContentBlock): ContentBlock {
  if (block.type !== 'tool_result' || typeof block.content === 'string') return block;
  if (!block.content.some(({ type }) => type === 'image')) return block;
  const note: TextBlock = { type: 'text', text: '[This image could not be sent.]' };
  return { ...block, content: block.content.map((part) => (part.type === 'image' ? note : part)) };
}
