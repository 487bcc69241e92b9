/*
 * Plays the desktop service behind a stream: `invoke` notes what the page asks, and `push` sends
 * frames to whoever listens. A test usually calls `ask` without awaiting it, pushes frames, and
 * then looks at the answer, at what is read from it, or at the calls that the service got. Two
 * kinds of failure are told apart: before the first words the question itself is rejected, after
 * them the reading is.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { AgentStreamFrame, AgentStreamRequest } from '../../../common/agent/agent-stream.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { openBridgeStream } from './bridge-stream.ts';
import { readMessageStream } from './read-message-stream.ts';

/**
 * A bare string is an item too: if it is JSON it counts as a frame, otherwise as text of the
 * answer.
 */
type Item = AgentStreamFrame | string;

/** The service half: what it was asked, and a way to push frames at the page. */
let service: { asked: [name: string, argument: unknown][]; listeners: Set<(item: Item) => void> };
/**
 * Tests replace it to make the start of a stream fail.
 */
let start: () => Promise<unknown>;
/**
 * Items go out one after the other, and each reaches all streams that are open, since the stream's
 * name plays no part here. The copy fixes who gets an item, even if a listener signs off while it
 * is handed round.
 */
const push = (...items: Item[]) => {
  for (const item of items) for (const listener of [...service.listeners]) listener(item);
};

beforeEach(() => {
  service = { asked: [], listeners: new Set() };
  start = async () => {};
  const onStream = (_: string, listener: (item: Item) => void) => {
    service.listeners.add(listener);
    return () => service.listeners.delete(listener);
  };
  const invoke = async (name: string, argument: unknown) => {
    // Noted before the start is awaited, so a test can look at the request right after asking.
    service.asked.push([name, argument]);
    if (name === 'startAgentStream') await start();
  };
  standInDesktop({}, { invoke, onStream });
});

/**
 * The listener has to be in place by the time this returns: tests push frames in the same breath,
 * and those would otherwise reach nobody.
 */
const ask = (signal?: AbortSignal, messages: ModelMessage[] = [{ role: 'user', content: 'Hi' }]) =>
  openBridgeStream({ system: 'Be brief.', messages, tools: [], signal });
/**
 * Opens a text block and adds one piece to it, as two events. The text goes into the JSON
 * unescaped, so it must hold no quotes or backslashes.
 */
const chunk = (text: string): AgentStreamFrame => ({
  type: 'chunk',
  data: `data: {"type":"content_block_start","index":0,"content_block":{"type":"text"}}\ndata: {"type":"content_block_delta","index":0,"delta":{"type":"text_delta","text":"${text}"}}\n`,
});

test.each<[Item, object]>([
  [
    { type: 'error', error: '', rateLimited: true, retryAfterSeconds: 20 },
    { name: 'RateLimitError', message: 'Rate limit reached.', retryAfterSeconds: 20 },
  ],
  [
    { type: 'error', error: '', transient: true },
    { name: 'TransientNetworkError', message: 'Connection to the provider failed.' },
  ],
  [
    { type: 'error', error: 'API error 400: no', transient: false },
    { name: 'Error', message: 'API error 400: no' },
  ],
  ['{"type":"error"}', { name: 'Error', message: 'Stream error' }],
])('the first frame %j fails the question', async (frame, failure) => {
  const answer = ask();
  // The empty chunk brings no words, so the error after it still rejects the question.
  push({ type: 'chunk', data: '' }, frame);
  await expect(answer).rejects.toMatchObject(failure);
  expect(service.listeners.size).toBe(0);
});

test('a start that fails without a frame is the failure; after the first words it is not', async () => {
  start = () => Promise.reject(new Error('No model selected.'));
  await expect(ask()).rejects.toThrow('No model selected.');
  const answer = ask();
  // Arrives before the rejected start is noticed. From then on the stream lives by its frames
  // alone, and `done` ends it as usual.
  push(chunk('Hel'));
  const reading = (await answer).text();
  push('no JSON\n', { type: 'done' });
  expect(await reading).toMatch(/Hel"}}\nno JSON\n$/);
  expect(service.listeners.size).toBe(0);
});

test('words that came before a failure are still read, and an answer without any is an empty one', async () => {
  const answer = ask();
  // All four frames are in before anyone reads. The words are kept ahead of the failure, and the
  // `done` behind it doesn't turn it into a proper end.
  push(chunk('One'), chunk('Two'), { type: 'error', error: 'gone', transient: true }, { type: 'done' });
  const events: AgentEvent[] = [];
  const reading = readMessageStream(await answer, (event) => events.push(event));
  await expect(reading).rejects.toMatchObject({ name: 'TransientNetworkError', message: 'gone' });
  expect(events).toEqual(['One', 'Two'].map((text) => ({ type: 'text_delta', text })));

  const empty = ask();
  push({ type: 'done' });
  expect(await readMessageStream(await empty, () => {})).toMatchObject({ content: [], stop_reason: 'end_turn' });
});

test('an abort ends the stream at once, before the first word and while the reader waits for more', async () => {
  const stopping = new AbortController();
  // Gets its first words but is never read, so the abort has to end it without a reader's help.
  const waiting = ask(stopping.signal);
  const speaking = ask(stopping.signal);
  push(chunk('One'));
  await waiting;
  const events: string[] = [];
  const reading = readMessageStream(await speaking, ({ type }) => events.push(type), stopping.signal);
  // Makes sure that the reader has used up `One` and is waiting when the abort comes.
  await vi.waitFor(() => expect(events).toEqual(['text_delta']));
  const third = ask(stopping.signal);
  stopping.abort();
  await expect(reading).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  await expect(third).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  // The signal is already aborted, so this fourth question never reaches the service: only three
  // starts are counted below.
  await expect(ask(stopping.signal)).rejects.toMatchObject({ name: 'AbortError' });

  const ids = (name: string) =>
    service.asked
      .filter(([asked]) => asked === name)
      .map(([, argument]) => (argument as { streamId: string }).streamId);
  expect(ids('abortAgentStream')).toEqual(ids('startAgentStream'));
  expect(new Set(ids('startAgentStream')).size).toBe(3);
  expect(service.listeners.size).toBe(0);
});

test('whoever stops reading ends the stream', async () => {
  const answer = ask();
  // The error sits inside the provider's own data, not in a frame, so the question succeeds and
  // only the reader finds it. The service isn't done by then and must be told to stop.
  push({ type: 'chunk', data: 'data: {"type":"error","error":{}}\n' });
  await expect(readMessageStream(await answer, () => {})).rejects.toThrow(
    'API error: The provider reported a mid-stream error.',
  );
  await vi.waitFor(() => expect(service.asked.at(-1)?.[0]).toBe('abortAgentStream'));
});

test('what a provider refuses is left out of the question: blank texts, and messages without anything', async () => {
  const call = { type: 'tool_use', id: 'a', name: 'read_file', input: {} } as const;
  const result = (...texts: string[]) => ({
    type: 'tool_result' as const,
    tool_use_id: 'a',
    content: texts.map((text) => ({ type: 'text' as const, text })),
  });
  const messages: ModelMessage[] = [
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: [] },
    { role: 'assistant', content: ' \n' },
    { role: 'assistant', content: [{ type: 'text', text: ' ' }, call] },
    { role: 'user', content: [result('', 'found'), { ...result(' '), is_error: true }] },
  ];
  const kept = structuredClone(messages);
  // Never answered; only the request that it sends matters.
  void ask(undefined, messages);
  const [, sent] = service.asked[0] as [string, AgentStreamRequest];
  expect(sent.messages).toEqual([
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: [call] },
    {
      role: 'user',
      content: [result('found'), { ...result(), is_error: true, content: 'The tool failed and gave no reason.' }],
    },
  ]);
  // The cleaning works on a copy: the conversation that was passed in keeps its blank parts.
  expect(messages).toEqual(kept);
});
