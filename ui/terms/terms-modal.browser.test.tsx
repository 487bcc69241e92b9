/*
 * Checks both forms of the terms dialog: with onAccept it can only be agreed to, with onClose it
 * can only be read and closed. The last test ties the text to the version constant.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import '../kit/kit.ts';
import { mount } from '../kit/foundation/mount.ts';
import { TermsModal } from './terms-modal.tsx';
import { TERMS_VERSION } from './terms-version.ts';
import { TERMS_OF_SERVICE } from './text/terms-of-service.ts';

const outside = () => document.querySelector('.terms-modal__overlay') as HTMLElement;

test('offers nothing but to agree, once at a time, until the acceptance is settled', async () => {
  // A promise settled by hand holds the saving state open for as long as the test looks at it.
  const { promise, reject } = Promise.withResolvers<void>();
  const onAccept = vi.fn(() => promise);
  mount(<TermsModal onAccept={onAccept} />);
  // Without onClose, neither Escape nor a press beside the dialog has anything to call.
  await userEvent.keyboard('{Escape}');
  await userEvent.click(outside(), { position: { x: 5, y: 5 } });
  expect(
    page
      .getByRole('button')
      .elements()
      .map((button) => button.textContent),
  ).toEqual(['I agree']);
  expect(await accessibilityFaults(document.body)).toEqual([]);

  await userEvent.click(page.getByRole('button', { name: 'I agree' }));
  await expect.element(page.getByRole('button', { name: 'Saving…' })).toBeDisabled();
  // The button swallows the failure and becomes usable again, so the user can retry.
  reject(new Error('offline'));
  await expect.element(page.getByRole('button', { name: 'I agree' })).toBeEnabled();
  expect(onAccept).toHaveBeenCalledOnce();
});

test('closes by Escape, the button or a press beside it once they were agreed to', async () => {
  const onClose = vi.fn();
  mount(<TermsModal onClose={onClose} />);
  // A press inside has another target than the overlay and does not close.
  await userEvent.click(page.getByRole('heading', { name: 'Terms of Service', exact: true }));
  expect(onClose).not.toHaveBeenCalled();
  // The mock leaves the dialog mounted, so all three ways can be tried on one mount.
  await userEvent.keyboard('{Escape}');
  await userEvent.click(page.getByRole('button', { name: 'Close' }));
  await userEvent.click(outside(), { position: { x: 5, y: 5 } });
  expect(onClose).toHaveBeenCalledTimes(3);
});

test('the text states the version that is accepted', () => {
  expect(TERMS_OF_SERVICE).toContain(`Version: ${TERMS_VERSION}`);
});
