/*
 * Builds the body of a Responses API request from a conversation held in Anthropic's block form.
 * Each message becomes zero or more flat input items: an assistant's text and calls are split up,
 * and tool results become outputs that refer to their call by id. A last pass over the whole list
 * then adds an output for each call that has none.
 */
import type { ContentBlock, ImageBlock, ModelMessage } from '../../common/agent/model-messages.ts';
import type { ModelRequest } from './openai-chat.ts';
import { dataUrlOf, spokenAndCalled, toolResultsOf } from './tool-results.ts';

type InputPart = { type: 'input_text' | 'output_text'; text: string } | { type: 'input_image'; image_url: string };

export type InputItem =
  | { type: 'message'; role: 'user' | 'assistant'; content: InputPart[] }
  | { type: 'function_call'; call_id: string; name: string; arguments: string }
  | { type: 'function_call_output'; call_id: string; output: string };

const NO_RESULT =
  'No result was recorded for this call (the session was interrupted). Call the tool again if the result is still needed.';

/** The question as OpenAI's Responses API takes it. */
export function translateRequestToOpenAIResponses(
  { system, messages, tools, max_tokens }: ModelRequest,
  model: string,
) {
  return {
    model,
    stream: true,
    input: closeDanglingFunctionCalls(messages.flatMap(inputItems)),
    // Every question carries the whole conversation.
    store: false,
    ...(system && { instructions: system }),
    ...(max_tokens && { max_output_tokens: max_tokens }),
    ...(tools?.length && {
      tools: tools.map(({ name, description, input_schema }) => ({
        type: 'function',
        name,
        description,
        parameters: input_schema,
        // Unless told otherwise this API has models fill in every optional input.
        strict: false,
      })),
    }),
  };
}

/**
 * Roles other than user and assistant yield no items. A user message is either an answer to calls
 * or plain input, decided by whether it holds a tool result.
 */
function inputItems({ role, content }: ModelMessage): InputItem[] {
  if (role === 'assistant') return assistantItems(content);
  if (role !== 'user') return [];
  const blocks = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  const results = toolResultsOf(blocks);
  if (results.length === 0) return [userMessage(blocks)];
  // An output here holds only a string, so the images of all results follow together in one user
  // message, behind the outputs. Two results with one image each give two outputs, then a message
  // that speaks of "these 2 images".
  const images = results.flatMap((result) => result.images);
  return [
    ...results.map(({ callId, text }) => ({
      type: 'function_call_output' as const,
      call_id: callId,
      output: text,
    })),
    ...(images.length > 0 ? [imagesMessage(images)] : []),
  ];
}

function imagesMessage(images: ImageBlock[]): InputItem {
  const which = images.length === 1 ? 'this image' : `these ${images.length} images`;
  return userMessage([{ type: 'text', text: `The tool results above include ${which}:` }, ...images]);
}

function userMessage(blocks: readonly ContentBlock[]): InputItem {
  const content = blocks.flatMap((block): InputPart[] => {
    if (block.type === 'text') return [{ type: 'input_text', text: block.text }];
    return block.type === 'image' ? [{ type: 'input_image', image_url: dataUrlOf(block) }] : [];
  });
  return { type: 'message', role: 'user', content };
}

function assistantItems(content: ModelMessage['content']): InputItem[] {
  const { text, calls } = spokenAndCalled(content);
  // What was said comes before the calls, and an empty text gives no message. The block's id
  // becomes call_id, which later outputs must repeat; the arguments are already JSON text.
  return [
    ...(text
      ? [{ type: 'message' as const, role: 'assistant' as const, content: [{ type: 'output_text' as const, text }] }]
      : []),
    ...calls.map(({ id, ...call }) => ({ type: 'function_call' as const, call_id: id, ...call })),
  ];
}

/** The API refuses a call without an answer, as an interrupted run leaves it. */
export function closeDanglingFunctionCalls(items: readonly InputItem[]): InputItem[] {
  // Gathered from the whole list first, because an output stands behind its call. With calls a and
  // b and an output for a only, b gets NO_RESULT directly behind it, and a stays as it is.
  const answered = new Set(items.flatMap((item) => (item.type === 'function_call_output' ? [item.call_id] : [])));
  return items.flatMap((item): InputItem[] =>
    item.type === 'function_call' && !answered.has(item.call_id)
      ? [item, { type: 'function_call_output', call_id: item.call_id, output: NO_RESULT }]
      : [item],
  );
}
