/*
 * Runs the exploration pre-pass against fake agents, so that no model is asked. The cases check
 * which text of the returned messages becomes the brief, which events reach the caller, and which
 * failures give null instead of a rejection. The `sleep` passed in decides whether the time limit
 * strikes during a pass.
 */
import { expect, test, vi } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import { abortableSleep } from '../loop/waiting.ts';
import { abortFailure } from '../stream/stream-failures.ts';
import { runExplorationPrepass } from './exploration.ts';

const tools = [{ name: 'read_tokens', description: '', input_schema: {} }];
const never = () => new Promise<never>(() => {});
/**
 * Settles only when its signal aborts while it waits: a signal aborted before the call would leave
 * it pending, since the event has already fired.
 */
const untilAborted = ({ signal }: AgentRunOptions) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(abortFailure())));

const text = (said: string): ContentBlock => ({ type: 'text', text: said });
const call: ContentBlock = { type: 'tool_use', id: 'a', name: 'read_tokens', input: {} };
/**
 * A user message follows each answer, so the brief can't simply be taken from the last message.
 */
const answers = (...contents: ModelMessage['content'][]): ModelMessage[] => [
  { role: 'user', content: 'Explore' },
  ...contents.flatMap((content): ModelMessage[] => [
    { role: 'assistant', content },
    { role: 'user', content: [] },
  ]),
];

// The third case gives null although "Let me see." was said earlier: only the last assistant
// message counts, and it holds nothing but a call.
test.each<[string, ModelMessage[], string | null]>([
  ['a brief', answers([call], [text('CONTEXT BRIEF'), text('- Card ')]), 'CONTEXT BRIEF\n- Card'],
  ['words beside its last calls', answers([text('Card is similar.'), call]), 'Card is similar.'],
  ['calls alone', answers([text('Let me see.')], [call]), null],
  ['nothing', answers(), null],
])('a pass that ends with %s', async (_, messages, brief) => {
  const request = { description: 'A card', tools, signal: new AbortController().signal, onEvent: () => {} };
  expect(await runExplorationPrepass(request, { runAgent: async () => messages, sleep: never })).toBe(brief);
});

test('the pass is cheap, and tells of its tools but not of its words', async () => {
  const heard: AgentEvent[] = [];
  const runAgent = vi.fn(async ({ onEvent }: AgentRunOptions) => {
    onEvent({ type: 'tool_use_start', id: 'a', name: 'read_tokens' });
    onEvent({ type: 'text_delta', text: 'CONTEXT' });
    onEvent({ type: 'error', error: 'API error' });
    onEvent({ type: 'turn_complete', stop_reason: 'end_turn' });
    return answers();
  });
  const request = {
    description: 'A card',
    signal: new AbortController().signal,
    onEvent: (event: AgentEvent) => heard.push(event),
  };
  await runExplorationPrepass({ ...request, tools: [] }, { runAgent, sleep: never });
  expect(runAgent).not.toHaveBeenCalled();
  await runExplorationPrepass({ ...request, tools }, { runAgent, sleep: never });
  // The first call recorded belongs to the second pass, as the one without tools asked no model.
  expect(runAgent.mock.calls[0]?.[0]).toMatchObject({ model: 'fast', maxTurns: 8, tools });
  expect(heard.map(({ type }) => type)).toEqual(['tool_use_start']);
});

test('a pass that takes too long or fails leaves the run without a brief; a cancelled one cancels the run', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const cancelled = new AbortController();
  const request = { description: 'A card', tools, signal: cancelled.signal, onEvent: () => {} };
  const waits: number[] = [];
  // Notes the seconds and resolves at once, so the time limit strikes while the agent is still
  // waiting.
  const sleep = async (seconds: number) => void waits.push(seconds);
  expect(await runExplorationPrepass(request, { runAgent: untilAborted, sleep })).toBeNull();
  expect(waits).toEqual([45]);
  const failing = () => Promise.reject(new Error('offline'));
  expect(await runExplorationPrepass(request, { runAgent: failing, sleep: abortableSleep })).toBeNull();
  // One warning for the time limit and one for the failure. This stands before the cancelled pass,
  // which rethrows.
  expect(warn.mock.calls.map(([line]) => line)).toEqual(Array(2).fill('[exploration] pre-pass failed:'));
  // Not awaited yet: the abort has to come while the agent is waiting.
  const pass = runExplorationPrepass(request, { runAgent: untilAborted, sleep: abortableSleep });
  cancelled.abort();
  await expect(pass).rejects.toThrow('Aborted');
  warn.mockRestore();
});
