/*
 * Runs the questionnaire and the review of a plan in a real browser, by the roles and names that a
 * user finds them under. The first test follows answers across pages until they are submitted. The
 * plan tests first drive `usePlanReview` through a small host component with a mock for `submit`,
 * and then the dialogs that take their plan from the shared `agentRun` store.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { pictureFile } from '../../kit/foundation/picture-file.ts';
import { Plan } from '../../kit/kit.ts';
import { notice } from '../../workspace/notice.ts';
import { PlanDialogs, usePlanReview } from '../plan-review.tsx';
import { Questionnaire, type QuestionnaireRequest } from '../questionnaire.tsx';
import { agentRun, reset } from '../run.ts';
import type { AgentPlan } from '../session/session-state.ts';

const options = ['Small', 'Large'].map((label) => ({ value: label.toLowerCase(), label }));
/**
 * Two sections of two questions each, so each section is a page. `size` has no default and starts
 * as `small`, its first option.
 */
const look: QuestionnaireRequest = {
  title: 'A card',
  sections: [
    {
      heading: 'Look',
      fields: [
        { id: 'size', type: 'single_select', label: 'Size?', description: 'On a phone.', options },
        { id: 'tones', type: 'multi_select', label: 'Tones?', options, default: ['small'] },
      ],
    },
    {
      heading: 'Behaviour',
      fields: [
        { id: 'link', type: 'boolean', label: 'Leads somewhere' },
        { id: 'more', type: 'text', label: 'Anything else?' },
      ],
    },
  ],
};

test('a questionnaire goes from page to page and keeps what was answered', async () => {
  const onSubmit = vi.fn();
  const onSkip = vi.fn();
  const { host, render } = mount(<Questionnaire questionnaire={look} onSubmit={onSubmit} onSkip={onSkip} />);
  await page.getByRole('radio', { name: 'Large' }).click();
  // `tones` starts as `['small']`; clearing Small and ticking Large leaves `['large']`, which the
  // submitted answers show below.
  await page.getByRole('checkbox', { name: 'Small' }).click();
  await page.getByRole('checkbox', { name: 'Large' }).click();
  expect(await accessibilityFaults(host)).toEqual([]);
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByRole('checkbox', { name: 'Leads somewhere' }).click();
  await userEvent.type(page.getByRole('textbox', { name: 'Anything else?' }), 'No');
  await page.getByRole('button', { name: 'Back' }).click();
  // The radios were taken off the page in between, so this holds because the answers live in the
  // form and not in the fields.
  await expect.element(page.getByRole('radio', { name: 'Large' })).toBeChecked();
  await page.getByRole('button', { name: 'Next' }).click();
  // The mock doesn't take the form away, so the same form can still be submitted afterwards.
  // Skipping must not submit by itself.
  await page.getByRole('button', { name: 'Skip — use defaults' }).click();
  expect(onSkip).toHaveBeenCalledOnce();
  expect(onSubmit).not.toHaveBeenCalled();
  await page.getByRole('button', { name: 'Continue with these choices' }).click();
  // Answers from both pages arrive together, under the ids of their fields.
  expect(onSubmit).toHaveBeenCalledWith({ size: 'large', tones: ['large'], link: true, more: 'No' });

  // Another request object replaces the form, which stood on its second page. Without sections
  // there is one empty page, which is also the last, so the button to continue is there at once
  // and submits an empty record.
  const empty = { title: 'Nothing to ask', sections: [] };
  render(<Questionnaire questionnaire={empty} onSubmit={onSubmit} onSkip={onSkip} />);
  await page.getByRole('button', { name: 'Continue with these choices' }).click();
  expect(onSubmit).toHaveBeenLastCalledWith({});
});

const plan: AgentPlan = {
  phase: 'review',
  title: 'A card',
  steps: [{ title: 'Draw', detail: 'In red.', status: 'pending' }],
};

/**
 * Outside of the component, so that it stays the same function on each render and its calls add up
 * over both reviews.
 */
const submit = vi.fn();

/**
 * A hook needs a component to run in; this one shows the plan as long as the hook returns a
 * review.
 */
function Review({ now }: { now: AgentPlan | null }) {
  const review = usePlanReview(now, submit);
  return review && <Plan {...review} />;
}

test('a plan is approved with what the designer adds, once for each review', async () => {
  const { render } = mount(<Review now={plan} />);
  const comment = page.getByRole('textbox', { name: 'Comment for the agent' });
  const approve = page.getByRole('button', { name: 'Approve plan' });
  // Spaces alone count as no comment, so the answer below is a plain `approved`.
  await userEvent.type(comment, '   ');
  await approve.click();
  await vi.waitFor(() => expect(submit).toHaveBeenCalledExactlyOnceWith({ status: 'approved' }));
  // Once answered, the review offers no second decision.
  expect(page.getByRole('button', { name: /(Approve|Reject) plan/ }).query()).toBeNull();

  // The plan leaves its review and comes back as the very same object. The phase in between makes
  // it a new review, with an empty comment and an answer of its own.
  render(<Review now={{ ...plan, phase: 'drafting' }} />);
  render(<Review now={plan} />);
  await expect.element(comment).toHaveValue('');
  await userEvent.type(comment, ' In blue ');
  // Two bytes are no PNG, whatever the name and type claim. The studio says so in a notice, and
  // the plan can still be approved with the next picture.
  const damaged = new File([new Uint8Array([1, 2])], 'half.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('Attach an image'), damaged);
  await expect.poll(() => notice.get().text).toMatch(/^half\.png can’t be opened/);
  await userEvent.upload(page.getByLabelText('Attach an image'), await pictureFile('blue.png'));
  await approve.click();
  // Matched by its beginning alone, so that the test doesn't depend on the exact bytes of the
  // picture.
  const image = { media_type: 'image/png', data: expect.stringMatching(/^iVBOR/) };
  // The comment arrives without the spaces typed around it. Waiting is needed because the answer
  // doesn't have to be out when the click returns.
  await vi.waitFor(() =>
    expect(submit).toHaveBeenLastCalledWith({ status: 'approved_with_comment', comment: 'In blue', image }),
  );
  render(<Review now={null} />);
  expect(page.getByRole('heading').query()).toBeNull();
});

test('what is written along with a rejection is the next request', async () => {
  standInDesktop({});
  // `PlanDialogs` takes no props, so the plan has to stand in the store before it is mounted.
  agentRun.set({ activePlan: plan });
  mount(<PlanDialogs />);
  await userEvent.type(page.getByRole('textbox', { name: 'Comment for the agent' }), 'In blue');
  await page.getByRole('button', { name: 'Reject plan' }).click();
  // Only the first message: the run that it starts finds no agent here, and says so at once.
  await expect.poll(() => agentRun.get().chatMessages[0]).toEqual({ role: 'user', text: 'In blue' });
  // The store outlives the test, so the plan and the conversation are cleared for whatever runs
  // next.
  reset();
});
