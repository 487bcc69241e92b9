import { isRecord } from '../../common/values/records.ts';

interface Cacheable {
  system?: unknown;
  messages?: unknown;
  tools?: unknown;
}

const MARK = { cache_control: { type: 'ephemeral' } };

/**
 * Marks the ends of what stays the same from turn to turn: the tools, the system text, and the conversation so far.
 * Each turn of a run then reads what the turn before has stored. The request itself is left alone.
 */
export function withPromptCaching({ system, messages, tools }: Cacheable): Cacheable {
  return {
    system: withMarkedEnd(system),
    messages: Array.isArray(messages) ? withChangedEnd(messages, markedMessage) : messages,
    tools: Array.isArray(tools) ? withMarkedEnd(tools) : tools,
  };
}

function markedMessage(message: unknown): unknown {
  return isRecord(message) ? { ...message, content: withMarkedEnd(message.content) } : message;
}

function withMarkedEnd(content: unknown): unknown {
  if (typeof content === 'string') return content && [{ type: 'text', text: content, ...MARK }];
  return Array.isArray(content)
    ? withChangedEnd(content, (block) => (isRecord(block) ? { ...block, ...MARK } : block))
    : content;
}

function withChangedEnd(list: readonly unknown[], change: (last: unknown) => unknown): unknown[] {
  return list.length > 0 ? [...list.slice(0, -1), change(list.at(-1))] : [];
}
