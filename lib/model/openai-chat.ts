import type { AgentStreamRequest } from '../../common/agent/agent-stream.ts';
import { errorStatus } from '../../common/agent/error-status.ts';
import type { ContentBlock, MakersFields, ModelMessage } from '../../common/agent/model-messages.ts';
import { dataUrlOf, spokenAndCalled, toolResultsOf } from './tool-results.ts';

export type ModelRequest = Pick<AgentStreamRequest, 'system' | 'messages' | 'tools' | 'max_tokens'>;

type ChatPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

interface ToolCall {
  id: string;
  type: 'function';
  function: { name: string; arguments: string };
  extra_content?: unknown;
}

interface ToolMessage {
  role: 'tool';
  tool_call_id: string;
  content: string;
}

export type ChatMessage =
  | { role: 'system' | 'user'; content: string | ChatPart[] }
  | ({ role: 'assistant'; content: string | null; tool_calls?: ToolCall[] } & Omit<MakersFields, 'ofCalls'>)
  | ToolMessage;

const MISSING_TOOL_RESULT = 'Error: this tool call produced no result (the run was interrupted before it finished).';

/** The question as servers with the chat-completions form take it. */
export function translateRequestToOpenAI({ system, messages, tools, max_tokens }: ModelRequest, model: string) {
  return {
    model,
    stream: true,
    stream_options: { include_usage: true },
    messages: inTurns(
      normalizeToolMessages([
        ...(system ? [{ role: 'system' as const, content: system }] : []),
        ...messages.flatMap(chatMessages),
      ]),
    ),
    ...(max_tokens && { max_completion_tokens: max_tokens }),
    ...(tools?.length && {
      tools: tools.map(({ name, description, input_schema }) => ({
        type: 'function',
        function: { name, description, parameters: input_schema },
      })),
    }),
  };
}

/** Some makers want these back, and others refuse them. */
const MAKERS_FIELDS = ['reasoning_content', 'reasoning_details', 'extra_content'];
const LIMITS = ['max_completion_tokens', 'max_output_tokens', 'max_tokens'];

/**
 * The question without the fields for which a strict server has refused it; null when it was refused for something else.
 * All others need them: without the option nobody counts tokens. A server that doesn't know the limit's newer name gets the
 * older one, and none at all where the model can't write that much, or its window can't hold that much beside the question.
 */
export function withoutRefusedFields(body: object, { error: reason }: { error: string }): object | null {
  if (![400, 422].includes(errorStatus(reason))) return null;
  const names = [...MAKERS_FIELDS, ...LIMITS, 'stream_options'].filter((name) => reason.includes(name));
  const refused = names.includes('max_tokens') || /\bin the completion\b/.test(reason) ? [...names, ...LIMITS] : names;
  const sent = JSON.stringify(body);
  const taken = JSON.stringify(body, (name, value) => (refused.includes(name) ? undefined : value));
  if (taken === sent) return null;
  const { max_completion_tokens: limit } = body as { max_completion_tokens?: number };
  const isRenamed = limit && refused.includes('max_completion_tokens') && !refused.includes('max_tokens');
  return { ...JSON.parse(taken), ...(isRenamed && { max_tokens: limit }) };
}

function chatMessages({ role, content, makersFields }: ModelMessage): ChatMessage[] {
  if (role === 'assistant') return [assistantMessage(content, makersFields)];
  if (role !== 'user') return [];
  if (typeof content === 'string') return [{ role, content }];
  const results = toolResultsOf(content);
  if (results.length === 0) return [{ role, content: partsOf(content) }];
  const images = results.flatMap((result) => result.images);
  const which =
    images.length === 1
      ? 'The tool result above includes this image:'
      : `The tool results above include these ${images.length} images:`;
  return [
    ...results.map(({ callId, text }) => ({ role: 'tool' as const, tool_call_id: callId, content: text })),
    ...(images.length > 0 ? [{ role, content: partsOf([{ type: 'text', text: which }, ...images]) }] : []),
  ];
}

function assistantMessage(content: ModelMessage['content'], makersFields: MakersFields = {}): ChatMessage {
  const { text, calls } = spokenAndCalled(content);
  const { reasoning_content, reasoning_details, ofCalls = {} } = makersFields;
  return {
    role: 'assistant',
    content: thoughtsIn(content) + text || null,
    ...(reasoning_content !== undefined && { reasoning_content }),
    ...(reasoning_details && { reasoning_details }),
    ...(calls.length > 0 && {
      tool_calls: calls.map(({ id, ...call }, at) => ({
        id,
        type: 'function' as const,
        function: call,
        ...(at in ofCalls && { extra_content: ofCalls[at] }),
      })),
    }),
  };
}

/** As they came, before the text. */
const thoughtsIn = (content: ModelMessage['content']) =>
  typeof content === 'string'
    ? ''
    : content.map((block) => (block.type === 'thinking' ? `<think>${block.thinking}</think>` : '')).join('');

/** Servers that know no images take only plain text. */
function partsOf(blocks: readonly ContentBlock[]): string | ChatPart[] {
  const parts = blocks.flatMap((block): ChatPart[] => {
    if (block.type === 'text') return [{ type: 'text', text: block.text }];
    return block.type === 'image' ? [{ type: 'image_url', image_url: { url: dataUrlOf(block) } }] : [];
  });
  const [first] = parts;
  return parts.length === 1 && first?.type === 'text' ? first.text : parts;
}

/**
 * In this form the answers to a message's calls follow it at once, one for each call and no others. A run that was
 * interrupted leaves calls without an answer, or puts something between.
 */
export function normalizeToolMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages.flatMap((message, at): ChatMessage[] => {
    if (message.role === 'tool') return [];
    if (message.role !== 'assistant' || !message.tool_calls) return [message];
    const next = messages.findIndex(({ role }, place) => place > at && role === 'assistant');
    const answers = messages.slice(at + 1, next === -1 ? undefined : next).filter((later) => later.role === 'tool');
    const answerTo = ({ id }: ToolCall): ChatMessage =>
      answers.find((answer) => answer.tool_call_id === id) ?? {
        role: 'tool',
        tool_call_id: id,
        content: MISSING_TOOL_RESULT,
      };
    return [message, ...message.tool_calls.map(answerTo)];
  });
}

const HEARD = 'I have the results.';

/**
 * Some models know only turns: a user who speaks once, and an answer to each result before the user speaks again. Others
 * take that, too.
 */
function inTurns(messages: readonly ChatMessage[]): ChatMessage[] {
  const turns: ChatMessage[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (message.role === 'user' && last?.role === 'user') {
      turns[turns.length - 1] = { role: 'user', content: joined(last.content, message.content) };
      continue;
    }
    if (message.role === 'user' && last?.role === 'tool') {
      const thinks = turns.findLast((turn) => turn.role === 'assistant')?.reasoning_content !== undefined;
      turns.push({ role: 'assistant', content: HEARD, ...(thinks && { reasoning_content: '' }) });
    }
    turns.push(message);
  }
  return turns;
}

function joined(one: string | ChatPart[], other: string | ChatPart[]): string | ChatPart[] {
  if (typeof one === 'string' && typeof other === 'string') return `${one}\n\n${other}`;
  return [one, other].flatMap((content): ChatPart[] =>
    typeof content === 'string' ? [{ type: 'text', text: content }] : content,
  );
}
