/*
 * Tests the intake without any UI, with a model of three mocks passed to `createIntake`. Each test
 * calls the methods in the order in which the steps would and then reads `intake.state`. The
 * questions are where it gets intricate: they may come, be missing or come too late, and Back must
 * fit what was really shown.
 */
import { expect, test, vi } from 'vitest';
import type { QuestionnaireField } from '../tools/questions.ts';
import { createIntake, type IntakeStart } from './intake-model.ts';

const field: QuestionnaireField = { id: 'size', type: 'text', label: 'Size?' };
const questionnaire = { title: 'Card', sections: [{ fields: [field] }] };
const library = { components: ['Button'], purpose: undefined };
const readSpec = async () => 'name: Button';

/**
 * With `asks` false the model has neither a questionnaire nor a follow-up question, which is a
 * valid answer and not a failure. Suggestions come either way.
 */
function begin({ asks = true } = {}) {
  const model = {
    suggestMissingComponents: vi.fn(async () => [{ name: 'Table', reason: '' }]),
    generateIntakeQuestionnaire: vi.fn(async () => (asks ? questionnaire : null)),
    askFollowUpQuestion: vi.fn(async () => (asks ? field : null)),
  };
  const intake = createIntake(model);
  const step = () => intake.state.get().step;
  /** Where each press on Back leads. */
  const back = () => {
    // The step it starts from isn't listed, and `mode` is always the last. From `why`, `questions
    // component mode` means that the questions were shown, `focus component mode` that they were
    // passed over.
    const steps: string[] = [];
    while (step() !== 'mode') {
      intake.back();
      steps.push(step());
    }
    return steps.join(' ');
  };
  return { intake, model, step, back };
}

test('something new: suggestions once, then the questions, which Back shows again', async () => {
  const { intake, model, back } = begin();
  intake.chooseMode('new', library);
  // `chooseMode` isn't awaited, and the suggestions arrive some time after it.
  await vi.waitFor(() => expect(intake.state.get().suggestions).toHaveLength(1));
  await intake.takeSuggestion('Table', library.components);
  // Null means skipped. The questionnaire stays in the state all the same, as Back has to show it
  // again.
  intake.takeAnswers(null);
  expect(intake.state.get()).toMatchObject({ step: 'why', subject: 'Table', questionnaire });
  expect(back()).toBe('questions component mode');
  intake.chooseMode('new', library);
  // The second visit finds the suggestions of the first, so the model isn't asked twice and
  // nothing is loading.
  expect(model.suggestMissingComponents).toHaveBeenCalledOnce();
  expect(intake.state.get()).toMatchObject({ isSuggesting: false, suggestions: [{ name: 'Table' }] });
});

test('whatever needs no questions goes straight on to the reason', async () => {
  const { intake, step, back } = begin({ asks: false });
  intake.chooseMode('change', library);
  intake.takeArtifact('Button', 'component');
  await intake.takeFocus(readSpec);
  expect(step()).toBe('why');
  expect(back()).toBe('focus component mode');

  intake.chooseMode('recipe', library);
  // The spaces go when the name becomes the subject: ` Checkout ` turns into `Checkout`.
  intake.state.set({ name: ' Checkout ' });
  // A selection in Figma leads to the reason at once, without questions. Back takes the selection
  // away again.
  intake.takeFigmaSelection('Frame 1');
  expect(intake.state.get()).toMatchObject({ step: 'why', subject: 'Checkout', figmaSelection: 'Frame 1' });
  intake.back();
  expect(intake.state.get()).toMatchObject({ step: 'component', figmaSelection: null });
});

test('a change asks with the spec, or without one that can’t be read', async () => {
  const { intake, model } = begin();
  intake.takeArtifact('Button', 'component');
  intake.state.set({ focus: 'variant', detail: 'Small' });
  await intake.takeFocus(readSpec);
  // A `readSpec` that rejects must not stop the step: the question is asked with null in place of
  // the spec.
  await intake.takeFocus(() => Promise.reject(new Error('gone')));
  // Only the first four arguments are compared; whatever follows the spec is left out.
  const asked = model.askFollowUpQuestion.mock.calls.map((call: unknown[]) => call.slice(0, 4));
  expect(asked).toEqual([
    ['Button', 'variant', 'Small', 'name: Button'],
    ['Button', 'variant', 'Small', null],
  ]);
  // The model gives a single field here, which is wrapped in a questionnaire with a title made
  // from the subject.
  expect(intake.state.get().questionnaire).toEqual({ title: 'About the Button', sections: [{ fields: [field] }] });
});

test('an answer that comes after the designer went on changes nothing', async () => {
  const { intake, model, step } = begin();
  // The test itself decides when the answer comes, and can go back before that.
  const late = Promise.withResolvers<typeof questionnaire>();
  model.generateIntakeQuestionnaire.mockReturnValueOnce(late.promise);
  intake.chooseMode('new', library);
  intake.state.set({ name: 'Table', description: 'Rows' });
  // Not awaited yet, because the state in between is what counts: the step changes at once, while
  // the answer is pending.
  const asked = intake.takeName([]);
  expect(intake.state.get()).toMatchObject({ step: 'questions', isThinking: true, isSuggesting: false });
  intake.back();
  const [, , , signal] = model.generateIntakeQuestionnaire.mock.calls[0] as unknown as [
    unknown,
    unknown,
    unknown,
    AbortSignal,
  ];
  expect(signal.aborted).toBe(true);
  // The answer still comes although the signal was aborted, as this mock pays no heed to it. So
  // the intake has to discard it by itself.
  late.resolve(questionnaire);
  await asked;
  expect(step()).toBe('component');
  expect(intake.state.get()).toMatchObject({ isThinking: false, questionnaire: null, name: 'Table' });
});

test('an artifact to begin with takes the place of what was begun', async () => {
  const { intake } = begin();
  intake.chooseMode('new', library);
  intake.state.set({ name: 'Table', why: 'Rows' });
  // The questionnaire has arrived by now, so the null expected below shows that `open` removes it.
  await intake.takeName([]);
  const start: IntakeStart = { mode: 'change', component: 'Checkout', kind: 'recipe' };
  intake.open(start);
  const about = { step: 'focus', mode: 'change', subject: 'Checkout', kind: 'recipe', questionnaire: null, why: '' };
  expect(intake.state.get()).toMatchObject(about);
  // The subject and kind of the artifact are gone, but the name typed for the new component has
  // survived both calls.
  intake.open(null);
  expect(intake.state.get()).toMatchObject({ step: 'mode', mode: null, subject: '', kind: 'component', name: 'Table' });
});
