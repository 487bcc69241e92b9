import type { ModelMessage } from '../../../common/agent/model-messages.ts';

/**
 * The conversation after a run that failed. A request that the model never answered stays, so that it can be repeated;
 * its images go, since they may be why the provider refused it, and would be sent again with every later request.
 */
export function withoutRefusedImages(messages: readonly ModelMessage[]): ModelMessage[] {
  const last = messages.at(-1);
  if (last?.role !== 'user' || typeof last.content === 'string') return [...messages];
  const kept = last.content.filter(({ type }) => type !== 'image');
  const count = last.content.length - kept.length;
  if (count === 0) return [...messages];
  const note = `[The ${count === 1 ? 'image' : `${count} images`} of this message could not be sent.]`;
  return [...messages.slice(0, -1), { ...last, content: [{ type: 'text', text: note }, ...kept] }];
}
