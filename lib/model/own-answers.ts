import { type ContentBlock, callIdAt, isThought, type ModelMessage } from '../../common/agent/model-messages.ts';

/** How the ids of calls begin that came without any. No maker knows them as its own. */
export const MADE_UP_ID = 'toolu_openai_';

/**
 * The conversation as the model `to` takes it up. It gets back unchanged what it has said itself: its thoughts, its calls' ids,
 * and what else its maker wants. Nothing of that is for anybody else, and the calls of others get ids that every provider
 * takes.
 */
export function conversationFor(to: string, messages: readonly ModelMessage[]): ModelMessage[] {
  const ids = callIdsFor(to, messages);
  return messages.map(({ role, content, from, makersFields }) => {
    const isOwn = from === to;
    const blocks = typeof content === 'string' ? content : content.filter((block) => isOwn || !isThought(block));
    return {
      role,
      content: typeof blocks === 'string' ? blocks : blocks.map((block) => withId(block, ids)),
      ...(isOwn && makersFields && { makersFields }),
    };
  });
}

/** The form that names nothing but what was said. */
export const plainMessages = (messages: readonly ModelMessage[]): ModelMessage[] =>
  messages.map(({ role, content }) => ({ role, content }));

function callIdsFor(to: string, messages: readonly ModelMessage[]): Map<string, string> {
  const calls = messages.flatMap(({ content, from }) =>
    typeof content === 'string'
      ? []
      : content.flatMap((block) =>
          block.type === 'tool_use' ? [{ id: block.id, isOwn: from === to && !block.id.startsWith(MADE_UP_ID) }] : [],
        ),
  );
  const own = new Set(calls.flatMap(({ id, isOwn }) => (isOwn ? [id] : [])));
  let place = 0;
  return new Map(
    calls.map(({ id, isOwn }) => {
      place += 1;
      // A server that gives no ids has got such ones from us.
      while (!isOwn && own.has(callIdAt(place))) place += 1;
      return [id, isOwn ? id : callIdAt(place)];
    }),
  );
}

function withId(block: ContentBlock, ids: ReadonlyMap<string, string>): ContentBlock {
  if (block.type === 'tool_use') return { ...block, id: ids.get(block.id) ?? block.id };
  if (block.type === 'tool_result') return { ...block, tool_use_id: ids.get(block.tool_use_id) ?? block.tool_use_id };
  return block;
}
