import type { CorvalenHostedModel } from '../../../common/account/settings.ts';
import type { AgentStreamRequest, ReasoningEffort } from '../../../common/agent/agent-stream.ts';
import type {
  ContentBlock,
  ModelMessage,
  ToolDefinition,
  ToolResultBlock,
} from '../../../common/agent/model-messages.ts';

/** One turn's question to the model, whichever way it goes. */
export interface ModelQuestion {
  system: string;
  messages: readonly ModelMessage[];
  tools: readonly ToolDefinition[];
  signal?: AbortSignal;
  /** Only the hosted provider has tiers and efforts. */
  model?: CorvalenHostedModel;
  reasoningEffort?: ReasoningEffort;
}

const MAX_ANSWER_TOKENS = 16_384;

export function questionBody(question: ModelQuestion): Omit<AgentStreamRequest, 'streamId'> {
  const { system, messages, tools, model, reasoningEffort } = question;
  return {
    system,
    messages: sendableMessages(messages),
    tools,
    max_tokens: MAX_ANSWER_TOKENS,
    ...(model && { model }),
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
  };
}

/**
 * The conversation without what a provider refuses: blank text, and messages that hold nothing. A model may end its
 * turn without a word, and every question after that would fail.
 */
function sendableMessages(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages
    .map((message) => {
      const { content } = message;
      return { ...message, content: typeof content === 'string' ? content : filledBlocks(content) };
    })
    .filter(({ content }) => (typeof content === 'string' ? content.trim() : content.length > 0));
}

function filledBlocks<Block extends ContentBlock>(blocks: readonly Block[]): Block[] {
  return blocks
    .filter((block) => block.type !== 'text' || block.text.trim())
    .map((block) => (block.type === 'tool_result' ? { ...block, content: filledResult(block) } : block));
}

/** A tool may succeed without a word, but not fail without one. */
function filledResult({ content, is_error }: ToolResultBlock): ToolResultBlock['content'] {
  const filled = typeof content === 'string' ? content.trim() && content : filledBlocks(content);
  return is_error && filled.length === 0 ? 'The tool failed and gave no reason.' : filled;
}
