/*
 * Uses the plan as a reader would, in a real browser: one test attaches and removes an image, the
 * other follows what a plan offers as its state changes. Spies stand for the host, and the visible
 * or spoken texts show what the user is told.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Plan } from '../kit.ts';

/**
 * The declared type decides whether a file is accepted, so the content can be minimal.
 */
const image = new File(['<svg xmlns="http://www.w3.org/2000/svg"/>'], 'sketch.svg', { type: 'image/svg+xml' });
const notes = new File(['Notes'], 'notes.txt', { type: 'text/plain' });

test('one image can be attached; another kind of file is refused and changes nothing', async () => {
  const onAttachmentChange = vi.fn();
  mount(<Plan title="Date picker" steps={[]} showComment onAttachmentChange={onAttachmentChange} />);
  const chooser = page.getByLabelText('Attach an image');
  const status = page.getByText(/^Plan is ready/);
  await userEvent.upload(chooser, image);
  await expect.element(status).toHaveTextContent('Plan is ready for review. sketch.svg selected.');
  const preview = page.getByRole('img', { name: 'Selected image: sketch.svg' });
  await expect.element(preview).toHaveAttribute('src', expect.stringMatching(/^blob:/));

  await userEvent.upload(chooser, notes);
  await expect.element(page.getByText('The selected file must be an image.')).toHaveAttribute('role', 'alert');
  await expect.element(chooser).toHaveAttribute('aria-invalid', 'true');
  await expect.element(preview).toBeVisible();
  // Still the one call for the image: the refused file was never reported.
  expect(onAttachmentChange).toHaveBeenCalledTimes(1);

  // Read before the removal, because the preview goes with the file. Fetching it afterwards must
  // fail, which proves that the address was revoked.
  const address = preview.element().getAttribute('src') as string;
  await page.getByRole('button', { name: 'Remove image' }).click();
  await expect.element(status).toHaveTextContent('Plan is ready for review. Image removed.');
  // The focus moves in a later animation frame, so this has to be a waiting check.
  await expect.element(chooser).toHaveFocus();
  await expect(fetch(address)).rejects.toThrow();
  expect(onAttachmentChange).toHaveBeenLastCalledWith(null);
});

test('only a plan that waits for review can be commented and decided', async () => {
  const onApprove = vi.fn();
  // Without a status the step counts as pending, yet both its error and its result are listed.
  const steps = [{ id: 'build', title: 'Build', result: 'Nine stories', error: 'One failed' }];
  const plan = { title: 'Date picker', steps, showComment: true, onApprove };
  const { render } = mount(<Plan {...plan} />);
  await page.getByRole('button', { name: 'Approve plan' }).click();
  expect(onApprove).toHaveBeenCalledOnce();
  // No handler for rejecting was passed, and the button stays away.
  await expect.element(page.getByRole('button', { name: 'Reject plan' })).not.toBeInTheDocument();

  // The name joins the button's own words with the step's title.
  await page.getByRole('button', { name: 'Show details Build' }).click();
  await expect.element(page.getByText('Hide details')).toBeVisible();
  // Headings and contents run together in the text, the error before the result although `steps`
  // names them the other way round.
  expect(document.querySelector('.plan-step__panel')?.textContent).toBe('ErrorOne failedResultNine stories');

  render(<Plan {...plan} state="running" />);
  await expect.element(page.getByRole('button', { name: 'Approve plan' })).not.toBeInTheDocument();
  // The comment field stays in place and is only disabled, while the button for approving goes.
  await expect.element(page.getByLabelText('Comment on this plan')).toBeDisabled();
});
