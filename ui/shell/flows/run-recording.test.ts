/*
 * Checks what a run of the agent leaves in a work order: its steps, its conversation and the
 * artifact it wrote. Events go straight into the recorder from `recorderFor`, without a model, and
 * a fake order collects what comes out. Calls of tools are held back until the model's answer
 * ends, so several tests send `usage_unavailable`, which ends an answer without adding a step. The
 * run and settings stores are shared, so runs are reset before each test and changed settings
 * matter to later ones.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { WorkOrderArtifact, WorkOrderEvent } from '../../../common/project/work-orders.ts';
import { agentRun, reset, restoreSession } from '../../agent/run.ts';
import { artifact } from '../../workspace/artifact.ts';
import { settings } from '../../workspace/settings.ts';
import { followWrittenArtifact, recorderFor } from './run-recording.ts';

let steps: object[];
let artifacts: WorkOrderArtifact[];
/**
 * Events and messages go into one array, so that their order relative to each other can be
 * checked. `at` is taken off because it is the time of recording and differs with each run.
 */
const order = {
  id: 'one',
  recordEvent: ({ at, ...step }: WorkOrderEvent) => void steps.push(step),
  recordMessage: ({ at, ...message }: { at: string }) => void steps.push(message),
  setArtifact: (one: WorkOrderArtifact) => void artifacts.push(one),
};

beforeEach(() => {
  steps = [];
  artifacts = [];
  reset();
});

const call = { type: 'tool_result', id: '1', name: 'write_file', result: 'ok' } as const;
const recorded = { kind: 'tool_result', id: '1', name: 'write_file', result: 'ok', isError: false, imageCount: 0 };
/** An input whose JSON text has this many characters. */
const inputOf = (length: number) => ({ content: 'a'.repeat(length - 14) });
const usage = { inputTokens: 1, outputTokens: 2, cacheCreationInputTokens: 3, cacheReadInputTokens: 4, durationMs: 5 };
const wait = { retryAfterSeconds: 8, attempt: 2 };

// The two inputs sit on either side of the limit. JSON adds 14 characters around the content, so
// `inputOf(4000)` gives exactly 4000 and is kept whole. `inputOf(4001)` is cut to its first 4000
// characters, which loses just the closing brace, and gets an ellipsis.
test.each<[AgentEvent, object | null]>([
  [
    { type: 'tool_use_start', id: '1', name: 'write_file' },
    { kind: 'tool_use', id: '1', name: 'write_file' },
  ],
  [
    { ...call, input: {}, is_error: true, durationMs: 7 },
    { ...recorded, isError: true, durationMs: 7 },
  ],
  [
    { ...call, input: inputOf(4000) },
    { ...recorded, input: inputOf(4000) },
  ],
  [
    { ...call, input: inputOf(4001) },
    { ...recorded, input: { truncated: `${JSON.stringify(inputOf(4001)).slice(0, -1)}…` } },
  ],
  [
    { type: 'usage', ...usage },
    { kind: 'usage', ...usage },
  ],
  [
    { type: 'turn_complete', stop_reason: 'end_turn' },
    { kind: 'turn_end', stopReason: 'end_turn' },
  ],
  [
    { type: 'error', error: 'Gone' },
    { kind: 'error', message: 'Gone' },
  ],
  [
    { type: 'rate_limit', message: '', ...wait },
    { kind: 'note', text: 'Rate limited; retrying in 8s (attempt 2).' },
  ],
  [
    { type: 'retry', message: 'reset', ...wait },
    { kind: 'note', text: 'Connection problem (reset); retrying in 8s (attempt 2).' },
  ],
  [{ type: 'text_delta', text: 'a' }, null],
])('a $0.type in a run', (event, step) => {
  const recorder = recorderFor(order);
  recorder.onAgentEvent?.(event);
  // Without this end of the answer, the `tool_use_start` case would still be held back and record
  // nothing.
  recorder.onAgentEvent?.({ type: 'usage_unavailable', durationMs: 1 });
  expect(steps).toEqual(step ? [step] : []);
});

test('an order has the conversation from its beginning, and what was said before the calls that it announces', () => {
  const before = [
    { role: 'user', text: 'A card' },
    { role: 'assistant', text: 'There it is.' },
  ] as const;
  // The last message is the turn now beginning. It is recorded as `turn_start` and not among the
  // earlier ones, or "Wider" would appear twice.
  agentRun.set({ chatMessages: [...before, { role: 'user', text: 'Wider' }] });
  // Both runs see the same message objects, and the recorder remembers by object which order has
  // them. The earlier conversation is therefore written once, though each run has a new recorder.
  for (const _ of ['first run', 'second run']) {
    const recorder = recorderFor(order);
    recorder.onUserTurn?.({ text: 'Wider' });
    recorder.onAgentEvent?.({ type: 'tool_use_start', id: '0', name: 'list_components' });
    // The retry discards the call with id 0, since the repeated answer brings its calls again.
    // Only the note of the retry remains.
    recorder.onAgentEvent?.({ type: 'retry', message: '', ...wait });
    recorder.onAgentEvent?.({ type: 'tool_use_start', id: '1', name: 'write_file' });
    // The message arrives after the call began but is recorded at once, while the call waits for
    // the end of the answer. That puts the words before the call they announce.
    recorder.onChatMessage?.({ role: 'assistant', text: 'I write it.' });
    recorder.onAgentEvent?.({ type: 'usage_unavailable', durationMs: 1 });
  }
  const run = [
    { kind: 'turn_start', text: 'Wider' },
    { kind: 'note' },
    { role: 'assistant', text: 'I write it.' },
    { kind: 'assistant_text' },
    { kind: 'tool_use', id: '1' },
  ];
  expect(steps).toMatchObject([...before, ...run, ...run]);
});

test('an order keeps who was asked and what was said, and no usage from whoever doesn’t share it', () => {
  settings.set({ provider: 'anthropic', model: 'large', usageStatsEnabled: false });
  const recorder = recorderFor(order);
  recorder.onUserTurn?.({ text: 'A card', imageCount: 1 });
  recorder.onAgentEvent?.({ type: 'usage', ...usage });
  recorder.onChatMessage?.({ role: 'assistant', text: 'There it is.' });
  recorder.onQuestionnaire?.('presented', 3);
  recorder.onQuestionnaire?.('skipped');
  // Switched back before the comparison, so that a failure there doesn't leave usage off for other
  // tests.
  settings.set({ usageStatsEnabled: true });
  expect(steps).toEqual([
    { kind: 'turn_start', role: 'user', text: 'A card', imageCount: 1, provider: 'anthropic', model: 'large' },
    { role: 'assistant', text: 'There it is.' },
    { kind: 'assistant_text', text: 'There it is.' },
    { kind: 'questionnaire_presented', questionCount: 3 },
    { kind: 'questionnaire_answered', status: 'skipped' },
  ]);
});

test('an order is about what was written under it, not about what is open', () => {
  let current: typeof order | null = order;
  const stop = followWrittenArtifact(() => current);
  const texts = { tsx: 'x', css: '', stories: '' };
  const open = { artifactKind: 'component', componentName: 'Button', component: texts, spec: '' } as const;
  restoreSession({ ...open, chatMessages: [] });
  agentRun.set({ isRunning: true });
  // Only the spec changes and the component object stays the same, so this doesn't count as
  // writing.
  artifact.set({ spec: 'name: Button' });
  expect(artifacts).toEqual([]);

  // The copy of `texts` is needed: a new component is recognised by its object, not by its
  // content.
  const write = (componentName: string) =>
    artifact.set({ artifactKind: 'recipe', componentName, component: { ...texts }, componentWritten: true });
  // "Login" is written while there is no order. It is passed over for good and not handed to the
  // order that comes next.
  current = null;
  write('Login');
  current = order;
  write('Checkout');
  stop();
  write('Cart');
  expect(artifacts).toEqual([
    { artifactKind: 'recipe', artifactName: 'Checkout', componentName: '', platformId: 'react' },
  ]);
});
