import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ComponentConflict } from '../../common/sync/components.ts';
import { agentRun } from '../agent/run.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { platforms } from '../workspace/platforms.ts';
import { cloudSync, reportConflicts } from './cloud-sync.ts';
import { ConflictsDialog } from './conflicts-dialog.tsx';

/**
 * Builds new objects on each call, so a test may change the manifest of its own conflict. With the
 * defaults, both started from v6 and theirs is saved as v7.
 */
const conflictOf = (name: string, platform = 'react', currentVersion = 7): ComponentConflict => ({
  name,
  platform,
  base: 6,
  conflict: { currentVersion, currentManifest: { 'Button.tsx': 'sha' }, currentSpecSha: null },
});
const card = (name: string) => page.getByRole('article', { name, exact: true });
const combine = (name: string) => card(name).getByRole('button', { name: 'Combine both with AI' });

/**
 * The store has to be emptied first: `reportConflicts` brings up the dialog only when there were
 * no conflicts before, so leftovers from an earlier test would keep it closed.
 */
function open(...conflicts: ComponentConflict[]) {
  platforms.set({ active: 'react' });
  cloudSync.set({ conflicts: [], resolving: {}, decisionEnds: [], isDialogOpen: false });
  reportConflicts(conflicts);
  expect(cloudSync.get().isDialogOpen).toBe(true);
  mount(<ConflictsDialog />);
}

test('the agent is offered for what it can combine, and says why not for the rest', async () => {
  // Contested files without a `folder` can't be combined, which holds for the settings and for
  // `shared`. The third has contested files too, but its `folder` makes it one component, listed
  // as "atoms/Tag".
  const settings = { ...conflictOf('library:@platform.yml'), contested: ['platform.yml'] };
  const shared = { ...conflictOf('shared'), contested: ['gap.ts'] };
  const sorted = { ...conflictOf('atoms'), contested: ['Tag/Tag.css', 'Tag/Tag.tsx'], folder: 'Tag' };
  open(conflictOf('Button'), conflictOf('Card', 'vue'), settings, shared, sorted);
  expect(await accessibilityFaults(document.querySelector('dialog') as HTMLElement)).toEqual([]);
  for (const name of ['Button', 'atoms/Tag']) await expect.element(combine(name)).toBeEnabled();
  for (const [name, reason] of [
    ['Card', /switch to vue/],
    ['Library settings (platform.yml)', /only combines components and recipes/],
    ['shared', /only combines components and recipes/],
  ] as const) {
    await expect.element(combine(name)).toBeDisabled();
    await expect.element(combine(name)).toHaveAttribute('title', expect.stringMatching(reason));
  }
  agentRun.set({ isRunning: true });
  await expect.element(combine('Button')).toHaveAttribute('title', 'The AI is busy right now — wait for it to finish');
  // The store is shared between tests, and a running agent would keep the button disabled in the
  // later ones.
  agentRun.set({ isRunning: false });
});

/**
 * Puts the changed line ninth from the end: with 300 lines it has index 291, after 291 unchanged
 * ones. That is far enough down to prove that the view scrolls to the mark by itself.
 */
const lines = (count: number, changed = '') =>
  Array.from({ length: count }, (_, line) => (line === count - 9 && changed ? changed : `.row-${line} {}`)).join('\n');

test('what differs comes first, is marked, and both versions are read once', async () => {
  const same = { theirs: 'export', mine: 'export', changedBy: null };
  // The changed file is deliberately not the first, so the mark is in view only if the files are
  // sorted by what differs.
  const compareVersions = vi.fn(async () => [
    { name: 'button.spec.yaml', ...same },
    { name: 'Button.css', theirs: lines(300, '.theirs {}'), mine: lines(300, '.mine {}'), changedBy: 'both' },
    { name: 'Button.tsx', ...same },
  ]);
  standInDesktop({ compareVersions });
  open(conflictOf('Button'));
  const toggle = (name: string) => card('Button').getByRole('button', { name });
  for (const [name, own, other] of [
    ['View their code', '.theirs {}', '.mine {}'],
    ['View my code', '.mine {}', '.theirs {}'],
  ] as const) {
    await toggle(name).click();
    await expect.element(toggle(name)).toHaveAttribute('aria-pressed', 'true');
    await expect.element(card('Button').getByRole('mark')).toHaveTextContent(own);
    await expect.element(card('Button').getByRole('mark')).toBeInViewport();
    expect(page.getByText(other).query()).toBeNull();
  }
  await expect.element(toggle('View their code')).toHaveAttribute('aria-pressed', 'false');
  expect(await accessibilityFaults(document.querySelector('dialog') as HTMLElement)).toEqual([]);
  // Of the 291 unchanged lines before the mark, 288 are folded away and three stay as its
  // surroundings. Unfolding them brings back the very first, `.row-0`.
  await card('Button').getByRole('button', { name: 'Show 288 unchanged lines' }).click();
  await expect.element(page.getByText('.row-0 {}')).toBeVisible();
  // Pressing the view that is already open closes it, and pressing again opens it.
  await toggle('View my code').click();
  await expect.element(card('Button').getByRole('mark')).not.toBeInTheDocument();
  await toggle('View my code').click();
  await expect.element(card('Button').getByRole('mark')).toBeVisible();
  // Switching sides, closing and reopening all use the files that were read first.
  expect(compareVersions).toHaveBeenCalledOnce();
});

test('of a picture that both have changed, the one that is marked goes with the combined code', async () => {
  const picture = (colour: string) => `<svg xmlns="http://www.w3.org/2000/svg"><rect fill="${colour}"/></svg>`;
  // Fails on purpose: the call already carries the choice that the test is after, and the error
  // ends the decision before an agent is needed.
  const openBothVersions = vi.fn(() => Promise.reject(new Error('No connection.')));
  const files = [{ name: 'hero.svg', theirs: picture('teal'), mine: picture('coral'), changedBy: 'both' }];
  standInDesktop({ compareVersions: () => files, readUnitFiles: () => ({}), openBothVersions });
  const conflict = conflictOf('Button');
  // The card looks for pictures by the names in the manifest. With "hero.svg" there, it reads both
  // versions at once, without a view being opened.
  conflict.conflict.currentManifest = { 'hero.svg': 'sha' };
  open(conflict);
  await expect.element(card('Button').getByRole('radio', { name: 'Yours' })).toBeChecked();
  expect(card('Button').getByRole('presentation').elements()).toHaveLength(2);
  await card('Button').getByText('Theirs').click();
  await combine('Button').click();
  await expect.element(page.getByText('No connection.')).toBeVisible();
  expect(openBothVersions).toHaveBeenCalledWith(expect.objectContaining({ chosen: { 'hero.svg': 'theirs' } }));
});

test('a choice that fails can be made again, and what is settled goes', async () => {
  // Held open by the test, so that the busy state can be looked at before the first attempt fails.
  const first = Promise.withResolvers<never>();
  const resolveComponentConflict = vi
    .fn()
    .mockReturnValueOnce(first.promise)
    .mockResolvedValue({ ok: true, replacedIn: null });
  standInDesktop({ resolveComponentConflict });
  open(conflictOf('Button'), conflictOf('Card'));
  const useTheirs = card('Button').getByRole('button', { name: 'Use theirs' });
  await useTheirs.click();
  await expect.element(card('Button').getByText('Applying your choice…')).toBeVisible();
  await expect.element(useTheirs).toBeDisabled();
  // Only the unit being decided is locked; the other card stays usable.
  await expect.element(card('Card').getByRole('button', { name: 'Use theirs' })).toBeEnabled();
  // The decision loads its code on demand before it calls the desktop. Rejecting earlier would
  // leave a rejected promise that nobody handles yet.
  await vi.waitFor(() => expect(resolveComponentConflict).toHaveBeenCalled());
  first.reject(new Error('No connection.'));
  await expect.element(page.getByText('No connection.')).toBeVisible();
  await useTheirs.click();
  const notice = 'Button (react) now matches their v7 — your local copy was replaced.';
  await expect.element(page.getByText(notice)).toBeInViewport();
  expect(card('Button').query()).toBeNull();
  // A new decision clears how the last ones ended, so the old error is gone once the second
  // attempt succeeds.
  expect(page.getByText('No connection.').query()).toBeNull();
  await expect.element(card('Card')).toBeVisible();
});
