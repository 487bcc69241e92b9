import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { isTooLong } from '../checks/agent-error.ts';

/**
 * The conversation with the model after a run that failed with this error, to go on from. A request that the model never
 * answered stays, so that it can be repeated. What may be why the provider refused it goes, since it would be sent again
 * with every later request: its images, or a conversation that doesn't fit into the model any more.
 */
export function historyAfterFailure(messages: readonly ModelMessage[], error: string): ModelMessage[] {
  if (isTooLong(error)) return [];
  const last = messages.at(-1);
  if (last?.role !== 'user' || typeof last.content === 'string') return [...messages];
  const kept = last.content.filter(({ type }) => type !== 'image');
  const count = last.content.length - kept.length;
  if (count === 0) return [...messages];
  const note = `[The ${count === 1 ? 'image' : `${count} images`} of this message could not be sent.]`;
  return [...messages.slice(0, -1), { ...last, content: [{ type: 'text', text: note }, ...kept] }];
}
