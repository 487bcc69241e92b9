/** The tools that put something before the designer. Those that wait do so until a screen answers. */
import type { PlanProposal, PlanReviewResult, QuestionnaireAnswer } from './questions.ts';
import { readPlan, readQuestionnaire } from './read-questions.ts';
import { imageBlock, refused, textBlock, tool } from './tool.ts';
import { anything, listOf, number, oneOf, optional, record, saying, text } from './tool-input.ts';

/**
 * The answer goes back to the model as JSON, with the designer's values under the ids of the
 * fields. Those are the ids that `readQuestionnaire` settled on: where two fields share one, the
 * second goes by its label instead, so an id in the answer may differ from the one the model sent.
 */
export const presentQuestionnaire = tool({
  name: 'present_questionnaire',
  doing: 'Preparing questions for you…',
  description:
    'Show the user an interactive questionnaire to gather design preferences before you generate a component. You wait until the user submits or skips it. Call it once, early in a generation: after reading context, before writing the spec. Suit the questions to the kind of component. Do NOT use during iteration.',
  input: {
    title: text('A short title for the questionnaire.'),
    description: optional(text('A short explanation, shown under the title.')),
    sections: listOf(
      record({
        heading: optional(text("The section's heading.")),
        fields: listOf(
          record({
            id: text('A unique field identifier, used as the key of the answer.'),
            type: oneOf(['text', 'single_select', 'multi_select', 'boolean'], 'The kind of input.'),
            label: text('The question or label shown.'),
            description: optional(text('Help text shown under the label.')),
            options: optional(
              listOf(record({ value: text(), label: text() }), 'The choices of single_select and multi_select.'),
            ),
            default: optional(
              anything(
                'The default: a string for text and single_select, an array of strings for multi_select, a boolean for boolean.',
              ),
            ),
          }),
          "The section's form fields.",
        ),
      }),
      'Groups of fields, each with an optional heading.',
    ),
  },
  makesTokens: true,
  run: async (input, { callbacks }) => {
    const show = callbacks.onQuestionnairePresented;
    // The promise settles when the screen calls `resolve`, and the run stands still until then.
    // With no screen to show it, the questionnaire counts as skipped at once, or the run would
    // wait forever.
    const answer = show
      ? await new Promise<QuestionnaireAnswer>((resolve) => show(readQuestionnaire(input), resolve))
      : { status: 'skipped' };
    return JSON.stringify(answer);
  },
});

/**
 * Stands at both the title and the steps, so that either one lacking is described in the same
 * words. An empty list of steps fails the check too.
 */
const PLAN_NEEDS = 'title and at least one step are required';

export const presentPlan = tool({
  name: 'present_plan',
  doing: 'Preparing a plan for you…',
  description: `Show the user a multi-step plan for approval before major work. You wait until the user approves it (perhaps with a comment, an image or both) or cancels.

When to call it:
- Always for the first generation of a component: after gathering context and the questionnaire, before any write_component, install_dependency, write_token or rebuild_tokens call.
- During iteration only for a change that is not trivial: one that touches more than two files, needs new tokens or dependencies, adds or removes variants, restructures the component, or affects accessibility patterns.
- Skip it for purely surgical edits, and in the token generation, refinement, Figma import and token-healing flows.

The answer has the status "approved", "approved_with_comment" (work its \`comment\` into the plan) or "cancelled" (stop, and ask the user how to go on). An approved answer may carry an image that the user attached: take it as a visual reference.

The approved plan stays on screen. Report your progress on it with update_plan_step.`,
  input: {
    title: saying(PLAN_NEEDS, text('A short title for the whole task.')),
    steps: saying(
      PLAN_NEEDS,
      listOf(
        record({
          title: text('A short step title.'),
          detail: text('One or two sentences on what the step does and why it is needed.'),
        }),
        'The steps that you mean to take, in order. 3 to 8 high-level steps, not one per tool call, each one that can be set running and then completed.',
      ),
      (value) => Array.isArray(value) && value.length > 0,
    ),
  },
  run: async (input, { callbacks }) => {
    const show = callbacks.onPlanPresented;
    // Nobody can approve without a screen, so the plan counts as approved and the work goes on.
    if (!show) return JSON.stringify({ status: 'approved' });
    // `readPlan` puts right what the cast glosses over, such as a step that is a bare text. It
    // drops no step, because `updatePlanStep` later refers to them by position.
    const result = await new Promise<PlanReviewResult>((resolve) => show(readPlan(input as PlanProposal), resolve));
    // Taken out so that the image's data doesn't end up as a long text within the JSON.
    const { image, ...review } = result;
    if (!image || review.status === 'cancelled') return JSON.stringify(result);
    // The model gets two blocks, for example `{"status":"approved","image_attached":true}` and
    // then the image itself. The flag ties the second to the review.
    return [textBlock(JSON.stringify({ ...review, image_attached: true })), imageBlock(image.data, image.media_type)];
  },
});

const STEP_NEEDS = 'step (number) and status (running | completed | error) are required';
/**
 * One list for both the choices offered and the check of what came; `as const` keeps the three
 * words as types, which `onPlanStepUpdated` needs.
 */
const STEP_STATUSES = ['running', 'completed', 'error'] as const;

export const updatePlanStep = tool({
  name: 'update_plan_step',
  doing: 'Going on with the plan…',
  description:
    'Report your progress on the approved plan. Mark a step "running" when you start it and "completed" when it is done, or "error" when it failed and you will not recover it within that step. The user watches the updates live: exactly one step is running at a time, and every step ends completed or error before you finish. The call is cheap, has no side effects, and may stand in the same turn as the calls that do the step\'s work.',
  input: {
    step: saying(STEP_NEEDS, number('The position of the step in the approved plan, from 1.')),
    status: saying(STEP_NEEDS, oneOf(STEP_STATUSES), (value) => STEP_STATUSES.some((status) => status === value)),
    result: optional(text('An optional one-line outcome, shown under the step when it is completed.')),
    error: optional(text('What went wrong. Required when the status is "error".')),
  },
  // Unlike the two tools above, this one doesn't wait for the designer: the callback answers at
  // once.
  run: (input, { callbacks }) => {
    // A plain answer and not a refusal, since a plan is approved without a screen too and the
    // model may well report on it.
    if (!callbacks.onPlanStepUpdated) return 'No plan is on screen; nothing to update.';
    // The screen returns a text when it can't take the update, and the model reads that as an
    // error. Otherwise the answer is, for example, "Step 2 marked running."
    const refusal = callbacks.onPlanStepUpdated(input);
    return refusal ? refused(`Error: ${refusal}`) : `Step ${input.step} marked ${input.status}.`;
  },
});
