import type { CorvalenHostedModel } from '../account/settings.ts';
import type { ModelMessage, ToolDefinition } from './model-messages.ts';

/** One streamed question to a model. */
export interface AgentStreamRequest {
  system: string;
  messages: readonly ModelMessage[];
  tools?: readonly ToolDefinition[];
  max_tokens?: number;
  /** Names the stream on which the answer comes; chosen by the caller. */
  streamId: string;
  /** Only the hosted provider has tiers and efforts. */
  model?: CorvalenHostedModel;
  reasoning_effort?: ReasoningEffort;
}

export const REASONING_EFFORTS = ['none', 'low', 'medium', 'high', 'xhigh'] as const;
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number];

export type AgentStreamFrame =
  /** The next piece of the answer as Anthropic's event text. It may end anywhere. */
  | { type: 'chunk'; data: string }
  /** Always followed by "done". */
  | {
      type: 'error';
      error: string;
      rateLimited?: boolean;
      /** Whole seconds; absent when the provider doesn't say. */
      retryAfterSeconds?: number;
      /** The same request may succeed in a moment. */
      transient?: boolean;
    }
  | { type: 'done' };
