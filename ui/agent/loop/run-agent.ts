import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ReasoningEffort } from '../../../common/agent/agent-stream.ts';
import type { ModelMessage, ToolDefinition } from '../../../common/agent/model-messages.ts';
import type { CorvalenHostedModel } from '../../../common/settings.ts';
import { type ToolServices, toolServices } from '../tools/services.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';
import { abortableSleep } from './waiting.ts';

export interface AgentRunOptions {
  system: string;
  /** The new turn of the user. Without it the conversation goes on as it stands. */
  userMessage?: string;
  /** In base 64, for the user's turn. */
  images?: readonly { media_type: string; data: string }[];
  tools: readonly ToolDefinition[];
  onEvent(event: AgentEvent): void;
  toolCallbacks?: ToolCallbacks;
  signal?: AbortSignal;
  /** The conversation to go on with. It is never changed. */
  existingMessages?: readonly ModelMessage[];
  maxTurns?: number;
  /** Only the hosted provider has tiers and efforts. */
  model?: CorvalenHostedModel;
  reasoningEffort?: ReasoningEffort;
  /** Takes the place of the bridge and of the development server. */
  createStreamResponse?(
    system: string,
    messages: readonly ModelMessage[],
    tools: readonly ToolDefinition[],
    signal?: AbortSignal,
  ): Promise<Response>;
}

/** What a run reaches beyond itself. Tests bring their own. */
export interface Surroundings {
  services: ToolServices;
  /** In milliseconds. */
  now(): number;
  /** Fails with the "AbortError" as soon as the signal aborts. */
  sleep(seconds: number, signal?: AbortSignal): Promise<void>;
}

export const APPLICATION: Surroundings = { services: toolServices, now: Date.now, sleep: abortableSleep };

/**
 * Works until the model has nothing left to do and answers the whole conversation, also after a failure, which comes
 * as an "error" event. Fails only with the "AbortError" of a cancelled run.
 */
export async function runAgent(
  _options: AgentRunOptions,
  _surroundings: Surroundings = APPLICATION,
): Promise<ModelMessage[]> {
  throw new Error('The agent can’t run in this build yet.');
}
