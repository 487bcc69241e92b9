/*
 * Takes the dialog through one whole question in a real browser: a taken name, a creation that
 * fails, and going on without a new branch. The question is put straight into the `branchQuestion`
 * store, so no work waits behind it and closing the dialog is all that the last step shows.
 */
import '../shell/theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { branchQuestion } from './branch-gate.ts';
import { BranchQuestionDialog } from './branch-question.tsx';

test('a name that is taken or refused stays in the dialog, which can’t be left while a branch is created', async () => {
  document.documentElement.dataset.surface = 'inverse';
  // Held open so that the dialog can be examined while the creation is under way.
  const { promise, reject } = Promise.withResolvers();
  const createBranch = vi.fn(() => promise);
  standInDesktop({ createBranch, listBranches: () => ({ branches: [], current: 'main', standings: {} }) });
  branchQuestion.set({ asked: { current: 'main', suggested: 'add-card', existing: ['main', 'draft'] } });
  mount(<BranchQuestionDialog />);
  const name = page.getByRole('textbox', { name: 'Name of the new copy' });
  const create = page.getByRole('button', { name: 'Create copy & start' });
  await expect.element(name).toHaveFocus();
  await name.fill('draft');
  await expect.element(page.getByText('A copy named "draft" already exists.')).toBeVisible();
  await expect.element(create).toBeDisabled();
  expect(await accessibilityFaults()).toEqual([]);

  await name.fill('add card');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Creating the copy…' })).toBeDisabled();
  // Had Escape closed the dialog, the alert expected below would have nowhere to appear.
  await userEvent.keyboard('{Escape}');
  reject(new Error('No way to the cloud.'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('No way to the cloud.');
  // The typed `add card` is sent as `add-card`, and the earlier `draft` never reached the desktop.
  expect(createBranch).toHaveBeenCalledExactlyOnceWith({ name: 'add-card' });
  await page.getByRole('button', { name: 'Continue on the shared copy' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
