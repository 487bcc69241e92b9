import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { isTooLong } from '../checks/agent-error.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import type { Heard } from './conversation.ts';

export type RunAgent = (options: AgentRunOptions) => Promise<ModelMessage[]>;

/** Has the agent work until the model is done, and keeps of the conversation what can be gone on from. */
export async function hearOut(runAgent: RunAgent, options: AgentRunOptions): Promise<Heard> {
  let error: string | null = null;
  const messages = await runAgent({
    ...options,
    onEvent(event) {
      if (event.type === 'error') error = event.error;
      options.onEvent(event);
    },
  });
  return { history: error === null ? messages : historyAfterFailure(messages, error), error };
}

/**
 * The conversation with the model after a run that failed with this error, to go on from. A request that the model never
 * answered stays, so that it can be repeated. What may be why the provider refused it goes, since it would be sent again
 * with every later request: its images, or a conversation that doesn't fit into the model any more.
 */
function historyAfterFailure(messages: readonly ModelMessage[], error: string): ModelMessage[] {
  if (isTooLong(error)) return [];
  const last = messages.at(-1);
  if (last?.role !== 'user' || typeof last.content === 'string') return [...messages];
  const kept = last.content.filter(({ type }) => type !== 'image');
  const count = last.content.length - kept.length;
  if (count === 0) return [...messages];
  const note = `[The ${count === 1 ? 'image' : `${count} images`} of this message could not be sent.]`;
  return [...messages.slice(0, -1), { ...last, content: [{ type: 'text', text: note }, ...kept] }];
}
