import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ConformanceStatus } from '../../../common/components/components.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import '../../kit/kit.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { exchanges, refreshLibrary } from '../../workspace/library-files.ts';
import { ComponentMatrix, type ComponentMatrixProps } from '../component-matrix.tsx';

/**
 * READY is a platform that is set up. One that awaits its setup can still be a port's target, and
 * one with neither flag shows "not init".
 */
type Standing = [initialized: boolean, awaitingSetup: boolean];
const READY: Standing = [true, false];

/**
 * Every component gets three libraries and one deviation. As the deviation has no `approved`, it
 * doesn't count as awaiting approval, and no cell offers Approve unless a test sets that up.
 */
function listing(name: string, [initialized, awaitingSetup]: Standing, statuses: Record<string, ConformanceStatus>) {
  const summary = (componentId: string, status: ConformanceStatus) => ({
    status,
    componentId,
    deviations: [{ reason: 'No portals' }],
    implementation: { libraries: ['a', 'b', 'c'] },
  });
  const componentStatus = Object.fromEntries(
    Object.entries(statuses).map(([key, status]) => [key, summary(key, status)]),
  );
  return { name, framework: name, initialized, awaitingSetup, components: Object.keys(statuses), componentStatus };
}

/**
 * Looked up at each request, not at mounting. It may return a value or a promise, or throw.
 */
let answer: () => unknown;

beforeEach(() => {
  const platforms = {
    react: listing('React', READY, { Button: 'synced' }),
    vue: listing('Vue', [false, true], { Card: 'stale' }),
    lit: listing('Lit', [false, false], {}),
    svelte: listing('Svelte', READY, { Button: 'unknown' }),
  };
  answer = () => ({ platforms });
  // The async wrapper turns a throwing answer into a rejected request.
  standInDesktop({}, { invoke: async () => answer() });
});

function show(props: Partial<ComponentMatrixProps> = {}) {
  const actions = {
    onPort: vi.fn(),
    onRecordSynced: vi.fn(async () => {}),
    onReviewConformance: vi.fn(),
    onApproveDeviations: vi.fn(async () => {}),
  };
  // Props come last and can replace a spy. The returned one is then never called.
  mount(<ComponentMatrix {...actions} {...props} />);
  return actions;
}

/**
 * Texts within a cell run together without spaces: "Synced" and "a, b +1" read "Synceda, b +1".
 */
const cells = () =>
  [...document.querySelectorAll('tbody tr')].map((row) => [...row.children].map((cell) => cell.textContent));
/**
 * Exact, or "Record" would find "Recording", too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('each platform shows how it stands, and what can be done there', async () => {
  const { onPort, onReviewConformance } = show();
  // Vue's own library isn't set up: it can take a component, and give none.
  await expect.poll(cells).toEqual([
    ['Button', 'Synceda, b +1', 'Port', 'not init', 'Unknowna, b +1RecordReview'],
    ['Card', '—', 'Stalea, b +1Resolve', 'not init', '—'],
  ]);
  await expect
    .element(page.getByText('Stale', { exact: true }).first())
    .toHaveAttribute(
      'title',
      'Stale implementation\nThe shared spec changed after this platform was last recorded.\nImplementation libraries: a, b, c\nDeviations: No portals',
    );
  await userEvent.click(button('Port'));
  await userEvent.click(button('Resolve'));
  // React and Svelte both have Button and are set up; React is the source because it comes first.
  expect(onPort.mock.calls).toEqual([
    [
      {
        componentName: 'Button',
        sourcePlatformId: 'react',
        targetPlatformId: 'vue',
        targetFramework: 'Vue',
        componentId: 'Button',
      },
    ],
  ]);
  // No platform has a Card that is synced or deviated, so there is no model to follow.
  expect(onReviewConformance.mock.calls).toEqual([[{ componentName: 'Card', platformId: 'vue', model: undefined }]]);
  expect(await accessibilityFaults(document, { runOnly: ['wcag2a'] })).toEqual([]);
});

test('a platform whose settings have a mistake takes no port, and hides no other', async () => {
  const problem = 'platforms/vue/platform.yml has a mistake in line 2.';
  const broken = { ...listing('vue', [false, false], {}), problem };
  answer = () => ({ platforms: { react: listing('React', READY, { Button: 'synced' }), vue: broken } });
  show();
  await expect.element(page.getByText(`${problem} Correct it, then press Refresh.`)).toBeVisible();
  expect(cells()).toEqual([['Button', 'Synceda, b +1', 'can’t be read']]);
});

test('a spec with a mistake is named once, and offers no work on it', async () => {
  const specProblem = 'specs/button.spec.yaml has a mistake in line 2.';
  // Stale would normally offer Resolve. The problem with the spec must take away both the status
  // and that action.
  const broken = (name: string) => {
    const { componentStatus, ...platform } = listing(name, READY, { Button: 'stale' });
    return { ...platform, componentStatus: { Button: { ...componentStatus.Button, specProblem } } };
  };
  answer = () => ({ platforms: { react: broken('React'), vue: broken('Vue') } });
  show();
  // The locator has to match a single element, so a message for each platform would fail here.
  await expect.element(page.getByText(`${specProblem} Correct it, then press Refresh.`)).toBeVisible();
  expect(cells()).toEqual([['Button', 'spec can’t be read', 'spec can’t be read']]);
});

test('the rows are one stop of the Tab key, and the arrows lead through them', async () => {
  // Aa and Ab sort before the 210 long names and make up the first two rows. The rest make the
  // table far taller than the window.
  const names = Array.from({ length: 210 }, (_, index) => [`Benachrichtigungseinstellung${index}`, 'unknown']);
  answer = () => ({
    platforms: { react: listing('React', READY, { ...Object.fromEntries(names), Aa: 'unknown', Ab: 'synced' }) },
  });
  show();
  await expect.element(button('Record').first()).toBeVisible();
  const focused = () => document.activeElement?.closest('tr')?.cells[0]?.textContent;
  (document.querySelector('.table__scroll') as HTMLElement).focus();
  // Tab enters at the first action, and the right arrow moves on within row Aa. Ab is synced and
  // offers no action, yet the focus must stop there rather than skip the row.
  await userEvent.keyboard('{Tab}{ArrowRight}{ArrowDown}');
  expect(focused()).toBe('Ab');
  // Far enough down that the focused row must have been scrolled into view.
  await userEvent.keyboard('{ArrowDown}'.repeat(40));
  expect(focused()).toMatch(/^Benach/);
  await expect.element(page.elementLocator(document.activeElement as Element)).toBeInViewport();
  // With a single button in the tab order, the next Tab leaves the table instead of going to
  // another action.
  expect(document.querySelectorAll('tbody button[tabindex="0"]')).toHaveLength(1);
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBeUndefined();
});

test('a long name stands in one line where there is room, and leaves the platforms theirs', async () => {
  const names = { Benachrichtigungseinstellungenliste: 'synced' as const };
  const one = { react: listing('React', READY, names) };
  answer = () => ({ platforms: one });
  // Zero until the table is drawn, so the poll below goes on waiting.
  const nameColumn = () => document.querySelector<HTMLElement>('th')?.offsetWidth ?? 0;
  await page.viewport(1100, 600);
  show();
  await expect.poll(nameColumn).toBeGreaterThan(280);
  // An inline element has one rectangle for each line it takes up.
  const lines = () => document.querySelector('.component-matrix__name')?.getClientRects().length;
  expect(lines()).toBe(1);
  await page.viewport(480, 600);
  await expect.poll(nameColumn).toBeLessThan(265);
});

test('a record locks the other actions, then shows what it changed or why it could not', async () => {
  // Settled by hand, so that the state during the recording can be looked at.
  const recording = Promise.withResolvers<void>();
  // No platform is called "gone" in the answer: it must get no column, and the row at the end has
  // just Svelte's cell.
  show({ platformIds: ['gone', 'svelte'], onRecordSynced: () => recording.promise });
  await userEvent.click(button('Record'));
  await expect.element(button('Recording')).toBeVisible();
  await expect.element(button('Review')).toBeDisabled();
  // Must be set before the recording ends, as the matrix then reads again.
  answer = () => ({ platforms: { svelte: listing('Svelte', READY, { Button: 'synced' }) } });
  recording.resolve();
  await expect.poll(cells).toEqual([['Button', 'Synceda, b +1']]);
});

test('what a platform can’t do waits for the designer, who sees it first', async () => {
  const deviation = { section: 'api.props.icon', reason: 'No slots in a select', approved: false };
  const platforms = {
    react: listing('React', READY, { Button: 'synced' }),
    svelte: listing('Svelte', READY, { Button: 'unknown' }),
  };
  const summary = platforms.svelte.componentStatus.Button as { deviations: object[] };
  // One deviation is open and one approved, so the dialog must list the first and leave out the
  // second. The open one also makes this unknown component offer Resolve instead of Record.
  summary.deviations = [deviation, { reason: 'No portals', approved: true }];
  answer = () => ({ platforms });
  const { onApproveDeviations, onReviewConformance } = show();
  await userEvent.click(button('Resolve'));
  // Button is synced on React, which makes that the model for the agent.
  const model = { componentName: 'Button', platformId: 'react' };
  expect(onReviewConformance).toHaveBeenCalledWith({ componentName: 'Button', platformId: 'svelte', model });
  await userEvent.click(button('Approve'));
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText('No slots in a select')).toBeVisible();
  await expect.element(dialog.getByText('No portals')).not.toBeInTheDocument();
  // A colleague's studio has found something else meanwhile, which nobody has read here.
  const other = { ...platforms.svelte, componentStatus: { Button: { ...summary, deviations: [] } } };
  answer = () => ({ platforms: { react: other, svelte: other } });
  refreshLibrary();
  // Waits until the table has taken in the new answer. Without this, the click below could come
  // before the refresh and prove nothing.
  await expect.poll(() => cells().join()).not.toContain('Approve');
  await userEvent.click(dialog.getByRole('button', { name: 'Approve' }));
  await expect.element(dialog).not.toBeInTheDocument();
  // The approval carries the deviation that was on show, though the latest answer has none.
  expect(onApproveDeviations.mock.calls).toEqual([[{ componentName: 'Button', platformId: 'svelte' }, [deviation]]]);
});

test('the table follows what is written, sent and received, and what was changed outside of the window', async () => {
  // One function for each request that is still open, so its length tells how many reads are under
  // way.
  const waiting: ((status: ConformanceStatus) => void)[] = [];
  answer = () =>
    new Promise((resolve) => {
      waiting.push((status) => resolve({ platforms: { react: listing('React', READY, { Button: status }) } }));
    });
  show();
  // Insists on exactly one open request, then takes it out and answers it.
  const answerWith = async (status: ConformanceStatus) => {
    await expect.poll(() => waiting).toHaveLength(1);
    waiting.shift()?.(status);
  };
  await answerWith('synced');
  await expect.poll(cells).toEqual([['Button', 'Synceda, b +1']]);
  refreshLibrary();
  await expect.poll(() => waiting).toHaveLength(1);
  // What comes while it is read is read afterwards, once.
  exchanges.set({ count: exchanges.get().count + 1 });
  // The second trigger during one open read, after the exchange count.
  window.dispatchEvent(new Event('focus'));
  await answerWith('synced');
  await answerWith('stale');
  await expect.poll(cells).toEqual([['Button', 'Stalea, b +1Resolve']]);
  // Two triggers led to one further read. Another would still be waiting here.
  expect(waiting).toEqual([]);

  answer = () => {
    throw new Error('Git is at work.');
  };
  window.dispatchEvent(new Event('focus'));
  await expect.element(page.getByText('Error: Git is at work.')).toBeVisible();
  // A failed read shows its error and leaves the last table in place.
  expect(cells()).toEqual([['Button', 'Stalea, b +1Resolve']]);
});

test('a matrix that can’t be read can be tried again', async () => {
  // Keeps the usual answer, to be put back once the failure has been shown.
  const sound = answer;
  answer = () => {
    throw new Error('The platforms can’t be read.');
  };
  show({ platformIds: ['react'] });
  await expect.element(page.getByText('Error: The platforms can’t be read.')).toBeVisible();
  answer = sound;
  await userEvent.click(button('Refresh'));
  // Card has no row, since only Vue has it and React alone was asked for.
  await expect.poll(cells).toEqual([['Button', 'Synceda, b +1']]);
});
