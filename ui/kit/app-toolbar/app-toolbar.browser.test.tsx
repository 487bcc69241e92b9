/*
 * Checks in a browser how the toolbar behaves on both sides of its width limit, and each way of
 * opening and leaving its narrow form. The bar is measured by the element around it, so the tests
 * set a width there and not on the window.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { AppToolbar } from '../kit.ts';

/**
 * Adds a button outside the toolbar as a target for presses and focus, and returns the spy that
 * hears each opening and closing.
 */
function draw(width: number) {
  const onMobileOpenChange = vi.fn();
  mount(
    <div style={{ width }}>
      <AppToolbar
        onMobileOpenChange={onMobileOpenChange}
        projectSlot="Northwind"
        navigationSlot={<a href="#tokens">Tokens</a>}
        actionSlot={<button type="button">Publish</button>}
      />
      <button type="button">Elsewhere</button>
    </div>,
  );
  return onMobileOpenChange;
}

// 1100 is the first width of the wide form; the next test takes 1099, the last of the narrow one.
test('from 1100 px everything stands in the bar, below it behind a button', async () => {
  draw(1100);
  await expect.element(page.getByText('Publish')).toBeVisible();
  expect(page.getByRole('button', { name: 'Open application controls' }).elements()).toEqual([]);
});

test('a narrow toolbar opens and closes by its button, Escape, a followed link, and a press or the focus elsewhere', async () => {
  const onMobileOpenChange = draw(1099);
  const publish = page.getByText('Publish');
  await expect.element(publish).not.toBeVisible();
  const opener = page.getByRole('button', { name: 'Open application controls' });
  // Functions rather than promises, so each way of leaving starts only after the toolbar has been
  // opened again. Tab comes before Escape to move the focus from the opener to a control inside.
  for (const leave of [
    () => userEvent.click(page.getByRole('button', { name: 'Close application controls' })),
    () => userEvent.keyboard('{Tab}{Escape}'),
    () => userEvent.click(page.getByText('Tokens')),
    () => userEvent.click(page.getByText('Elsewhere')),
    async () => page.getByText('Elsewhere').element().focus(),
  ]) {
    await userEvent.click(opener);
    await expect.element(publish).toBeVisible();
    await leave();
    await expect.element(publish).not.toBeVisible();
  }
  // Five rounds of opening and closing make ten calls, true at the even places and false at the
  // odd ones. A press elsewhere also moves the focus, so this proves that one departure isn't
  // reported twice.
  expect(onMobileOpenChange.mock.calls.flat()).toEqual(Array.from({ length: 10 }, (_, index) => index % 2 === 0));
});

test('Escape outside the toolbar leaves it open; inside it hands the focus to the button', async () => {
  draw(600);
  await userEvent.click(page.getByRole('button', { name: 'Open application controls' }));
  // Leaves the focus on nothing, so the next Escape doesn't pass through the toolbar. Losing the
  // focus this way must not close it either.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('Publish')).toBeVisible();
  page.getByText('Publish').element().focus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Open application controls' })).toHaveFocus();
});
