import type { ModelImage } from './model-images.ts';

/** What happens in a run of the agent, in order: for the screens, and for whoever records it. */
export type AgentEvent =
  | { type: 'text_delta'; text: string }
  /** All text of this answer so far: it isn't for the designer. */
  | { type: 'text_was_thought' }
  | { type: 'tool_use_start'; id: string; name: string }
  /** A piece of the input's JSON text. */
  | { type: 'tool_use_input_delta'; id: string; delta: string }
  | ({ type: 'usage'; durationMs: number } & TokenUsage)
  | { type: 'usage_unavailable'; durationMs: number }
  | ToolResultEvent
  /** Before a wait. `attempt` counts from 1. */
  | { type: 'rate_limit' | 'retry'; message: string; retryAfterSeconds: number; attempt: number }
  /** The model has refused the question, and is asked at once without what may be why. */
  | { type: 'asked_again'; message: string; without: 'thoughts' | 'older pictures' | 'pictures' | 'history' }
  /** Of the pictures that the designer has attached, the model takes only so many. */
  | { type: 'pictures_left_out'; unseen: number; seen: number }
  | { type: 'turn_complete'; stop_reason: string }
  | { type: 'error'; error: string };

export interface TokenUsage {
  inputTokens: number;
  outputTokens: number;
  cacheCreationInputTokens: number;
  cacheReadInputTokens: number;
}

export interface ToolResultEvent {
  type: 'tool_result';
  /** Names the call; its result bears the same. */
  id: string;
  name: string;
  result: string;
  is_error?: boolean;
  /** Absent, as is `input`, for a call that was never carried out. */
  durationMs?: number;
  input?: Record<string, unknown>;
  images?: ModelImage[];
}
