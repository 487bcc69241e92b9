/*
 * Drives the token agent with scripts in place of a model. A script receives the options of one
 * run and plays its course: it sends events, calls the tool callbacks, stops the agent or fails.
 * `agentThat` hands the scripts out in order and records the options, so a test can check both
 * what a run was given and what the state shows afterwards.
 */
import { expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { QuestionnaireAnswer, TokenRunOptions } from '../../agent/token-run.ts';
import { createTokenAgent } from './token-agent.ts';

/**
 * The result is awaited and dropped, so a script may be synchronous or not.
 */
type Script = (run: TokenRunOptions) => unknown;

const image = { media_type: 'image/png', data: 'AA==' };
const done: AgentEvent = { type: 'turn_complete', stop_reason: 'end_turn' };
const result = (name: string, text = 'ok', is_error = false): AgentEvent => ({
  ...{ type: 'tool_result', id: '1', name, result: text },
  ...(is_error && { is_error }),
});
const says = (text: string): AgentEvent => ({ type: 'text_delta', text });
/**
 * Closes an answer, so that the words before and after it become separate paragraphs.
 */
const spent: AgentEvent = { type: 'usage_unavailable', durationMs: 1 };
const tells =
  (...events: AgentEvent[]): Script =>
  ({ onEvent }) => {
    for (const event of events) onEvent(event);
  };

/**
 * A run for which no script is left does nothing and ends well.
 */
function agentThat(...scripts: Script[]) {
  const runs: TokenRunOptions[] = [];
  const agent = createTokenAgent({
    activeBrand: () => 'meadow',
    onTokensChanged() {},
    measure: async () => '\n\nMeasured',
    async run(options) {
      runs.push(options);
      await scripts.shift()?.(options);
      // A script may return normally although its run was stopped; this makes the run end as an
      // aborted one.
      options.signal?.throwIfAborted();
      const asked = { role: 'user', content: options.userMessage ?? '' } as const;
      // The history grows by the message that was sent, which lets a test see whether the next run
      // goes on with the conversation.
      return { history: [...(options.existingMessages ?? []), asked], error: null };
    },
  });
  return { agent, runs, modes: () => runs.map(({ toolCallbacks }) => toolCallbacks?.tokenMode) };
}

const failed = result('write_token_layer', 'No such reference', true);

// Only a successful rebuild clears the failure. A good write after it merely takes the error off
// the screen, so the second case still gets its repair. In the third the error comes after the
// rebuild and is a failure of its own.
test.each<[string, AgentEvent[], string[]]>([
  ['whose last failure was built away', [failed, result('rebuild_tokens'), done], ['generate']],
  ['whose writes went well after it, but never built', [failed, result('write_token'), done], ['generate', 'repair']],
  ['that fails', [failed, result('rebuild_tokens'), { type: 'error', error: 'Gone' }], ['generate', 'repair']],
])('one repair at most follows a generation %s', async (_, events, expected) => {
  // The script for the repair fails as well, which would bring a third run if repairs were
  // repaired.
  const { agent, runs, modes } = agentThat(tells(...events), tells(failed, done));
  await agent.generate('Calm');
  expect(modes()).toEqual(expected);
  expect(agent.state.get()).toMatchObject({ isRunning: false, activityLabel: null, hasGenerated: true });
  if (runs[1]) expect(runs[1].userMessage).toMatch(/^Heal .* failed with:\n\n(No such reference|Gone)$/);
});

// The blank prompt is trimmed to nothing: the designer sees a fixed line, the model gets the
// wording for images with the measured text at its end.
test('images alone are a request, with the colours that were measured in them', async () => {
  const { agent, runs } = agentThat(tells(says('A calm '), says('palette.'), spent, says('Built.'), done));
  await agent.generate(' ', [image]);
  expect(runs[0]).toMatchObject({
    images: [image],
    userMessage: expect.stringMatching(/^Generate design tokens by analyzing the attached images\..*\n\nMeasured$/),
    system: expect.stringMatching(/^## Brand Theming.*\n\n.*"meadow"/),
  });
  expect(agent.state.get().messages).toEqual([
    { role: 'user', text: '(Uploaded images for inspiration)' },
    { role: 'assistant', text: 'A calm palette.\n\nBuilt.' },
  ]);

  // A refinement goes on with the conversation, so the message of the first run is in its history.
  await agent.refine('Warmer');
  expect(runs[1]).toMatchObject({ userMessage: 'Warmer', existingMessages: [{ role: 'user' }] });
});

// Without words from the model the notes of the tools are listed, equal ones once. Reading leaves
// no note, so nothing is said.
test.each<[string, AgentEvent[], string[]]>([
  [
    'after writes',
    [result('write_token', 'Wrote a'), result('write_token', 'Wrote a'), result('rebuild_tokens')],
    ['Applied changes:\n• Wrote a\n• Rebuilt the token CSS.'],
  ],
  ['without any', [result('read_token_files')], []],
])('a run that ends in silence %s', async (_, events, said) => {
  const { agent } = agentThat(tells(...events, done));
  await agent.refine('Warmer');
  // The first message is the request itself.
  expect(agent.state.get().messages.slice(1)).toEqual(said.map((text) => ({ role: 'assistant', text })));
});

const asks =
  (answers: QuestionnaireAnswer[]): Script =>
  async ({ toolCallbacks }) => {
    const request = { title: 'Look', sections: [] };
    // The script hangs here until the agent calls `resolve` with an answer.
    answers.push(await new Promise((resolve) => toolCallbacks?.onQuestionnairePresented?.(request, resolve)));
  };

// The import and the repair are answered at once with 'skipped', or their awaits would never end.
// Of the two generations one is answered by the designer and the other by the stop.
test('only a generation waits for answers', async () => {
  const answers: QuestionnaireAnswer[] = [];
  const { agent } = agentThat(asks(answers), asks(answers), asks(answers), asks(answers));
  await agent.importFromFigma({ 'Blue / 500': { value: '#00f', resolvedType: 'COLOR', description: 'Brand' } });
  expect(agent.state.get().messages[0]?.text).toMatch(
    /\(1 total\):\n- Blue \/ 500: #00f \(type: COLOR, description: Brand\)$/,
  );
  await agent.healBuild('Broken');
  const generation = agent.generate('Calm');
  // The question comes only after the prompts are prepared, so the test has to wait until it is on
  // the screen.
  await expect.poll(() => agent.state.get().pendingQuestionnaire).not.toBeNull();
  agent.submitQuestionnaire({ corners: 'round' });
  await generation;
  const stopped = agent.generate('Calm');
  await expect.poll(() => agent.state.get().pendingQuestionnaire).not.toBeNull();
  agent.stop();
  await stopped;
  const skipped = { status: 'skipped' };
  expect(answers).toEqual([skipped, skipped, { status: 'submitted', answers: { corners: 'round' } }, skipped]);
  expect(agent.state.get()).toMatchObject({ isRunning: false, error: null, pendingQuestionnaire: null });
});

// The second run overwrites 'layer' and is then stopped. The third must find 'mine' again, and its
// message carries the request that was cut off.
test('the run after a stopped one hears of it, and knows nothing of the tokens that only that one has read', async () => {
  const read =
    (content: string, more = () => {}): Script =>
    ({ toolCallbacks }) => {
      toolCallbacks?.known?.set('layer', content);
      more();
    };
  const { agent, runs } = agentThat(
    read('mine'),
    read('edited since', () => agent.stop()),
    () => {},
  );
  for (const request of ['Warmer', 'Calmer', 'Rounder']) await agent.refine(request);
  expect(runs[2]?.toolCallbacks?.known?.get('layer')).toBe('mine');
  expect(runs[2]?.userMessage).toMatch(/^Rounder\n.*\n\nUser: Calmer$/s);
  expect(agent.state.get().messages.map(({ text }) => text)).toEqual([
    'Warmer',
    'Calmer',
    'You stopped the agent. No files were changed.',
    'Rounder',
  ]);
});

// The first run is held back until the second has finished, and only then sends its error, which
// must be ignored.
test('nothing of a run that was replaced reaches the screen, and what stopped can be tried again', async () => {
  const first = Promise.withResolvers<void>();
  const late: Script = async ({ onEvent }) => {
    await first.promise;
    onEvent({ type: 'error', error: 'Late' });
  };
  const { agent, runs } = agentThat(late, tells(says('Bold.'), done), () => Promise.reject(new Error('No key')));
  const replaced = agent.generate('Calm');
  // Replaced any earlier, the first run would never take its script, and the second would get it
  // instead.
  await expect.poll(() => runs).toHaveLength(1);
  await agent.generate('Bold', [image]);
  first.resolve();
  await replaced;
  expect(agent.state.get()).toMatchObject({ error: null, messages: [{ text: 'Bold' }, { text: 'Bold.' }] });

  // This run rejects without an error event, so no failure is left to repair, and the request
  // stays in the state with its images.
  await agent.generate('Loud', [image]);
  expect(agent.state.get()).toMatchObject({
    error: 'No key',
    hasGenerated: false,
    request: { prompt: 'Loud', images: [image] },
  });
});
