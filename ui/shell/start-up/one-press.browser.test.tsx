/*
 * Holds Enter on buttons and in text fields and checks what the repeats do once pressOnce is
 * installed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../../kit/foundation/mount.ts';
import { pressOnce } from './one-press.ts';

test('an Enter that is held presses once, and goes on only in a text where it began new lines', async () => {
  onTestFinished(pressOnce());
  const [onPress, onSend] = [vi.fn(), vi.fn()];
  mount(
    <>
      <button type="button" onClick={onPress}>
        Publish
      </button>
      <textarea aria-label="Notes" />
      <textarea
        aria-label="Request"
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey) return;
          event.preventDefault();
          onSend();
        }}
      />
      <button type="button" onClick={() => (notes.element() as HTMLElement).focus()}>
        Write
      </button>
    </>,
  );
  const notes = page.getByLabelText('Notes');
  const request = page.getByLabelText('Request');
  const hold = async (name: string) => {
    (page.getByLabelText(name).or(page.getByRole('button', { name })).element() as HTMLElement).focus();
    // Five keydowns and one release: the first is a press, the other four are repeats.
    await userEvent.keyboard('{Enter>5/}');
  };
  await hold('Publish');
  expect(onPress).toHaveBeenCalledOnce();
  await hold('Request');
  // The field prevented the first Enter, so its repeats are stopped before they reach onKeyDown.
  expect(onSend).toHaveBeenCalledOnce();
  await expect.element(request).toHaveValue('');
  await hold('Write');
  await expect.element(notes).toHaveFocus();
  // The press began on the button, so the repeats that land in the newly focused text add nothing.
  // Below, all five begin and stay in it.
  await expect.element(notes).toHaveValue('');
  await hold('Notes');
  await expect.element(notes).toHaveValue('\n'.repeat(5));
});
