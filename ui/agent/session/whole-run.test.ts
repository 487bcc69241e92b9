/*
 * Drives a session from the first request to its end, with scripted model answers and a test that
 * plays the designer. The answers are used up in order, the first by the exploring request that
 * comes before the main conversation. A run halts at a questionnaire or a plan, so the test waits
 * until the state shows it and only then submits. What was asked of the model, the stores and the
 * usage events are compared at the end.
 */
import { expect, test, vi } from 'vitest';
import { standInConductor } from '../../../e2e/harness/stand-in-conductor.ts';
import type { ModelAnswer } from '../../../stand-ins/model-answers.ts';
import { createStore } from '../../store/store.ts';
import { NOTHING_IN_HAND } from '../../workspace/artifact.ts';
import type { ToolServices } from '../tools/services.ts';
import { createAgentSession } from './agent-session.ts';
import { type AgentRun, IDLE } from './session-state.ts';

/** The agent as a whole, with a model that gives these answers. */
function agentWith(answers: ModelAnswer[], services: Partial<ToolServices> = {}) {
  const state = createStore<AgentRun>({ ...IDLE, autoApproveCommands: false });
  const artifact = createStore(NOTHING_IN_HAND);
  const usage: unknown[] = [];
  const { conduct, asked } = standInConductor(answers, services);
  // Each reading of the clock moves it by 700, so a duration of 700 ms means that it was read once
  // at the start and once at the end, with nothing between.
  let time = 0;
  const session = createAgentSession({
    state,
    artifact,
    conduct,
    options: () => ({}),
    trackUsageEvent: (...event) => usage.push(event),
    now: () => (time += 700),
  });
  return { session, state, artifact, asked, usage };
}

/**
 * Answers the exploring request. Without it at the head of the list, the later answers would all
 * move up by one request.
 */
const BRIEF = { text: 'CONTEXT BRIEF: Badge is similar.' };
const FORM = { name: 'present_questionnaire', input: { title: 'Tag', sections: [{ fields: [{ id: 'size' }] }] } };
const PLAN = { name: 'present_plan', input: { title: 'A tag', steps: [{ title: 'Write it', detail: 'All files' }] } };

test('questions, a plan and thirty calls lead to a component', async () => {
  const step = (status: string) => ({ name: 'update_plan_step', input: { step: 1, status } });
  const write = { name: 'write_component', input: { name: 'Tag', tsx: 'source', css: 'style' } };
  const look = Array.from({ length: 4 }, () => ({ name: 'list_components' }));
  const { session, state, artifact, asked, usage } = agentWith(
    [
      BRIEF,
      { text: 'I look around.', calls: look },
      { calls: [FORM] },
      { calls: [PLAN] },
      { calls: [step('running'), ...look] },
      ...Array.from({ length: 4 }, () => ({ calls: look })),
      { calls: [write, step('completed')] },
    ],
    { listComponents: async () => ['Badge'], writeComponentFiles: async () => ({ ok: true, path: 'Tag' }) },
  );
  const generation = session.generate('A tag');
  // The form has to be pending before it can be answered, and it gets there only after several
  // rounds with the model.
  await vi.waitFor(() => expect(state.get().pendingQuestionnaire?.title).toBe('Tag'));
  session.submitQuestionnaire({ size: 'small' });
  await vi.waitFor(() => expect(state.get().activePlan?.phase).toBe('review'));
  session.submitPlan({ status: 'approved_with_comment', comment: 'Make it round' });
  expect((await generation).how).toBe('finished');

  // The answers explain the places: 0 gets the brief, 1 the text with four calls, 2 the form, 3
  // the plan. So request 3 is the first to carry the form's values, and request 4 the first to
  // carry the comment on the plan.
  const [exploring, main, , afterForm, afterPlan] = asked;
  expect(exploring?.tools).toHaveLength(9);
  // The doubled backslash matches a backslash and an `n`: `last` holds the message with its line
  // breaks escaped.
  expect(main?.last).toContain('<context_brief>\\nCONTEXT BRIEF: Badge is similar.\\n</context_brief>');
  expect(afterForm?.last).toContain('small');
  expect(afterPlan?.last).toContain('Make it round');
  expect(artifact.get()).toMatchObject({ componentName: 'Tag', componentWritten: true, component: { tsx: 'source' } });
  expect(state.get()).toMatchObject({ isRunning: false, activePlan: { steps: [{ status: 'completed' }] } });
  // The brief isn't among them: it goes to the model, not into the conversation.
  expect(state.get().chatMessages.map(({ text }) => text)).toEqual([
    'A tag',
    expect.stringContaining('The plugin “Acme” has stopped'),
    'I look around.',
    'Done.',
  ]);
  expect(usage).toEqual([
    ['generation_started', { workflow: 'component' }],
    ['generation_completed', { workflow: 'component', durationMs: 700 }],
  ]);
});

test('after a rejected plan the model is asked nothing more', async () => {
  const { session, state, asked, usage } = agentWith([BRIEF, { calls: [PLAN] }]);
  const generation = session.generate('A tag');
  await vi.waitFor(() => expect(state.get().activePlan?.phase).toBe('review'));
  session.submitPlan({ status: 'cancelled' });
  expect((await generation).how).toBe('stopped');
  // The exploring request and the one that brought the plan; a third would mean that the run went
  // on after the refusal.
  expect(asked).toHaveLength(2);
  expect(usage.at(-1)).toEqual(['generation_cancelled', { workflow: 'component', durationMs: 700 }]);
});
