import type { ContentBlock, ModelMessage } from '../../common/agent/model-messages.ts';

/**
 * The id of a call as Anthropic and OpenAI take it. A conversation may have begun with a server that has others, and which
 * wants its own back.
 */
export function plainCallId(id: string): string {
  return id.replace(/[^\w-]/g, (character) => `-${character.charCodeAt(0)}-`).slice(-64);
}

export function withPlainCallIds(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) =>
    typeof message.content === 'string' ? message : { ...message, content: message.content.map(withPlainId) },
  );
}

function withPlainId(block: ContentBlock): ContentBlock {
  if (block.type === 'tool_use') return { ...block, id: plainCallId(block.id) };
  if (block.type === 'tool_result') return { ...block, tool_use_id: plainCallId(block.tool_use_id) };
  return block;
}
