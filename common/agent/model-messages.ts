/**
 * The conversation with a model, in the one form that the interface speaks: Anthropic's. The services translate it
 * for other providers.
 */

export interface ModelMessage {
  role: 'user' | 'assistant';
  content: string | ContentBlock[];
  /** Who has said it: the address and the model. Only the model's own messages have it, as `makersFields`. */
  from?: string;
  makersFields?: MakersFields;
  /** The first of its images is the canvas as it was then, which went along by itself. */
  showsCanvas?: true;
}

/**
 * What some makers send along with an answer and want back with it, unchanged, or they refuse every later request. It is
 * for nobody else, and neither shown nor logged.
 */
export interface MakersFields {
  reasoning_content?: string;
  reasoning_details?: unknown[];
  /** `extra_content` of single calls, by their place in the answer. */
  ofCalls?: Record<number, unknown>;
}

export type ContentBlock = TextBlock | ImageBlock | ToolUseBlock | ToolResultBlock | ThoughtBlock;

/**
 * What a model has thought before it went on. It wants that back between its calls, unchanged and in its place; nobody else
 * does. Neither shown nor logged.
 */
export type ThoughtBlock =
  { type: 'thinking'; thinking: string; signature?: string } | { type: 'redacted_thinking'; data: string };

export const isThought = (block: ContentBlock): block is ThoughtBlock =>
  block.type === 'thinking' || block.type === 'redacted_thinking';

export interface TextBlock {
  type: 'text';
  text: string;
}

export interface ImageBlock {
  type: 'image';
  source: {
    type: 'base64';
    /** Providers take "image/png", "image/jpeg", "image/gif" and "image/webp". */
    media_type: string;
    /** Without a data URL's head. */
    data: string;
  };
}

export interface ToolUseBlock {
  type: 'tool_use';
  id: string;
  name: string;
  input: Record<string, unknown>;
}

export interface ToolResultBlock {
  type: 'tool_result';
  tool_use_id: string;
  content: string | (TextBlock | ImageBlock)[];
  is_error?: boolean;
}

/** A tool as a model is told of it. */
export interface ToolDefinition {
  name: string;
  description?: string;
  /** A JSON schema of an object. */
  input_schema: Record<string, unknown>;
}

/** The id of a call by its place in a conversation, from 1. Nine letters and digits: the strictest provider takes nothing else. */
export const callIdAt = (place: number): string => `call${`${place}`.padStart(5, '0')}`;
