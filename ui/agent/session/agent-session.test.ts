/*
 * Plays runs of the agent through the real session and conductor, with the loop and the
 * conductor's surroundings replaced by fakes. A test calls generate or iterate, the conductor
 * prepares the request, and the fake loop takes the next script from the list, which sends events
 * and calls the tools as a model would. What comes of it is read from two stores, state for the
 * screen and artifact for the component in hand, and from the recorded run options and callbacks.
 * Scripts are used up in order, so their place in the list must match the order in which runs
 * reach the loop. Promises that a test resolves itself hold a run at the moment that matters.
 */
import { expect, test, vi } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
import { createStore } from '../../store/store.ts';
import { NOTHING_IN_HAND } from '../../workspace/artifact.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import { abortFailure } from '../stream/stream-failures.ts';
import { knownOf, remember } from '../tools/known-files.ts';
import type { PlanReviewResult } from '../tools/questions.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';
import { type AgentSession, createAgentSession } from './agent-session.ts';
import { createConductor } from './conductor.ts';
import type { AgentSessionOptions } from './session-options.ts';
import { type AgentRun, IDLE, type SessionSnapshot } from './session-state.ts';

/**
 * What a script gets to act with. Both ways lead straight into the session, so a script can read
 * the state in the line after a call and see what that call has changed.
 */
interface Turn {
  /**
   * Passes the events on one after the other before it returns, in the order of the arguments.
   */
  tell(...events: AgentEvent[]): void;
  /**
   * The loop's callbacks are optional; they count as present here, so a script calls them without
   * asking.
   */
  tools: Required<ToolCallbacks>;
}
/** What happens in one run. It answers what the model says at its end, or null when the run fails. */
type Script = (turn: Turn) => Promise<string | null> | string | null;

/** A session on a loop that plays `scripts`, one a run. */
function sessionOn(scripts: Script[], around: { provider?: string; options?: AgentSessionOptions } = {}) {
  // Commands have to be asked about from the start. A test that wants them to run unasked must
  // switch that on itself.
  const state = createStore<AgentRun>({ ...IDLE, autoApproveCommands: false });
  const artifact = createStore(NOTHING_IN_HAND);
  const reports: string[] = [];
  const runs: AgentRunOptions[] = [];
  const recorded: string[] = [];
  // Stands in for the loop and keeps the parts of its contract that the session relies on: it
  // answers with the whole conversation, fails with abortFailure when it was stopped, and reports
  // usage before the turn is complete.
  const runAgent = async (options: AgentRunOptions): Promise<ModelMessage[]> => {
    // Noted before the script begins, so that a test can look at a request whose run still hangs.
    runs.push(options);
    const { existingMessages = [], userMessage = '', images = [], onEvent, signal } = options;
    const asked: ContentBlock[] = [
      ...images.map((image) => ({ type: 'image' as const, source: { type: 'base64' as const, ...image } })),
      { type: 'text', text: userMessage },
    ];
    // The earlier conversation comes first and the new request is its last message. Together with
    // the answer added below, a finished run makes the history two messages longer.
    const messages: ModelMessage[] = [...existingMessages, { role: 'user', content: asked }];
    const tell = (...events: AgentEvent[]) => events.forEach(onEvent);
    // A run for which no script is left gets one that ends at once, so a test need not list a run
    // whose course doesn't matter to it.
    const said = await (scripts.shift() ?? (() => ''))({
      tell,
      tools: options.toolCallbacks as Required<ToolCallbacks>,
    });
    // Looked at only once the script is through. A stopped script can therefore still write files
    // and send events, as a tool does that can't be interrupted, and a script that never settles
    // keeps its run open for good.
    if (signal?.aborted) throw abortFailure();
    // The request stays in the conversation without an answer. The error event isn't sent from
    // here; a script that fails has to tell it before it answers null.
    if (said === null) return messages;
    if (said) onEvent({ type: 'text_delta', text: said });
    onEvent(usage);
    onEvent({ type: 'turn_complete', stop_reason: 'end_turn' });
    return [...messages, { role: 'assistant', content: [{ type: 'text', text: said }] }];
  };
  // Only the conductor's surroundings are faked. How a request is worded and what the model is
  // taken to know come from the real code, which is why the tests can compare whole requests.
  const { conduct } = createConductor({
    listPlugins: async () => [],
    listPluginTools: async () => [],
    listEnabledSkills: async () => [],
    readFile: async () => ({ content: '{}' }),
    listScripts: async () => [{ id: 'lint' }],
    figmaAuthStatus: async () => ({ mcp: { available: true } }),
    getSettings: async () => ({ provider: around.provider ?? 'anthropic' }),
    // Differs from the style in the session's own snapshot, so that a request shows which of the
    // two it was made from.
    readComponent: async () => ({ ...onDisk, css: 'style, edited elsewhere' }),
    readRecipe: () => Promise.reject(new Error('No such recipe')),
    // Kept as one line of platform, name and known spec, so that a test sees with one comparison
    // whether a component was recorded and against which spec.
    recordComponentConformance: async (platform, name, _, knownSpec) =>
      void recorded.push(`${platform} ${name}, ${knownSpec}`),
    runAgent,
    // Never ends, so nothing that waits for it can go on and no test depends on real time.
    sleep: () => new Promise(() => {}),
  });
  const session = createAgentSession({
    state,
    artifact,
    conduct,
    options: () => around.options ?? {},
    // The shared beginning of the names is cut off: generation_started is listed as started.
    trackUsageEvent: (name) => reports.push(name.replace('generation_', '')),
    now: Date.now,
  });
  // The list behind ends is the live one and holds the starts too, not a copy of the moment.
  return { session, state, artifact, runs, recorded, ends: () => reports };
}

/**
 * Carries the same id as start does, so that a result closes the call begun before it, whatever
 * the two names are. What is given in more comes last and can replace any of the other fields.
 */
const result = (name: string, text = '', more: Partial<AgentEvent> = {}) =>
  ({ type: 'tool_result', id: 'call', name, result: text, ...more }) as AgentEvent;
const start = (name: string): AgentEvent => ({ type: 'tool_use_start', id: 'call', name });
const usage: AgentEvent = { type: 'usage_unavailable', durationMs: 1 };
const files = { tsx: 'source', css: 'style', stories: 'stories' };
/**
 * The name and the spec agree with the card below, so a session restored from it finds its own
 * component when it reads the disk.
 */
const onDisk = { ...files, name: 'Card', spec: 'name: Card', template: '', schema: '' };
const card: SessionSnapshot = {
  artifactKind: 'component',
  componentName: 'Card',
  component: files,
  spec: 'name: Card',
  chatMessages: [{ role: 'assistant', text: 'Here is the card.' }],
};
/**
 * The artifact store holds a snapshot without its conversation, so the messages are taken out
 * before the two are compared.
 */
const { chatMessages: _, ...rest } = card;
const inHand = { ...rest, componentWritten: true };
const writeButton = ({ tools }: Turn) => tools.onComponentWritten('Button', files.tsx, files.css, files.stories);

/**
 * The ways in which a run can lose its place. Each must leave the session usable and the old run
 * without a say. The last one starts a run itself, so a test that uses this table needs a script
 * for that run as well.
 */
const replacements: [string, (session: AgentSession) => void][] = [
  ['stop', (session) => session.stop()],
  ['reset', (session) => session.reset()],
  ['another recipe', (session) => session.restoreSession({ ...card, artifactKind: 'recipe' })],
  ['another component', (session) => session.restoreSession(card)],
  ['a new run', (session) => void session.generate('A card')],
];

// The write is held open across the replacement. When it ends, the files have changed and the host
// must hear of it, but neither the state nor the component in hand may follow a run that is over.
test.each(replacements)(
  'after %s, a tool that still ends changes files, not what is on the screen',
  async (how, replace) => {
    // Takes the place of a slow disk: the tool has begun, and its end waits until the test lets it
    // through.
    const disk = Promise.withResolvers<void>();
    const onFilesWritten = vi.fn();
    const onAgentComplete = vi.fn();
    const { session, state, artifact, ends } = sessionOn(
      [
        async (turn) => {
          turn.tell(start('write_component'));
          await disk.promise;
          writeButton(turn);
          turn.tell(result('write_component'));
          return 'Done.';
        },
        () => new Promise(() => {}),
      ],
      { options: { onFilesWritten, onAgentComplete } },
    );
    const generation = session.generate('A button');
    // The label shows that the script has told of its tool and now waits for the disk. Replacing
    // the run any earlier would test another case.
    await vi.waitFor(() => expect(state.get().activityLabel).toBe('Writing the component…'));
    replace(session);
    // Taken after the replacement and before the write ends, so whatever differs later was done by
    // the old run. The messages are kept apart because one of them may change after a stop.
    const { chatMessages, ...after } = state.get();
    const held = artifact.get();
    disk.resolve();
    // The promise of the old run settles even though another may have taken its place, and it says
    // stopped, not finished.
    expect((await generation).how).toBe('stopped');
    // Whoever stopped the run learns that it has written after all.
    const said =
      how === 'stop' ? [chatMessages[0], { text: expect.stringContaining('already changed') }] : chatMessages;
    // After a stop there are still just two messages, the request and the studio's line, and that
    // line now tells of the change. In the other cases the conversation stays as the replacement
    // left it.
    expect(state.get()).toMatchObject({ ...after, chatMessages: said });
    // Compares identity, not content: the store must not even be set to an equal value.
    expect(artifact.get()).toBe(held);
    // Being told of written files is bound to the disk, not to the run, so it happens once here,
    // while the completion below must not be reported.
    expect(onFilesWritten).toHaveBeenCalledOnce();
    expect(onAgentComplete).not.toHaveBeenCalled();
    // Asks only for this one entry, since a new run adds its own start to the same list.
    expect(ends()).toContain('cancelled');
  },
);

// A tool that asks waits for its answer. If a replacement only cleared the screen, the script
// would hang forever; so the three open questions are answered in the negative, each in its own
// terms.
test.each(replacements)('%s answers what the agent has asked, and a new run starts', async (_, replace) => {
  const answers: unknown[] = [];
  const ask = async ({ tools }: Turn) => {
    // All three are asked before any is answered. The order in this list is also that of the
    // statuses compared below, whichever is answered first.
    const asked = [
      new Promise((answer) => tools.onQuestionnairePresented({ title: 'Card', sections: [] }, answer)),
      new Promise((answer) => tools.onPlanPresented({ title: 'Card', steps: [] }, answer)),
      new Promise((answer) => tools.onScriptPermissionRequested({ command: 'ls', args: [] }, answer)),
    ];
    answers.push(...(await Promise.all(asked)));
    // What is asked after the end finds nobody either.
    tools.onScriptPermissionRequested({ command: 'rm', args: [] }, (answer) => answers.push(answer));
    return '';
  };
  const { session, state } = sessionOn([ask, () => 'Here it is.', () => 'Here it is.']);
  session.setAutoApproveCommands(false);
  const first = session.generate('A card');
  // The permission is asked for last, so once it is pending the questionnaire and the plan are
  // there too.
  await vi.waitFor(() => expect(state.get().pendingScriptPermission).not.toBeNull());
  replace(session);
  // Checked without waiting: the questions must be gone from the screen as soon as the replacement
  // returns.
  expect(state.get()).toMatchObject({ pendingQuestionnaire: null, activePlan: null, pendingScriptPermission: null });
  // Lets the script reach its fourth question, which comes after the run has ended and gets its
  // denial without anyone being asked.
  await first;
  expect(answers.map((answer) => (answer as { status: string }).status)).toEqual([
    'skipped',
    'cancelled',
    'denied',
    'denied',
  ]);
  // Nothing of the old run may block this one. It takes the second script or the third, depending
  // on whether the replacement was itself a run.
  expect((await session.generate('A card')).how).toBe('finished');
});

test('the conversation of a run that was replaced is not the next one’s', async () => {
  const { session, runs } = sessionOn([() => 'Here is the button.', () => 'Wider.', () => 'Changed.', () => 'Wider.']);
  await session.generate('A button');
  await session.iterate('Make it wide');
  // Restored without messages, so the next request has no earlier conversation to quote and its
  // wording can be compared as a whole.
  session.restoreSession({ ...card, chatMessages: [] });
  await session.iterate('Make it tall');
  await session.iterate('Taller');
  // Counts messages: each finished run leaves a request and an answer, so the second run goes on
  // from 2. The restored session starts from 0, and the run after that is at 2 again.
  expect(runs.map(({ existingMessages }) => existingMessages?.length)).toEqual([0, 2, 0, 2]);
  expect(runs[1]?.userMessage).toBe('Make it wide');
  // Without a history the model has to be given everything, and the style is the one from the
  // disk, not the one in the snapshot. With a history, as in the second and fourth run, the
  // request goes out in its own words alone.
  expect(runs[2]?.userMessage).toBe(`The component name is "Card". Apply this change: Make it tall

If reference images are attached, use them as visual reference when applying changes.

=== Current Card.tsx ===
source

=== Current Card.css ===
style, edited elsewhere

=== Current Card.stories ===
stories

=== Current spec ===
name: Card`);
  expect(runs[3]?.userMessage).toBe('Taller');
});

// Thirty messages of over 2000 characters make more than 60,000, far more than the 26,000 allowed
// for the request below. The oldest have to give way; the newest must stay.
test('the model knows the conversation that is taken up again, as far back as there is room', async () => {
  const { session, runs } = sessionOn([() => 'Wider.', () => 'Softer.']);
  const old = Array.from({ length: 30 }, (_, index) => ({
    role: 'user' as const,
    text: `${index} ${'x'.repeat(2000)}`,
  }));
  const last = { role: 'assistant', text: 'It is red now.' } as const;
  session.restoreSession({ ...card, chatMessages: [...old, last] });
  await session.iterate('And wider');
  await session.iterate('Softer');
  // The cut is noted before the quoted part, and the last two messages stand whole and in their
  // order. The s flag lets the dots run across line breaks.
  expect(runs[0]?.userMessage).toMatch(/And wider\n.*\n\n\(Older.*User: 29 x+\n\nYou: It is red now\.\n/s);
  expect(runs[0]?.userMessage?.length).toBeLessThan(26_000);
  // What was quoted is part of the history by now and isn't sent a second time.
  expect(runs[1]?.userMessage).toBe('Softer');
});

// The first run ends after the second has begun. If its end cleared away what belongs to the
// session, stop would find no run and say nothing.
test('a run that has taken the place of another one can still be stopped, and says so', async () => {
  const first = Promise.withResolvers<null>();
  const { session, state } = sessionOn([() => first.promise, () => new Promise(() => {})]);
  const replaced = session.generate('A badge');
  void session.generate('A card');
  // Comes after the second run has started, which is the order that matters here.
  first.resolve(null);
  await replaced;
  session.stop();
  expect(state.get().chatMessages.at(-1)).toMatchObject({
    role: 'studio',
    text: expect.stringMatching(/^You stopped/),
  });
});

test('a conversation that was broken off before anything was written is taken up as a whole', async () => {
  const { session, runs, state } = sessionOn([
    ({ tell }) => {
      // The tool that begins ends the text before it, which becomes a message of its own. That is
      // why the test can wait for two messages while the run still hangs.
      tell({ type: 'text_delta', text: 'Which colors?' }, start('present_questionnaire'));
      return new Promise(() => {});
    },
  ]);
  void session.generate('A badge');
  await vi.waitFor(() => expect(state.get().chatMessages).toHaveLength(2));
  session.stop();
  await session.iterate('Just blue');
  // Nothing is in hand yet, so the change is put to the model as the making of something new, with
  // the unfinished conversation behind it.
  expect(runs[1]?.userMessage).toMatch(/recipe for: Just blue\n.*\n\nUser: A badge\n\nYou: Which colors\?\n/s);
  // The same instructions as for the first run: a change to something that doesn't exist is still
  // the work of creating it.
  expect(runs[1]?.system).toBe(runs[0]?.system);
});

test('the model hears of what was broken off, and knows nothing of the files that it has seen there', async () => {
  const image = { media_type: 'image/png', data: 'AAAA' };
  const component = ['component', 'Card'] as const;
  const seen: unknown[] = [];
  const see =
    (tsx?: string): Script =>
    ({ tools }) => {
      // Looks before it remembers, so each entry shows what the run found when it began, not what
      // it added itself.
      seen.push((knownOf({ callbacks: tools }, component) as { tsx: string } | undefined)?.tsx);
      if (tsx) remember({ callbacks: tools }, component, { tsx });
      return 'Done.';
    };
  // Stops its own run from within. The null is never used, because the fake loop sees the abort
  // first and fails.
  const breakOff: Script = (turn) => {
    see('wide')(turn);
    turn.tell({ type: 'text_delta', text: 'I begin' });
    session.stop();
    return null;
  };
  const { session, runs } = sessionOn([see('tall'), breakOff, see(), see()]);
  session.restoreSession(card);
  await session.iterate('Taller');
  await session.iterate('Like this', [image]);
  await session.iterate('But softer');
  await session.iterate('Softer');
  // The first run knows the card's source and learns tall. The broken-off run finds tall and
  // remembers wide, but the next one finds tall again: its history doesn't hold what the model saw
  // in the broken-off run.
  expect(seen).toEqual(['source', 'tall', 'tall', 'tall']);
  expect(runs[2]?.userMessage).toMatch(/^But softer\n.*\n\nUser: Like this\n\nYou: I begin$/s);
  // The image of the broken-off request goes out once more with the next one, which quotes that
  // request. The run after that has it in its history and sends none.
  expect(runs.map(({ images }) => images?.length)).toEqual([0, 1, 1, 0]);
  expect(runs[3]?.userMessage).toBe('Softer');
});

test('a limit that holds up the look around the project is told at once, and only for as long', async () => {
  const told: unknown[] = [];
  // Two scripts for one request: with this provider a run that looks around the project comes
  // before the one that does the work, and both go through the same loop.
  const { session, state } = sessionOn(
    [
      ({ tell }) => {
        tell({ type: 'rate_limit', message: 'Rate limit reached.', retryAfterSeconds: 40, attempt: 1 });
        // Read right after the event, while the look around still goes on. Read after it, the
        // limit could have been kept back unnoticed.
        told.push(state.get().hindrance);
        return 'CONTEXT BRIEF';
      },
      () => {
        told.push(state.get().hindrance);
        return 'Done';
      },
    ],
    { provider: 'corvalen' },
  );
  await session.generate('A card');
  expect(told).toEqual(['Rate limit reached.', null]);
});

test('a model that refuses the history gets the files and what was said in its place, and knows nothing else', async () => {
  const { session, runs } = sessionOn([() => 'Wider.', () => 'Softer.']);
  session.restoreSession(card);
  await session.iterate('Wider');
  await session.iterate('Softer');
  // The second run is the one with a history, so only its way of doing without one is of interest.
  const [, { withoutHistory, toolCallbacks: callbacks = {} } = {}] = runs;
  // Answers with a request to send in place of the refused one. The reason matters: only a
  // conversation that is too long makes the request say that too much had been read.
  const begun = await withoutHistory?.('API error 400: unexpected role');
  expect(begun?.userMessage).toMatch(
    /Apply this change: Softer\n.*You: Here is the card\.\n\nUser: Wider\n\nYou: Wider\..*=== Current Card.tsx ===/s,
  );
  expect(begun?.userMessage).not.toContain('I had read too much');
  expect((await withoutHistory?.('API error 400: prompt is too long'))?.userMessage).toContain('I had read too much');

  remember({ callbacks }, ['file', 'a.ts'], 'read before');
  // Until the new request is taken, the model still counts as knowing what it has read. From here
  // on it knows only what that request contains: a.ts is forgotten, while the spec of the card is
  // quoted in it and stays known.
  begun?.onTaken();
  expect(knownOf({ callbacks }, ['file', 'a.ts'])).toBeUndefined();
  expect(knownOf({ callbacks }, ['spec', 'Card'])).toBe('name: Card');
});

test('a request that was broken off and is sent again stands once, and its image goes out once', async () => {
  const image = { media_type: 'image/png', data: 'AAAA' };
  const onChatMessage = vi.fn();
  const fail: Script = ({ tell }) => {
    tell({ type: 'error', error: 'API error: 500' });
    return null;
  };
  // The order is the story: one run that is stopped, one that fails, one that answers, and one for
  // the same words asked anew.
  const scripts: Script[] = [() => new Promise(() => {}), fail, () => 'Here.', () => 'Here again.'];
  const { session, state, runs } = sessionOn(scripts, { options: { recorder: { onChatMessage } } });
  void session.generate('A card', [image]);
  await vi.waitFor(() => expect(runs).toHaveLength(1));
  session.stop();
  await session.iterate('A card', [image]);
  await session.iterate('A card');
  // Three attempts, but the request stands once, at its first place, with the two endings and the
  // answer behind it.
  expect(state.get().chatMessages.map(({ text }) => text)).toEqual([
    'A card',
    'You stopped the agent. No files were changed.',
    'The agent couldn’t finish. No files were changed.',
    'Here.',
  ]);
  // The image is left over from the stopped run and is also passed again. Sent from both sources
  // it would be there twice.
  expect(runs[1]?.images).toHaveLength(1);
  // The recorder gets the request once as well, and nothing of the studio's own lines.
  expect(onChatMessage.mock.calls.map(([{ text }]) => text)).toEqual(['A card', 'Here.']);
  // Once it is done, it is another request.
  await session.iterate('A card');
  expect(
    state
      .get()
      .chatMessages.slice(-2)
      .map(({ text }) => text),
  ).toEqual(['A card', 'Here again.']);
});

const plan = { title: 'A card', steps: ['Spec', 'Files'].map((title) => ({ title, detail: `${title} first` })) };
/**
 * The plan is presented before the promise is returned, so a script that doesn't wait for it
 * already has a plan in review.
 */
const present = ({ tools }: Turn) =>
  new Promise<PlanReviewResult>((answer) => tools.onPlanPresented(plan, answer)).then(({ status }) => status);

test('a rejected plan ends the run', async () => {
  const onAgentComplete = vi.fn();
  const script: Script = async (turn) => {
    const status = await present(turn);
    // The rejection reaches the session twice, through the answer and through this result, and the
    // run must still end only once.
    turn.tell(result('present_plan', JSON.stringify({ status })));
    return 'As you like.';
  };
  const { session, state, ends } = sessionOn([script], { options: { onAgentComplete } });
  const generation = session.generate('A card');
  await vi.waitFor(() => expect(state.get().activePlan?.phase).toBe('review'));
  session.submitPlan({ status: 'cancelled' });
  expect((await generation).how).toBe('stopped');
  expect(state.get()).toMatchObject({ activePlan: null, isRunning: false, activityLabel: null, error: null });
  // The plan leaves the screen but not the conversation: its title and numbered steps are kept as
  // a message.
  expect(state.get().chatMessages.at(-1)?.text).toMatch(/\*\*A card\*\*\n\n1\. Spec\n2\. Files\n/);
  // The model has had its last word after the rejection, and yet the run counts as cancelled, not
  // as finished.
  expect(ends()).toEqual(['started', 'cancelled']);
  expect(onAgentComplete).not.toHaveBeenCalled();
});

test('an approved plan takes only updates of its own steps', async () => {
  const refusals: (string | null)[] = [];
  const update = (tools: Turn['tools'], step: number) =>
    refusals.push(tools.onPlanStepUpdated({ step, status: 'running', result: 'Half done' }));
  const { session, state } = sessionOn([
    async (turn) => {
      const answer = present(turn);
      // The plan is presented but not approved, so even a step that exists is refused.
      update(turn.tools, 1);
      await answer;
      // Steps are counted from 1 and looked up at step - 1. So 0 looks at -1, 3 at 2 and 2.5 at
      // 1.5, where a plan of two steps has nothing; only 1 finds a step.
      for (const step of [0, 3, 2.5, 1]) update(turn.tools, step);
      // Comes without a result. The step is built anew from its title and detail, so Half done
      // must not survive from the update before.
      turn.tools.onPlanStepUpdated({ step: 1, status: 'completed' });
      return '';
    },
  ]);
  const generation = session.generate('A card');
  await vi.waitFor(() => expect(refusals).toHaveLength(1));
  session.submitPlan({ status: 'approved' });
  await generation;
  expect(refusals).toEqual([
    'there is no approved plan to update. Call present_plan first.',
    'the plan has 2 steps; step 0 does not exist.',
    'the plan has 2 steps; step 3 does not exist.',
    'the plan has 2 steps; step 2.5 does not exist.',
    null,
  ]);
  expect(state.get().activePlan?.steps).toEqual([
    { title: 'Spec', detail: 'Spec first', status: 'completed' },
    { title: 'Files', detail: 'Files first', status: 'pending' },
  ]);
});

test('commands wait for the designer until they are allowed from now on', async () => {
  const answers: string[] = [];
  const request = ({ tools }: Turn) =>
    new Promise<void>((done) =>
      tools.onScriptPermissionRequested({ command: 'ls', args: [] }, ({ status }) => done(void answers.push(status))),
    );
  const labels = new Set<string | null>();
  const { session, state } = sessionOn([
    async (turn) => {
      turn.tell(start('run_script'));
      for (let count = 0; count < 3; count += 1) {
        await request(turn);
        // Read after each answer: the command is still going on, so the label must not fall back
        // to another one while questions come and go.
        labels.add(state.get().activityLabel);
      }
      return '';
    },
  ]);
  const generation = session.generate('A card');
  // Two rounds for three commands. The third is answered without the designer, because the second
  // round has allowed commands from then on.
  for (const isAllowed of [false, true]) {
    await vi.waitFor(() => expect(state.get().pendingScriptPermission).not.toBeNull());
    // The one that waits is still asked about.
    session.setAutoApproveCommands(isAllowed);
    // The second command was already waiting when the setting changed, so it needs this answer and
    // is listed as approved by hand, not automatically.
    session.submitScriptPermission(isAllowed);
  }
  await generation;
  // Nothing is pending any more, so this must have no effect; the answers below would otherwise
  // number four.
  session.submitScriptPermission(false);
  expect(answers).toEqual(['denied', 'allowed', 'allowed']);
  expect([...labels]).toEqual(['Running a command…']);
  // The requests stay listed after their answers, in the order asked. The first has afterMessage
  // 1, because only the designer's request stood in the conversation then.
  expect(state.get().commandRequests).toMatchObject([
    { id: 'cmd-1', status: 'rejected', autoApproved: false, afterMessage: 1 },
    { id: 'cmd-2', status: 'approved', autoApproved: false },
    { id: 'cmd-3', status: 'approved', autoApproved: true },
  ]);
});

// The wording after a stop depends on whether a command was allowed to run. A denied one can't
// have changed anything, and the allowance of the run before must not carry over.
test('nobody is told that a command has changed nothing', async () => {
  const command: Script = ({ tools }) =>
    new Promise(() => tools.onScriptPermissionRequested({ command: 'make', args: [] }, () => {}));
  const { session, state } = sessionOn([command, command]);
  for (const isAllowed of [true, false]) {
    void session.iterate('Go on');
    await vi.waitFor(() => expect(state.get().pendingScriptPermission).not.toBeNull());
    session.submitScriptPermission(isAllowed);
    session.stop();
  }
  expect(state.get().chatMessages.filter(({ role }) => role === 'studio')).toMatchObject([
    { text: 'You stopped the agent. Its command may have changed files.' },
    { text: 'You stopped the agent. No files were changed.' },
  ]);
});

test('a questionnaire is for new work only; the work order hears how it went', async () => {
  const onQuestionnaire = vi.fn();
  const answers: unknown[] = [];
  const field = { id: 'size', type: 'text', label: 'Size?' } as const;
  // The same field stands twice, which makes the count of 2 one of fields, not of sections or of
  // different ids.
  const sections = [{ fields: [field, field] }, { heading: 'Colors', fields: [] }];
  const ask: Script = async ({ tools }) => {
    const answer = new Promise((done) => tools.onQuestionnairePresented({ title: 'Card', sections }, done));
    answers.push(await answer);
    return 'Done.';
  };
  const { session, state } = sessionOn([ask, ask, ask], { options: { recorder: { onQuestionnaire } } });
  // One round that submits answers and one that passes null, which counts as skipping.
  for (const given of [{ size: 'small' }, null]) {
    const generation = session.generate('A card');
    await vi.waitFor(() => expect(state.get().pendingQuestionnaire).not.toBeNull());
    session.submitQuestionnaire(given);
    await generation;
  }
  session.restoreSession(card);
  // Nobody answers here. With a component in hand the questionnaire is skipped without being
  // shown; if it were shown, this line would never return.
  await session.iterate('Wider');
  expect(answers).toEqual([
    { status: 'submitted', answers: { size: 'small' } },
    { status: 'skipped' },
    { status: 'skipped' },
  ]);
  // Two pairs for three runs: the one on the existing card leaves no trace in the work order.
  expect(onQuestionnaire.mock.calls).toEqual([['presented', 2], ['answered'], ['presented', 2], ['skipped']]);
});

test.each<[string, (session: AgentSession, fail: () => void) => void]>([
  ['stopped', (session) => session.stop()],
  ['broken off', (_, fail) => fail()],
])('an answer is there while it is written, and stays as far as it came when it is %s', async (_, end) => {
  // Holds the answer in the middle of a sentence until the test has chosen how it ends.
  const failure = Promise.withResolvers<void>();
  const onChatMessage = vi.fn();
  const write: Script = async ({ tell }) => {
    tell({ type: 'text_delta', text: 'I begin ' }, { type: 'text_delta', text: 'with the' });
    await failure.promise;
    tell({ type: 'error', error: 'API error: gone' });
    return null;
  };
  const { session, state } = sessionOn([write], { options: { recorder: { onChatMessage } } });
  const generation = session.generate('A card');
  await vi.waitFor(() => expect(state.get().answer).toBe('I begin with the'));
  end(session, failure.resolve);
  // Needed when the run was stopped, so that its script can finish. After a failure the promise is
  // settled already and this changes nothing.
  failure.resolve();
  await generation;
  const said = { role: 'assistant', text: 'I begin with the' };
  // The half sentence moves from the answer being written into the conversation, ahead of the
  // studio's line on how the run ended.
  expect(state.get()).toMatchObject({ answer: '', chatMessages: [{ role: 'user' }, said, { role: 'studio' }] });
  // It is also the last thing recorded, so the studio's line after it isn't passed on.
  expect(onChatMessage).toHaveBeenLastCalledWith(said);
});

test('a run that gives up no longer says that it tries again', async () => {
  const { session, state } = sessionOn([
    ({ tell }) => {
      // Sets a hindrance and a time for the next attempt. The error that follows must take both
      // back, or the screen would go on counting down for a run that is over.
      tell({ type: 'retry', message: 'API error 500', retryAfterSeconds: 8, attempt: 3 });
      tell({ type: 'error', error: 'API error 500' });
      return null;
    },
  ]);
  await session.generate('A card');
  expect(state.get()).toMatchObject({ error: 'API error 500', hindrance: null, retryAt: null });
});

// A text before a tool becomes a message while the answer is still coming. When the answer is then
// broken off and given again, that message has to be withdrawn, and the work order must not have
// received it yet.
test('what the model says before its answer breaks off stands once in the conversation and in the work order', async () => {
  const recorded: string[] = [];
  const say = (text: string): AgentEvent[] => [{ type: 'text_delta', text }, start('write_component')];
  const { session, state } = sessionOn(
    [
      ({ tell }) => {
        // The usage event marks an answer that came through to its end, so this text is kept
        // whatever happens later.
        tell(...say('First the tokens.'), usage, result('write_token'));
        // No usage follows, so the retry throws away this whole answer: the text before the tool
        // as well as the one just begun after it.
        tell(...say('Now I write it.'), { type: 'text_delta', text: 'Then ' });
        tell({ type: 'retry', message: 'socket hang up', retryAfterSeconds: 2, attempt: 1 });
        expect(state.get()).toMatchObject({
          activityLabel: 'Waiting to try again…',
          hindrance: 'socket hang up',
        });
        // The first sign of a new answer is enough to clear the waiting, even a piece without
        // text.
        tell({ type: 'text_delta', text: '' });
        expect(state.get().hindrance).toBeNull();
        tell(...say('Now I write the card.'), usage, result('write_component'));
        return 'Done.';
      },
    ],
    { options: { recorder: { onChatMessage: ({ text }) => recorded.push(text) } } },
  );
  await session.generate('A card');
  const conversation = ['A card', 'First the tokens.', 'Now I write the card.', 'Done.'];
  expect(state.get().chatMessages.map(({ text }) => text)).toEqual(conversation);
  expect(recorded).toEqual(conversation);
});

const BUILT = `Built component **Button**.

Created Button.tsx, Button.css, Storybook stories.
You can preview it now, or tell me what to adjust.`;
const patched = 'Patched 1 file(s) in Button.';

// What the conversation shows when a run ends, by what the run did. The word column lists all that
// follows the request, so an empty list means that nothing may be added, as after a failed read.
test.each<{
  run: string;
  kind?: 'generate' | 'iterate';
  events?: AgentEvent[];
  writes?: true;
  says?: string;
  word: string[];
}>([
  { run: 'only looked around', events: [result('read_file', 'body {}')], word: ['body {}'] },
  {
    run: 'did and said nothing',
    word: ['The model ended without a word. Ask again, or choose another model in Settings.'],
  },
  { run: 'had no success', events: [result('read_file', 'No file', { is_error: true })], word: [] },
  {
    run: 'patched, and was warned about it',
    kind: 'iterate',
    events: [result('patch_component', patched), result('__agent_loop_notice', 'Heuristic notice')],
    word: [patched],
  },
  {
    run: 'changed spec and files',
    kind: 'iterate',
    events: [result('update_spec'), result('write_component')],
    word: ['Done — updated the component, updated the spec.'],
  },
  { run: 'built a component', writes: true, word: [BUILT] },
  { run: 'built a component and told of it', writes: true, says: 'There it is.', word: ['There it is.'] },
])('a run that $run has the last word', async ({ kind = 'generate', events = [], writes, says = '', word }) => {
  const { session, state } = sessionOn([
    (turn) => {
      // Comes before the events, so the files are already written when results are told or the
      // model has its last word.
      if (writes) writeButton(turn);
      turn.tell(...events);
      return says;
    },
  ]);
  await session[kind]('Go');
  // Only the request is left out. The comparison is exact, so a summary beside the model's own
  // words would fail, as it would for the component that the model tells of itself.
  expect(state.get().chatMessages.slice(1)).toEqual(word.map((text) => ({ role: 'assistant', text })));
});

// New work is named alone and a change is followed by its words, taken from the note if there is
// one. Line breaks become a single space: Wider, a space and 54 letters make exactly 60 characters
// and stay whole, while 61 are cut to 60 with dots.
test.each<[string, (session: AgentSession) => Promise<unknown>, string]>([
  ['a component', (session) => session.generate('A button'), 'Create Button'],
  ['a recipe', (session) => session.generate('A form'), 'Create recipe Form'],
  ['a change from the intake', (session) => session.generate('A calm button', [], inHand), 'Update Button'],
  ['a change', (session) => session.iterate(`Wider\n\n${'x'.repeat(54)}`), `Update Button: Wider ${'x'.repeat(54)}`],
  ['a pinned note', (session) => session.iterate('x', [], { words: 'Wider' }), 'Update Button: Wider'],
  ['a long change', (session) => session.iterate('x'.repeat(61)), `Update Button: ${'x'.repeat(60)}...`],
])('%s is summed up in one line', async (what, run, line) => {
  const onAgentComplete = vi.fn();
  const script: Script = (turn) => {
    if (what === 'a recipe') turn.tools.onRecipeWritten('Form', 'source', '', 'stories', 'type: recipe');
    else writeButton(turn);
    return 'Done.';
  };
  const { session } = sessionOn([script], { options: { onAgentComplete } });
  // Gives the changes something to change. The name in the line is still Button, since it comes
  // from what the run has written and not from the card in hand.
  session.restoreSession(card);
  await run(session);
  // Exactly one call with exactly one argument.
  expect(onAgentComplete.mock.calls).toEqual([[line]]);
});

test('what a check has found stays until it is done again, and is told once', async () => {
  const check =
    (...found: [string, string][]): Script =>
    ({ tell }) => {
      tell(...found.map(([tool, text]) => result(tool, text)));
      return 'Done.';
    };
  const { session, state } = sessionOn([
    check(['validate_css', '- a'], ['validate_composition', '- b'], ['read_file', 'c']),
    check(['validate_css', 'valid']),
    () => 'Done.',
  ]);
  for (const request of ['Check it', 'Fix a', 'Thanks']) await session.iterate(request);
  // The later result takes the place of the earlier one of the same tool, so the style check stays
  // first. The composition check wasn't repeated and keeps its finding, and reading a file doesn't
  // count as a check.
  expect(state.get().earlierChecks).toEqual([result('validate_css', 'valid'), result('validate_composition', '- b')]);
  // Three runs, two lines: the third has checked nothing, so the finding that still stands isn't
  // told again.
  const told = state.get().chatMessages.flatMap(({ role, text }) => (role === 'studio' ? [text] : []));
  expect(told).toEqual([
    'Done, but not everything passed: CSS Validation, Composition Validation. See Checks.',
    'Done, but not everything passed: Composition Validation. See Checks.',
  ]);
});

// The second run writes nothing itself, but it finishes the Button that the failed one began, so
// it is reported as created. Only after that does a request count as an update.
test('what a failed run has begun is still new when the next one ends it', async () => {
  const onAgentComplete = vi.fn();
  const begin: Script = (turn) => {
    writeButton(turn);
    turn.tell({ type: 'error', error: 'API error: overloaded' });
    return null;
  };
  const { session } = sessionOn([begin, () => 'Done.', () => 'Wide.'], { options: { onAgentComplete } });
  await session.generate('A button');
  await session.iterate('Go on');
  await session.iterate('Wider');
  expect(onAgentComplete.mock.calls).toEqual([['Create Button'], ['Update Button: Wider']]);
});

test('what is written of one component is never held as another’s', async () => {
  const held: unknown[] = [];
  const { session, artifact } = sessionOn([
    ({ tools }) => {
      // Copies what is in hand at this moment, since the store moves on with each of the calls
      // below.
      const look = () => {
        const { componentName, component, spec } = artifact.get();
        held.push([componentName, component?.tsx ?? null, spec]);
      };
      tools.onSpecUpdated('NavItem', 'name: NavItem');
      look();
      // Nav is another component than NavItem, although one name begins with the other, so the
      // spec held so far must not go along.
      tools.onComponentWritten('Nav', 'nav', '', '');
      look();
      // The same component as NavItem in another spelling. Its spec, which was told before Nav
      // came in between, is found again.
      tools.onComponentWritten('nav-item', 'item', 'style', '');
      tools.onComponentWritten('nav-item', 'better item', '', '');
      look();
      tools.onSpecUpdated('NavItem', 'name: NavItem # 2');
      look();
      return 'Done.';
    },
  ]);
  await session.generate('A navigation');
  expect(held).toEqual([
    ['NavItem', null, 'name: NavItem'],
    ['Nav', 'nav', ''],
    ['nav-item', 'better item', 'name: NavItem'],
    ['nav-item', 'better item', 'name: NavItem # 2'],
  ]);
  // This style came with the first write of nav-item and outlasts the second.
  expect(artifact.get().component?.css).toBe('style');
});

// Recording needs three things together: a platform named with the spec's update, files written
// afterwards, and a run that ends well. NavItem has them all; Nav lacks the platform, and Card has
// a new spec but no new files.
test('a component that followed its spec still does after a run that has changed both to the end', async () => {
  const both: Script = ({ tools }) => {
    tools.onSpecUpdated('NavItem', 'name: NavItem', 'vue');
    tools.onComponentWritten('nav-item', 'item', '', '');
    // Was behind already.
    tools.onSpecUpdated('Nav', 'name: Nav');
    tools.onComponentWritten('Nav', 'nav', '', '');
    // Last on purpose: the spec has moved on and the component hasn't, so it must not be recorded
    // as following it.
    tools.onSpecUpdated('Card', 'name: Card', 'vue');
    return 'Done.';
  };
  const failing: Script = (turn) => {
    both(turn);
    turn.tell({ type: 'error', error: 'API error: 500' });
    return null;
  };
  const { session, recorded, runs } = sessionOn([failing, both]);
  await session.generate('A navigation');
  // The same calls as in the next run, but the failure leaves it open whether the work was
  // complete.
  expect(recorded).toEqual([]);
  // The model may remember an older state of the spec.
  await session.iterate('Go on', [], { specs: { NavItem: 'name: NavItem # 2' } });
  // The history would be enough for the request itself, but the spec passed along may be newer
  // than the one in it and is therefore quoted.
  expect(runs[1]?.userMessage).toBe('Go on\n\n=== Current spec ===\nname: NavItem # 2');
  // Recorded once, and against the spec that was passed with the request rather than the text that
  // the script reported.
  expect(recorded).toEqual(['vue nav-item, name: NavItem # 2']);
});

test('what a conversation begins to change stays in hand, also when nothing comes of it', async () => {
  const { session, state, artifact } = sessionOn([
    ({ tell }) => {
      tell(result('read_file', 'body {}'));
      return '';
    },
  ]);
  await session.generate('A calmer card', [], inHand);
  // The run has only read a file. The card it was begun with must still be in hand, unchanged, for
  // the next request to refer to.
  expect(artifact.get()).toEqual(inHand);
  expect(state.get().chatMessages.at(-1)?.text).toBe('body {}');
});

// Both runs write Card and then Button. A quiet one takes over the new source of Card and leaves
// Button out of hand; an ordinary one moves on to what was written last.
test('a quiet run keeps in hand what it was asked about', async () => {
  const work: Script = ({ tools }) => {
    tools.onComponentWritten('Card', 'better', '', '');
    tools.onComponentWritten('Button', 'button', '', '');
    return 'Done.';
  };
  const { session, artifact } = sessionOn([work, work]);
  session.restoreSession(card);
  await session.iterate('Bolder', [], { isQuiet: true });
  expect(artifact.get()).toMatchObject({ componentName: 'Card', component: { tsx: 'better' } });
  await session.iterate('Bolder');
  expect(artifact.get().componentName).toBe('Button');
});

// Preparation can take a while, and the loop isn't reached during it. The session must already
// count as running, or a stop would have nothing to act on and the run would start later all the
// same.
test('a run counts as running while it is prepared, and can be stopped then', async () => {
  const { session, state, runs } = sessionOn([() => 'Done.']);
  const disk = Promise.withResolvers<void>();
  const stopped = session.iterate('Wider', [], { prepare: () => disk.promise });
  session.stop();
  // Waits for the same promise as the stopped one, so both are let go at the same moment and only
  // the session can tell them apart.
  const change = session.iterate('Bolder', [], { prepare: () => disk.promise });
  expect(state.get()).toMatchObject({ isRunning: true, chatMessages: [{ text: 'Wider' }, {}, { text: 'Bolder' }] });
  // Gives pending work time to go on, so that the empty list shows real waiting and not a look
  // taken too early.
  await new Promise((resolve) => setTimeout(resolve));
  expect(runs).toEqual([]);
  disk.resolve();
  expect(await Promise.all([stopped, change])).toEqual([{ how: 'stopped' }, { how: 'finished' }]);
  // The stopped request has not reached the loop even after its preparation ended.
  expect(runs).toHaveLength(1);
  expect(state.get()).toMatchObject({ isRunning: false, activityLabel: null });
});
