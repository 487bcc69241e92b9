/*
 * Passes a run's events on to the caller while noting its last error and whether a filter stopped
 * it. Once the run is over, these notes decide whether the conversation is returned as it is or
 * with its last user message replaced.
 */
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
import { isTooLarge, saysFiltered, WITHOUT_HISTORY } from '../checks/agent-error.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import type { Heard } from './conversation.ts';

export type RunAgent = (options: AgentRunOptions) => Promise<ModelMessage[]>;

/** Has the agent work until the model is done, and keeps of the conversation what can be gone on from. */
export async function hearOut(runAgent: RunAgent, options: AgentRunOptions): Promise<Heard> {
  const { existingMessages = [], withoutHistory } = options;
  let error: string | null = null;
  let isFiltered = false;
  let hasHistory = existingMessages.length > 0;
  const messages = await runAgent({
    ...options,
    ...(withoutHistory && {
      // Once the history is dropped during the run, a later error about size concerns the request
      // alone, just as if there had been no earlier messages.
      withoutHistory(refusal) {
        hasHistory = false;
        return withoutHistory(refusal);
      },
    }),
    onEvent(event) {
      if (event.type === 'error' && !hasHistory && isTooLarge(event.error)) {
        // The event itself is replaced, so the caller hears the same text that is returned as
        // `error`.
        event = { ...event, error: `${event.error} ${WITHOUT_HISTORY}` };
      }
      if (event.type === 'error') error = event.error;
      if (event.type === 'turn_complete') isFiltered = FILTERED_ENDS.has(event.stop_reason);
      options.onEvent(event);
    },
  });
  // An error outweighs how the last turn ended: its text alone then tells whether a filter was at
  // work.
  if (error !== null) isFiltered = saysFiltered(error);
  return { history: isFiltered ? withoutFiltered(messages) : messages, error };
}

const FILTERED_ENDS: ReadonlySet<string> = new Set(['refusal', 'content_filter']);

/** What a provider's filter has stopped would stop every later request, too, also one that begins anew from what was said. */
function withoutFiltered(messages: readonly ModelMessage[]): ModelMessage[] {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const message = messages[asked];
  if (!message) return [...messages];
  const note = "[Left out: the provider's filter let nothing of this through.]";
  // Tool results stay as blocks with their ids, because the calls before them need an answer; only
  // their content gives way to the note.
  const results =
    typeof message.content === 'string' ? [] : message.content.filter(({ type }) => type === 'tool_result');
  const kept = results.map((block) => ({ ...block, content: note }) as ContentBlock);
  const content: ContentBlock[] = kept.length > 0 ? kept : [{ type: 'text', text: note }];
  return [...messages.slice(0, asked), { role: 'user', content }, ...messages.slice(asked + 1)];
}
