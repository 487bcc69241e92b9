/*
 * Checks the translation between Anthropic-style messages and two OpenAI forms, chat completions
 * and Responses, in both directions. Questions are built from small block helpers, translated, and
 * compared as whole objects. For answers, server chunks are fed through a stream translator, and
 * each event it writes is shortened to a few words, so that a table row reads as a transcript. The
 * later tests close the circle: fields gathered from a streamed answer must come back in the next
 * question, and the transformer must carry bytes through a real stream. No state is shared between
 * tests; each creates its own translator.
 */
import { expect, test } from 'vitest';
import type { ContentBlock, ImageBlock, MakersFields, ModelMessage } from '../../common/agent/model-messages.ts';
import type { StreamTranslator } from './anthropic-events.ts';
import { translateRequestToOpenAI } from './openai-chat.ts';
import { createOpenAIToAnthropicStreamHandler, createOpenAIToAnthropicTransformer } from './openai-chat-stream.ts';
import { usesResponsesApi } from './openai-form.ts';
import { translateRequestToOpenAIResponses } from './openai-responses.ts';
import { createOpenAIResponsesToAnthropicStreamHandler } from './openai-responses-stream.ts';
import { conversationFor } from './own-answers.ts';

/**
 * The name is derived from the id, so `call('a')` is a call of `do_a`. `chatCall` derives it the
 * same way, and the two must change together.
 */
const call = (id: string, input = {}): ContentBlock => ({ type: 'tool_use', id, name: `do_${id}`, input });
/**
 * Strings become text blocks and images pass as they are, so one result can mix both in a given
 * order.
 */
const result = (id: string, ...content: (string | ImageBlock)[]): ContentBlock => ({
  type: 'tool_result',
  tool_use_id: id,
  content: content.map((part) => (typeof part === 'string' ? { type: 'text', text: part } : part)),
});
const image: ImageBlock = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } };
const says = (role: ModelMessage['role'], ...content: ContentBlock[]): ModelMessage => ({ role, content });

/**
 * The empty text, the empty list and the zero all count as absent: `translateRequestToOpenAI`
 * tests each for truth or length before it adds a field.
 */
const question = (...messages: ModelMessage[]) => ({ system: '', messages, tools: [], max_tokens: 0 });
/**
 * These messages have already been through `normalizeToolMessages` and `inTurns`, so expectations
 * must allow for moved results, joined user messages and the filler answer of the assistant.
 */
const chat = (...messages: ModelMessage[]) => translateRequestToOpenAI(question(...messages), 'm').messages;
const input = (...messages: ModelMessage[]) => translateRequestToOpenAIResponses(question(...messages), 'm').input;

const chatCall = (id: string, json = '{}') => ({
  id,
  type: 'function',
  function: { name: `do_${id}`, arguments: json },
});
/**
 * The data URL that `image` has to turn into: its media type and its data must agree with the
 * block above.
 */
const PNG = 'data:image/png;base64,AAAA';

test('an empty question has neither tools, nor a system text, nor a limit', () => {
  expect(translateRequestToOpenAI(question(), 'm')).toEqual({
    model: 'm',
    stream: true,
    stream_options: { include_usage: true },
    messages: [],
  });
  expect(translateRequestToOpenAIResponses(question(), 'm')).toEqual({
    model: 'm',
    stream: true,
    input: [],
    store: false,
  });
});

// The roles alternate on purpose, since two user messages in a row would be joined into one. A
// lone text part collapses to a string, while text beside an image stays a list. The assistant's
// text blocks are joined without a separator, so the space in ' see' has to come from the block
// itself.
test('chat servers get plain text where there is only text, and images as data URLs', () => {
  expect(
    chat(
      says('user', { type: 'text', text: 'Look' }),
      { role: 'assistant', content: 'Where?' },
      says('user', { type: 'text', text: 'Look' }, image),
      says('assistant', { type: 'text', text: 'I' }, { type: 'text', text: ' see' }),
      { role: 'assistant', content: 'Done' },
    ),
  ).toEqual([
    { role: 'user', content: 'Look' },
    { role: 'assistant', content: 'Where?' },
    {
      role: 'user',
      content: [
        { type: 'text', text: 'Look' },
        { type: 'image_url', image_url: { url: PNG } },
      ],
    },
    { role: 'assistant', content: 'I see' },
    { role: 'assistant', content: 'Done' },
  ]);
});

// Tool messages are sent only as answers to calls, so 'lost' disappears. Call a has no result and
// gets the placeholder; call b takes the first of its two results, and 'again' is dropped. Both
// answers move up in front of 'Wait', which now follows a tool message and therefore gets the
// filler answer before it. 'Go on' then directly follows 'Wait', and the two become one user
// message.
test('chat servers get every call answered at once and in order, whatever an interrupted run left', () => {
  expect(
    chat(
      says('user', result('lost', 'nobody asked')),
      says('assistant', call('a'), call('b', { path: 'x' })),
      says('user', { type: 'text', text: 'Wait' }),
      says('user', result('b', 'one', 'two'), result('b', 'again')),
      says('user', { type: 'text', text: 'Go on' }),
    ),
  ).toEqual([
    { role: 'assistant', content: null, tool_calls: [chatCall('a'), chatCall('b', '{"path":"x"}')] },
    {
      role: 'tool',
      tool_call_id: 'a',
      content: 'Error: this tool call produced no result (the run was interrupted before it finished).',
    },
    { role: 'tool', tool_call_id: 'b', content: 'one\ntwo' },
    { role: 'assistant', content: 'I have the results.' },
    { role: 'user', content: 'Wait\n\nGo on' },
  ]);
});

// Unlike the chat form, a real result keeps its place here: the output of b stays behind 'Go on'.
// Only the call that is never answered gets an output inserted, directly after itself and before
// the next call.
test('the Responses API gets a placeholder right behind a call without an answer', () => {
  const user = says('user', { type: 'text', text: 'Go on' });
  expect(
    input(says('assistant', { type: 'text', text: 'So' }, call('a'), call('b')), user, says('user', result('b', 'ok'))),
  ).toEqual([
    { type: 'message', role: 'assistant', content: [{ type: 'output_text', text: 'So' }] },
    { type: 'function_call', call_id: 'a', name: 'do_a', arguments: '{}' },
    {
      type: 'function_call_output',
      call_id: 'a',
      output:
        'No result was recorded for this call (the session was interrupted). Call the tool again if the result is still needed.',
    },
    { type: 'function_call', call_id: 'b', name: 'do_b', arguments: '{}' },
    { type: 'message', role: 'user', content: [{ type: 'input_text', text: 'Go on' }] },
    { type: 'function_call_output', call_id: 'b', output: 'ok' },
  ]);
});

// A tool message in the chat form holds only a string, so the images move to a user message, and a
// sentence there says where they came from. One image takes the singular, three take the plural
// with their number.
test.each([
  [1, 'The tool result above includes this image:', 'The tool results above include this image:'],
  [3, 'The tool results above include these 3 images:', 'The tool results above include these 3 images:'],
])('%i images of tools follow in a message of their own', (count, inChat, inResponses) => {
  const messages = [says('assistant', call('a')), says('user', result('a', 'Shot', ...new Array(count).fill(image)))];
  // The first message is the assistant's call, which other tests cover.
  expect(chat(...messages).slice(1)).toEqual([
    { role: 'tool', tool_call_id: 'a', content: 'Shot' },
    { role: 'assistant', content: 'I have the results.' },
    {
      role: 'user',
      content: [
        { type: 'text', text: inChat },
        ...new Array(count).fill({ type: 'image_url', image_url: { url: PNG } }),
      ],
    },
  ]);
  expect(input(...messages).at(-1)).toEqual({
    type: 'message',
    role: 'user',
    content: [
      { type: 'input_text', text: inResponses },
      ...new Array(count).fill({ type: 'input_image', image_url: PNG }),
    ],
  });
});

// Parsing lowers the case of the host, so the first address matches. The comparison is for the
// whole host name: a subdomain in front makes it another host. 'openai' alone is no URL, parses to
// null and so counts as a chat server.
test.each([
  ['https://API.OpenAI.com/v1', true],
  ['https://eu.api.openai.com/v1', false],
  ['http://localhost:11434/v1', false],
  ['openai', false],
])('%s speaks the Responses form: %s', (baseUrl, expected) => {
  expect(usesResponsesApi(baseUrl)).toBe(expected);
});

/** What a translator writes for some events, in short. */
function translated(create: (write: (event: string) => void) => StreamTranslator, ...lines: (object | string)[]) {
  const events: string[] = [];
  const translator = create((text) => events.push(text));
  // Everything arrives in a single piece of data. Strings go in unquoted, which lets a row send
  // `[DONE]` or broken JSON.
  translator.onData(
    lines.map((line) => `data: ${typeof line === 'string' ? line : JSON.stringify(line)}\n\n`).join(''),
  );
  // The end is reported even after `[DONE]` or an error, so the expected lists also prove that an
  // answer isn't closed twice.
  translator.onEnd();
  return events.map(summary);
}

function summary(text: string): string {
  // Expects one whole event per write, closed by a blank line. Anything else leaves an empty
  // string, and `JSON.parse` throws.
  const [, json = ''] = /\ndata: (.*)\n\n$/.exec(text) ?? [];
  const { type, index, content_block: block, delta, error } = JSON.parse(json);
  // An id is cut at its first underscore, because a made-up one contains the time and a counter;
  // what remains is the same in every run.
  const detail =
    error?.message ?? block?.id?.replace(/_.*/, '') ?? delta?.text ?? delta?.partial_json ?? delta?.stop_reason;
  // Only undefined is left out. A test for truth would also drop block index 0.
  return [type.replace('content_block_', ''), index, detail].filter((part) => part !== undefined).join(' ');
}

const delta = (delta: object, finish_reason?: string) => ({ choices: [{ delta, finish_reason }] });
/**
 * The name comes only with an id, and it is the same for every call, so ids and numbers alone have
 * to tell these calls apart. `JSON.stringify` omits an undefined index, which gives the unnumbered
 * form.
 */
const fragment = (id: string | undefined, json: string, index?: number) =>
  delta({ tool_calls: [{ index, id, function: { name: id && 'list', arguments: json } }] });

// In the row without ids, the second 'list' continues the call because `{"x"` isn't complete JSON
// yet. The third comes when `{"x":1}` is complete and brings input of its own, so it begins a new
// call; 'read' does so by its different name. Rows without a finish reason end as `end_turn`, even
// after calls.
test.each<[string, (object | string)[], string[]]>([
  [
    'calls that the server doesn’t number',
    [
      delta({ content: 'So' }),
      fragment('a', ''),
      fragment(undefined, '{"x"'),
      fragment(undefined, ':1}'),
      fragment('b', '{}'),
    ],
    [
      'message_start',
      'start 0',
      'delta 0 So',
      'stop 0',
      'start 1 a',
      'delta 1 {"x"',
      'delta 1 :1}',
      'stop 1',
      'start 2 b',
      'delta 2 {}',
      'stop 2',
      'message_delta end_turn',
      'message_stop',
    ],
  ],
  [
    'calls that all have the same number',
    [fragment('a', '{}', 0), fragment('b', '{"x"', 0), fragment(undefined, ':1}', 0)],
    [
      'message_start',
      'start 0 a',
      'delta 0 {}',
      'stop 0',
      'start 1 b',
      'delta 1 {"x"',
      'delta 1 :1}',
      'stop 1',
      'message_delta end_turn',
      'message_stop',
    ],
  ],
  [
    'a call that is named in every piece, without a number',
    [fragment('a', '{"x"'), fragment('a', ':1}')],
    ['message_start', 'start 0 a', 'delta 0 {"x"', 'delta 0 :1}', 'stop 0', 'message_delta end_turn', 'message_stop'],
  ],
  [
    'calls that all have the same number, and no ids: the name stands in every piece, or once',
    [
      { id: undefined, name: 'list', arguments: '{"x"' },
      { name: 'list', arguments: ':1}' },
      { name: 'list', arguments: {} },
      { name: 'read', arguments: { path: 'a' } },
    ].map((called) => delta({ tool_calls: [{ index: 0, function: called }] })),
    [
      'message_start',
      'start 0 toolu',
      'delta 0 {"x"',
      'delta 0 :1}',
      'stop 0',
      'start 1 toolu',
      'delta 1 {}',
      'stop 1',
      'start 2 toolu',
      'delta 2 {"path":"a"}',
      'stop 2',
      'message_delta end_turn',
      'message_stop',
    ],
  ],
  [
    'an input that belongs to no call',
    [fragment(undefined, '{}')],
    ['message_start', 'message_delta end_turn', 'message_stop'],
  ],
  ['an answer cut short', [delta({}, 'length')], ['message_start', 'message_delta max_tokens', 'message_stop']],
  [
    'an answer cut by a filter',
    [delta({}, 'content_filter')],
    ['message_start', 'message_delta refusal', 'message_stop'],
  ],
  ['nothing', ['', '[1]', '{"choices":'], ['message_start', 'message_delta end_turn', 'message_stop']],
  [
    'words behind the end',
    ['[DONE]', delta({ content: 'So' })],
    ['message_start', 'message_delta end_turn', 'message_stop'],
  ],
  [
    'an error as text',
    [delta({ content: 'So' }), { error: 'Down' }, delta({ content: 'on' })],
    ['message_start', 'start 0', 'delta 0 So', 'error Down'],
  ],
  ['an error without a text', [{ error: { code: 5 } }], ['error {"code":5}']],
  ['an error behind a gateway', [{ error: { message: 'Failed', metadata: { raw: 'Why' } } }], ['error Failed: Why']],
])('the chat form: %s', (_, lines, events) => {
  expect(translated(createOpenAIToAnthropicStreamHandler, ...lines)).toEqual(events);
});

const added = (item: object) => ({ type: 'response.output_item.added', item });
const completed = { type: 'response.completed', response: {} };

// Argument pieces name the item id 'fc', while the block carries the call id 'a', so the
// translator has to map one to the other. Where no reason is given for an incomplete answer, the
// event's own type becomes the stop reason.
test.each<[string, (object | string)[], string[]]>([
  [
    'a call goes by its call id, and what comes after its end is passed over',
    [
      added({ type: 'reasoning', id: 'r' }),
      { type: 'response.output_text.delta', delta: 'So' },
      added({ type: 'function_call', id: 'fc', call_id: 'a', name: 'list' }),
      { type: 'response.function_call_arguments.delta', item_id: 'fc', delta: '{}' },
      { type: 'response.output_item.done', item: { type: 'function_call', id: 'fc' } },
      { type: 'response.function_call_arguments.delta', item_id: 'fc', delta: '{}' },
      completed,
      { type: 'error', message: 'late' },
    ],
    [
      'message_start',
      'start 0',
      'delta 0 So',
      'stop 0',
      'start 1 a',
      'delta 1 {}',
      'stop 1',
      'message_delta tool_use',
      'message_stop',
    ],
  ],
  [
    'cut short',
    [{ type: 'response.incomplete', response: { incomplete_details: { reason: 'max_output_tokens' } } }],
    ['message_start', 'message_delta max_tokens', 'message_stop'],
  ],
  [
    'broken off after a call, and nobody says why',
    [
      added({ type: 'function_call', call_id: 'a' }),
      { type: 'response.incomplete', response: { incomplete_details: {} } },
    ],
    ['message_start', 'start 0 a', 'stop 0', 'message_delta response.incomplete', 'message_stop'],
  ],
  ['no end at all', [], ['message_start', 'message_delta end_turn', 'message_stop']],
  ['an error with a code alone', [{ type: 'error', code: 'server_error' }, completed], ['error server_error']],
  [
    'an error without a word',
    [{ type: 'response.failed', response: {} }],
    ['error The provider reported a mid-stream failure.'],
  ],
])('the Responses form: %s', (_, lines, events) => {
  expect(translated(createOpenAIResponsesToAnthropicStreamHandler, ...lines)).toEqual(events);
});

test('what comes in pieces beside an answer goes back whole', () => {
  const signed = { google: { thought_signature: 'c2ln' } };
  const thought = (fields: object) => ({ type: 'reasoning.text', index: 0, ...fields });
  // Pieces of the same type and index grow into one detail: the texts are joined, and the null
  // signature gives way to 's'. The encrypted one stays separate. The last line has neither id nor
  // name, only number 1, so its input and its extra content go to call b.
  const lines = [
    delta({ reasoning_content: 'Which ', reasoning_details: [thought({ text: 'Which ' })] }),
    delta({ reasoning_content: 'one?', reasoning_details: [thought({ text: 'one?', signature: null })] }),
    delta({ reasoning_details: [thought({ signature: 's' }), { type: 'reasoning.encrypted', data: 'x' }] }),
    fragment('a', '{}', 0),
    fragment('b', '', 1),
    delta({ tool_calls: [{ index: 1, function: { arguments: '{}' }, extra_content: signed }] }, 'tool_calls'),
  ];
  let makersFields: MakersFields | undefined;
  const translator = createOpenAIToAnthropicStreamHandler((text) => {
    // Most events have no `fields`; the fallback keeps what an earlier one brought.
    makersFields = JSON.parse(text.split('data: ')[1] ?? '').fields ?? makersFields;
  });
  for (const line of lines) translator.onData(`data: ${JSON.stringify(line)}\n`);
  translator.onEnd();
  // `from` names where the answer came from. `conversationFor` is expected to keep the extra
  // fields for that same place and drop them for another.
  const answer = { ...says('assistant', call('a'), call('b')), from: 'here', makersFields };
  const sent = (to: string) => chat(...conversationFor(to, [answer]))[0];
  expect(sent('here')).toEqual({
    role: 'assistant',
    content: null,
    reasoning_content: 'Which one?',
    reasoning_details: [thought({ text: 'Which one?', signature: 's' }), { type: 'reasoning.encrypted', data: 'x' }],
    tool_calls: [chatCall('a'), { ...chatCall('b'), extra_content: signed }],
  });
  expect(JSON.stringify(sent('elsewhere'))).not.toMatch(/reasoning|extra/);
});

test('as a pipe the chat form passes over errors, and an answer that never began stays empty', async () => {
  const piped = (...lines: object[]) => {
    const source = new Response(lines.map((line) => `data: ${JSON.stringify(line)}\n`).join('')).body;
    return new Response(source?.pipeThrough(createOpenAIToAnthropicTransformer())).text();
  };
  expect(await piped({ error: 'Down' })).toBe('');
  // The transformer's answer ignores errors instead of ending on them, so '!' still arrives after
  // 'Down', and the flush writes the end. The umlaut takes two bytes and checks the decoding and
  // encoding.
  const text = await piped(delta({ content: 'Grün' }), { error: 'Down' }, delta({ content: '!' }));
  expect(text).toMatch(/Grün.*"!".*message_stop/s);
  expect(text).not.toContain('Down');
});

test('of an answer that comes as a list only the text is said', () => {
  let events = '';
  const translator = createOpenAIToAnthropicStreamHandler((text) => (events += text));
  // The thought contains a part of type text itself. Only parts at the top level are read, so it
  // must not leak into the answer.
  const content = [
    { type: 'thinking', thinking: [{ type: 'text', text: 'Which?' }] },
    { type: 'text', text: 'This one.' },
  ];
  translator.onData(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n`);
  translator.onEnd();
  expect(events).toContain('"text":"This one."');
  expect(events).not.toContain('Which?');
});
