/*
 * Plays answers of a model to `readMessageStream` as server-sent events, and checks both the
 * result and the events emitted on the way. `line` writes one event, `read` streams the joined
 * text through a `Response`, and `readCall` does so for a single tool call. That call gets no stop
 * event, so its input is parsed only when the stream ends and the open blocks are finished.
 */
import { expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { readMessageStream } from './read-message-stream.ts';

const line = (event: unknown) => `data: ${JSON.stringify(event)}\n`;

async function read(text: string) {
  const bytes = new TextEncoder().encode(text);
  const events: AgentEvent[] = [];
  // One byte at a time: lines and characters are cut everywhere.
  const body = new ReadableStream({
    start(controller) {
      for (const byte of bytes) controller.enqueue(Uint8Array.of(byte));
      controller.close();
    },
  });
  // The duration comes from the clock, so it is taken out before results are compared whole.
  const { durationMs, ...result } = await readMessageStream(new Response(body), (event) => events.push(event));
  return { result, events };
}

test('text and tool calls come out whole, in the order in which they were finished', async () => {
  // A delta without an index belongs to the block started last, here the call at 2, and a start
  // without one opens the next, 3. The text delta for the thinking block is dropped. The last line
  // has no line break: an `error` event would throw, so the answer succeeds only if that line is
  // not taken.
  const { result, events } = await read(
    [
      ': comment\nevent: ping\n\ndata: [DONE]\ndata: {"type":\ndata: null\n',
      line({ type: 'message_start', message: { usage: { input_tokens: 900, output_tokens: 1 } } }),
      line({ type: 'content_block_start', index: 0, content_block: { type: 'thinking' } }),
      line({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text: 'Hmm' } }),
      line({ type: 'content_block_start', index: 1, content_block: { type: 'text' } }),
      line({ type: 'content_block_start', index: 2, content_block: { type: 'tool_use', id: 'a', name: 'read_file' } }),
      line({ type: 'content_block_delta', index: 2, delta: { type: 'input_json_delta', partial_json: '{"path":' } }),
      line({ type: 'content_block_delta', index: 1, delta: { type: 'text_delta', text: 'Grün €' } }),
      line({ type: 'content_block_delta', delta: { type: 'input_json_delta', partial_json: '"a.ts"}' } }).replace(
        '\n',
        '\r\n',
      ),
      line({ type: 'content_block_stop', index: 2 }),
      line({ type: 'content_block_start', content_block: { type: 'text' } }),
      line({
        type: 'message_delta',
        delta: { stop_reason: 'tool_use' },
        usage: { input_tokens: 0, output_tokens: 350 },
      }),
      'data: {"type":"error"}',
    ].join(''),
  );
  // The call stands first because it was stopped, while the text stayed open until the end. A
  // count of 0 doesn't replace the earlier 900, but 350 replaces 1. The thought without a stop and
  // the empty block 3 leave nothing.
  expect(result).toEqual({
    content: [
      { type: 'tool_use', id: 'a', name: 'read_file', input: { path: 'a.ts' } },
      { type: 'text', text: 'Grün €' },
    ],
    unreadable: new Map(),
    stop_reason: 'tool_use',
    inputTokens: 900,
    outputTokens: 350,
    cacheCreationInputTokens: 0,
    cacheReadInputTokens: 0,
  });
  expect(events.map(({ type }) => type)).toEqual([
    'tool_use_start',
    'tool_use_input_delta',
    'text_delta',
    'tool_use_input_delta',
    'usage',
  ]);
});

const readCall = (input: string) =>
  read(
    line({ type: 'content_block_start', content_block: { type: 'tool_use', id: 'a', name: 'list' } }) +
      line({ type: 'content_block_delta', delta: { type: 'input_json_delta', partial_json: input } }),
  );

// Empty text is parsed as `{}`; the others are valid JSON but no records, so none of them counts
// as unreadable.
test.each(['', 'null', '["a"]', '"a"'])('a call with the input %j gets an empty record', async (input) => {
  const { result, events } = await readCall(input);
  expect(result.content).toEqual([{ type: 'tool_use', id: 'a', name: 'list', input: {} }]);
  // No usage was reported, so all counts are still 0.
  expect(events.at(-1)).toMatchObject({ type: 'usage_unavailable', durationMs: expect.any(Number) });
});

test('of a call with broken JSON it is known where the JSON breaks', async () => {
  const text = '{"path": "a.ts" "content": ""}';
  const { result } = await readCall(text);
  expect(result.content).toMatchObject([{ input: {} }]);
  // Counted from 0, the quote that opens "content" is at 16, where a comma or a closing brace had
  // to come.
  expect(result.unreadable.get('a')).toEqual({ text, fault: expect.stringContaining('position 16') });
});

// With an empty message the error's type takes its place.
test.each([
  [{ message: 'Overloaded', type: 'overloaded_error' }, 'API error 529: Overloaded'],
  [{ message: '', type: 'overloaded_error' }, 'API error 529: overloaded_error'],
])('the error %j in mid-stream fails the answer', async (error, message) => {
  await expect(read(line({ type: 'error', error }))).rejects.toThrow(message);
});

test('what the model has thought is kept as it came, and only once it is whole', async () => {
  // This block is stopped and kept. The next one is still open at the end, so it is dropped.
  const hidden = { type: 'redacted_thinking', data: 'x' };
  const half = { type: 'thinking', thinking: 'Wh', signature: '' };
  const { result } = await read(
    line({ type: 'content_block_start', index: 0, content_block: hidden }) +
      line({ type: 'content_block_stop', index: 0 }) +
      line({ type: 'content_block_start', index: 1, content_block: half }),
  );
  expect(result.content).toEqual([hidden]);
});
