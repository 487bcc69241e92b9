/*
 * Exercises the trail in a browser, since folding depends on measured widths. The table covers the
 * limit and the room on the first draw, the next test resizes the surrounding box, and the last
 * drives the overflow menu by keyboard alone.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Breadcrumbs, type BreadcrumbsProps } from '../kit.ts';

const items = ['Home', 'Brand', 'Colours', 'Text', 'Muted'].map((label) => ({ label }));

/**
 * The overflow entry holds a button with an icon and no text while its menu is closed, so its
 * empty text is shown as an ellipsis. Entries inside the menu lack this class and are not counted.
 */
const shown = () => [...document.querySelectorAll('.breadcrumbs__entry')].map((entry) => entry.textContent || '…');

function draw(props: Partial<BreadcrumbsProps> = {}, width = 900) {
  mount(
    <div style={{ width }} data-testid="room">
      <Breadcrumbs items={items} {...props} />
    </div>,
  );
}

// A limit of 1.7 is floored to 1 and then raised to 2, so three entries fold to the two ends. Two
// entries stay whole even at 20 pixels, because there is nothing between them to hide.
test.for([
  { name: 'five of at most four', props: {}, expected: ['Home', '…', 'Muted'] },
  { name: 'five of at most five', props: { maxVisibleItems: 5 }, expected: items.map(({ label }) => label) },
  {
    name: 'three of at most 1.7',
    props: { items: items.slice(0, 3), maxVisibleItems: 1.7 },
    expected: ['Home', '…', 'Colours'],
  },
  { name: 'two in no room at all', props: { items: items.slice(0, 2) }, width: 20, expected: ['Home', 'Brand'] },
  { name: 'four in little room', props: { items: items.slice(0, 4) }, width: 120, expected: ['Home', '…', 'Text'] },
])('shows $name', ({ props, width, expected }) => {
  // A case without a width passes undefined, which falls back to 900.
  draw(props, width);
  expect(shown()).toEqual(expected);
});

test('the trail unfolds where it gets room, and folds where it loses it', async () => {
  draw({ maxVisibleItems: 5, defaultOverflowOpen: true }, 120);
  const menu = page.getByRole('menu');
  await expect.element(menu).toBeVisible();
  const room = page.getByTestId('room').element() as HTMLElement;
  for (const [width, entries] of [
    [900, 5],
    [120, 3],
    [900, 5],
  ] as const) {
    room.style.width = `${width}px`;
    // The resize reaches the component through an observer, after the style is set, so the count
    // is polled.
    await expect.poll(() => shown().length).toBe(entries);
    // At 120 pixels the trail folds again, yet the menu that was open by default must not come
    // back.
    expect(menu.query()).toBeNull();
  }
});

test('the keyboard walks the hidden entries around the ends, chooses one and hands the focus back', async () => {
  const onItemNavigate = vi.fn();
  draw({ onItemNavigate });
  const focused = () => document.activeElement?.textContent;
  const button = page.getByRole('button', { name: 'Show hidden breadcrumb items' });
  button.element().focus();
  // Up on the closed button opens the menu at its end. The hidden entries are Brand, Colours and
  // Text, so Down from Text wraps round to Brand.
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('Text');
  for (const [key, label] of [
    ['{ArrowDown}', 'Brand'],
    ['{ArrowUp}', 'Text'],
    ['{Home}', 'Brand'],
    ['{End}', 'Text'],
  ] as const) {
    await userEvent.keyboard(key);
    expect(focused()).toBe(label);
  }
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
  // Enter opens the menu at Brand, Down moves to Colours, and Enter chooses it. The reported index
  // is 2, its place in the whole trail, though it is 1 within the menu.
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  expect(onItemNavigate).toHaveBeenCalledExactlyOnceWith(items[2], 2);
  await expect.element(button).toHaveAttribute('aria-expanded', 'false');
  await userEvent.keyboard('{ArrowDown}{Tab}');
  await expect.element(button).toHaveAttribute('aria-expanded', 'false');
});
