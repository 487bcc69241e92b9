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

const conflictOf = (name: string, platform = 'react', currentVersion = 7): ComponentConflict => ({
  name,
  platform,
  base: 6,
  conflict: { currentVersion, currentManifest: { 'Button.tsx': 'sha' }, currentSpecSha: null },
});
const card = (name: string) => page.getByRole('article', { name, exact: true });
const combine = (name: string) => card(name).getByRole('button', { name: 'Combine both with AI' });

function open(...conflicts: ComponentConflict[]) {
  platforms.set({ active: 'react' });
  cloudSync.set({ conflicts: [], resolving: {}, decisionEnds: [], isDialogOpen: false });
  reportConflicts(conflicts);
  expect(cloudSync.get().isDialogOpen).toBe(true);
  mount(<ConflictsDialog />);
}

test('the agent is offered for what it can combine, and says why not for the rest', async () => {
  open(conflictOf('Button'), conflictOf('Card', 'vue'), conflictOf('library:@platform.yml'));
  expect(await accessibilityFaults(document.querySelector('dialog') as HTMLElement)).toEqual([]);
  await expect.element(combine('Button')).toBeEnabled();
  for (const [name, reason] of [
    ['Card', /switch to vue/],
    ['Build file: platform.yml', /only combines components and recipes/],
  ] as const) {
    await expect.element(combine(name)).toBeDisabled();
    await expect.element(combine(name)).toHaveAttribute('title', expect.stringMatching(reason));
  }
  agentRun.set({ isRunning: true });
  await expect.element(combine('Button')).toHaveAttribute('title', 'The AI is busy right now — wait for it to finish');
  agentRun.set({ isRunning: false });
});

test('each version is read once, when it is first looked at', async () => {
  const fetchComponentFiles = vi.fn(async () => ({ 'Button.tsx': 'their source', 'Button.css': '' }));
  standInDesktop({ fetchComponentFiles, readUnitFiles: () => Promise.reject(new Error('gone')) });
  open(conflictOf('Button'));
  const theirs = card('Button').getByRole('button', { name: 'View their code' });
  await theirs.click();
  await expect.element(page.getByText('their source')).toBeVisible();
  expect(page.getByText('Button.css').query()).toBeNull();
  await card('Button').getByRole('button', { name: 'View my code' }).click();
  await expect.element(page.getByText("Couldn't load your version.")).toBeVisible();
  expect(page.getByText('their source').query()).toBeNull();
  await theirs.click();
  await expect.element(page.getByText('their source')).toBeVisible();
  expect(fetchComponentFiles).toHaveBeenCalledOnce();
});

test('a choice that fails can be made again, and what is settled goes', async () => {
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
  await expect.element(card('Card').getByRole('button', { name: 'Use theirs' })).toBeEnabled();
  await vi.waitFor(() => expect(resolveComponentConflict).toHaveBeenCalled());
  first.reject(new Error('No connection.'));
  await expect.element(page.getByText('No connection.')).toBeVisible();
  await useTheirs.click();
  const notice = 'Button (react) now matches their v7 — your local copy was replaced.';
  await expect.element(page.getByText(notice)).toBeInViewport();
  expect(card('Button').query()).toBeNull();
  expect(page.getByText('No connection.').query()).toBeNull();
  await expect.element(card('Card')).toBeVisible();
});
