import '../shell/theme.css';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { SystemGuidance } from '../../common/project/system-guidance.ts';
import type { SaveReply } from '../../common/values/saved.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { backgroundSync } from '../cloud/background-sync.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { tellReplacedFiles } from '../workspace/library-files.ts';
import { estimateDraftGuidanceTokens, guidanceDraft, UNREAD_GUIDANCE } from './guidance-draft.ts';
import { GuidancePage } from './guidance-page.tsx';

/**
 * Never changed in place: tests spread it into new objects, so it can also serve as the expected
 * value. Its two principles differ, which lets a test tell which row was removed and where it came
 * back.
 */
const CALM: SystemGuidance = {
  specVersion: 1,
  intent: 'Calm',
  principles: [
    { principle: 'Dense', guidance: 'Close' },
    { principle: 'Quiet', guidance: 'Still' },
  ],
};

let stored: SystemGuidance | null;
let answers: Answers;
const written: SystemGuidance[] = [];

beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  stored = CALM;
  written.length = 0;
  // A new object for each test, so a handler that one test replaces does not reach the next. The
  // functions read `stored` when they are called, so a test may assign it before or after
  // mounting.
  answers = {
    readSystemGuidance: () => ({ guidance: stored, summary: null, tokenEstimate: 0 }),
    writeSystemGuidance: ({ guidance }: { guidance: SystemGuidance }): SaveReply<SystemGuidance | null> => {
      written.push(guidance);
      stored = guidance;
      return { ok: true };
    },
    deleteSystemGuidance: () => {
      stored = null;
      return { ok: true };
    },
  };
  standInDesktop(answers);
  // The draft lives in a module-level store that outlasts a mounted page. Without this reset a
  // test would begin with the draft of the one before.
  guidanceDraft.set(UNREAD_GUIDANCE);
});

/**
 * `exact` matters: by default a name matches as a part and in any case, so "Delete" would also
 * find "Confirm delete".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const intent = page.getByRole('textbox', { name: 'Intent' });
const sizes = page.getByRole('textbox', { name: 'Size scale' });

test('guidance begins with a document that only a save writes', async () => {
  stored = null;
  mount(
    <main>
      <GuidancePage visible />
    </main>,
  );
  await button('Create guidance').click();
  await expect.element(page.getByText('~104 / 1000 tokens')).toBeVisible();
  expect(await accessibilityFaults(document.body)).toEqual([]);
  // `stored` is still null, as creating made only a draft. Discarding therefore leads back to the
  // empty state.
  await button('Discard').click();
  await expect.element(page.getByText('No system guidance yet')).toBeVisible();
  expect(written).toEqual([]);
});

test('a file that can’t be read is told before anybody replaces it', async () => {
  // `guidance` is null for a missing file too; only `fault` tells the page that a file is there
  // but unreadable.
  answers.readSystemGuidance = () => ({ guidance: null, summary: null, tokenEstimate: 0, fault: 'Line 3 is odd.' });
  mount(<GuidancePage visible />);
  await expect.element(page.getByText(/is there, but can’t be read. Line 3 is odd. Correct it/)).toBeVisible();
});

test('whoever comes back to the window sees what others have written', async () => {
  mount(<GuidancePage visible />);
  await expect.element(intent).toHaveValue('Calm');
  stored = { ...CALM, intent: 'Lively' };
  // Stands for the return to the window. The page was visible all along, so `visible` plays no
  // part in this reload.
  window.dispatchEvent(new Event('focus'));
  await expect.element(intent).toHaveValue('Lively');
});

test('the size scale keeps what is typed, and rows leave one by one', async () => {
  mount(<GuidancePage visible />);
  await sizes.click();
  // Split at the commas this gives "sm", "md", "", "lg" and "". The empty parts are dropped for
  // the draft, while the field goes on showing the raw text.
  await userEvent.keyboard('sm, md,, lg, ');
  await expect.element(sizes).toHaveValue('sm, md,, lg, ');
  await button('Remove principle').first().click();
  await button('Add principle').click();
  // Typed without a click first, so this also checks that adding a row puts the focus into its
  // name field.
  await userEvent.keyboard('Fast');
  await button('Save guidance').click();
  // The button is there only while something is unsaved. Its absence tells that the save is
  // through, and `written` can be compared.
  await expect.element(button('Save guidance')).not.toBeInTheDocument();
  expect(written).toEqual([
    {
      ...CALM,
      principles: [CALM.principles?.[1], { principle: 'Fast', guidance: '' }],
      conventions: { sizes: ['sm', 'md', 'lg'] },
    },
  ]);
});

test('a removed row comes back to its place, beside what was typed since', async () => {
  mount(<GuidancePage visible />);
  await page.getByRole('textbox', { name: 'Principle 1' }).click();
  await userEvent.tab();
  await expect.element(page.getByRole('textbox', { name: 'Guidance 1' })).toHaveFocus();
  await userEvent.tab();
  // Two tabs from the name lead over the text to the remove button, which the space bar presses.
  // "Dense" goes and "Quiet" becomes row 1.
  await userEvent.keyboard(' ');
  await expect.element(page.getByRole('textbox', { name: 'Principle 1' })).toHaveValue('Quiet');
  // The button of the row that has moved up would take a second press.
  await userEvent.keyboard(' ');
  await page.getByRole('textbox', { name: 'Guidance 1' }).fill('Silent');
  // The tab leaves the text field first, since there the shortcut would undo typing. From the
  // button it brings "Dense" back to place 1, and "Quiet" with its new text "Silent" moves down to
  // place 2.
  await userEvent.keyboard('{Tab}{Control>}z{/Control}');
  await button('Save guidance').click();
  await expect.element(page.getByRole('status').filter({ hasText: 'Saved' })).toBeVisible();
  // The removed row is already back, so a second undo must not add it again; the check for a third
  // principle below covers this.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(written).toEqual([
    { ...CALM, principles: [CALM.principles?.[0], { principle: 'Quiet', guidance: 'Silent' }] },
  ]);
  await expect.element(page.getByRole('textbox', { name: 'Principle 3' })).not.toBeInTheDocument();
});

test('deleting takes a second click once the question could be read, which tells who keeps the guidance', async () => {
  onTestFinished(() => backgroundSync.set({ lastSummary: null }));
  const tokens = { pushed: 0, pulled: 0, written: [], unrepresentable: [], texts: [] };
  const components = { pushed: [], pulled: [], conflicts: [], unchanged: [] };
  mount(<GuidancePage visible />);
  // Both clicks come well within the reading time, so the second one must not delete.
  await button('Delete').dblClick();
  await expect.element(button('Confirm delete')).toBeVisible();
  expect(page.getByText(/Your team keeps/).query()).toBeNull();
  backgroundSync.set({ lastSummary: { tokens, components } });
  await expect.element(page.getByText(/Your team keeps/)).toBeVisible();
  // A click elsewhere takes the focus from the button, which withdraws the question. The next
  // click on "Delete" only asks again.
  await intent.click();
  await button('Delete').click();
  await expect.element(button('Confirm delete')).toBeVisible();
  expect(stored).toEqual(CALM);
  await intent.click();
  // On a machine that is busy, the label changes only after both clicks.
  const remove = button('Delete').element();
  // An event gets its time stamp when it is made, not when it is dispatched. Made 600 ms apart and
  // dispatched together, the two look like slow clicks that a busy page handles late.
  const first = new MouseEvent('click', { bubbles: true });
  await new Promise((resolve) => setTimeout(resolve, 600));
  const second = new MouseEvent('click', { bubbles: true });
  remove.dispatchEvent(first);
  // Gives React the chance to render the question between the clicks, so the second one meets the
  // asking state.
  await Promise.resolve();
  remove.dispatchEvent(second);
  // No frame has been drawn since the question was asked, so its time is still infinite and the
  // second click counts for nothing, despite the 600 ms.
  expect(stored).toEqual(CALM);
  // Lets the reading time pass, so that the next click counts as an answer.
  await new Promise((resolve) => setTimeout(resolve, 500));
  await button('Confirm delete').click();
  await expect.element(button('Create guidance')).toBeVisible();
  expect(stored).toBeNull();
});

test('what is typed while a save runs is not saved yet, and a failed save keeps all', async () => {
  // Replaced once the handler runs. Until the test calls it, the save stays open, which leaves
  // time to type.
  let finish = (_: SaveReply<SystemGuidance | null>) => {};
  answers.writeSystemGuidance = () =>
    new Promise<SaveReply<SystemGuidance | null>>((resolve) => {
      finish = resolve;
    });
  mount(<GuidancePage visible />);
  await intent.fill('Calm and dense');
  await button('Save guidance').click();
  await intent.fill('Calm, dense, quick');
  finish({ ok: true });
  // The save has succeeded, yet the button is still there and enabled: the text typed meanwhile
  // differs from what was saved.
  await expect.element(button('Save guidance')).toBeEnabled();
  answers.writeSystemGuidance = () => Promise.reject(new Error('No space left'));
  await button('Save guidance').click();
  await expect.element(page.getByText('No space left')).toBeVisible();
  await expect.element(intent).toHaveValue('Calm, dense, quick');
  await expect.element(button('Discard')).toBeEnabled();
});

test('a text that others have changed as well is replaced by a second save only', async () => {
  // Differs from the base in two places: `intent`, which is edited here as well, and a decision
  // that nobody touched here. Only the first can clash.
  const theirs = { ...CALM, intent: 'Loud', decisions: [{ decision: 'Grid', rationale: '' }] };
  const bases: unknown[] = [];
  answers.writeSystemGuidance = ({ base }: { base: SystemGuidance }) => {
    bases.push(base);
    if (bases.length > 1) return { ok: true };
    return { ok: false, clashes: ['intent'], now: theirs };
  };
  mount(<GuidancePage visible />);
  await intent.fill('Mine');
  await button('Save guidance').click();
  await expect.element(page.getByText(/was changed elsewhere in the same place \(intent\)/)).toBeVisible();
  // Their decision is taken over although the save was refused, while the clashing field keeps the
  // text typed here.
  await expect.element(page.getByRole('textbox', { name: 'Decision 1' })).toHaveValue('Grid');
  await expect.element(intent).toHaveValue('Mine');
  await button('Save guidance').click();
  await expect.element(button('Save guidance')).not.toBeInTheDocument();
  // The second save names their document as its base. The clash has been shown by then, so "Mine"
  // may replace "Loud".
  expect(bases).toEqual([CALM, theirs]);
});

test('an edit elsewhere shows on the next visit, another branch at once, unless something is unsaved here', async () => {
  const { render } = mount(<GuidancePage visible />);
  // Hides the page without unmounting it, changes the file meanwhile, and shows it again. The text
  // is appended to what is stored: "Calm" becomes "Calm, dense".
  const leaveAndReturn = () => {
    render(<GuidancePage visible={false} />);
    stored = { ...CALM, intent: `${stored?.intent}, dense` };
    render(<GuidancePage visible />);
  };
  await expect.element(intent).toHaveValue('Calm');
  leaveAndReturn();
  await expect.element(intent).toHaveValue('Calm, dense');
  stored = CALM;
  // Here the page stays visible and gets no focus event, so the reload can come only from this
  // call.
  tellReplacedFiles();
  await expect.element(intent).toHaveValue('Calm');
  await intent.fill('Mine');
  leaveAndReturn();
  // The button exists only if "Mine" survived the return as an unsaved edit. Discarding then
  // brings the text that was stored in the meantime.
  await button('Discard').click();
  await expect.element(intent).toHaveValue('Calm, dense');
});

// The numbers fit a fixed 60 tokens plus one for every four characters, rounded up: 3760 / 4 = 940
// makes 1000, and one more character makes 1001. They lie on both sides of the budget.
test.each([
  [{ specVersion: 1 }, 60],
  [{ specVersion: 1, intent: 'x'.repeat(3760) }, 1000],
  [{ specVersion: 1, intent: 'x'.repeat(3761) }, 1001],
])('a draft is estimated', (draft, tokens) => {
  expect(estimateDraftGuidanceTokens(draft)).toBe(tokens);
});
