/*
 * Checks in a real browser how toggle buttons answer keyboard and mouse, in a group and alone, by
 * their pressed state and by what their callbacks receive.
 */
import { Monitor, Smartphone, Tablet } from 'lucide-react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { ToggleButton, ToggleButtonGroup } from '../kit.ts';

test('each button of a group is a tab stop, and the one pressed keeps the focus while its label unfolds', async () => {
  const onValueChange = vi.fn();
  mount(
    <ToggleButtonGroup onValueChange={onValueChange} aria-label="Width">
      <ToggleButton value="phone" icon={Smartphone} disabled>
        Phone
      </ToggleButton>
      <ToggleButton value="tablet" icon={Tablet}>
        Tablet
      </ToggleButton>
      <ToggleButton value="desktop" icon={Monitor}>
        Desktop
      </ToggleButton>
    </ToggleButtonGroup>,
  );
  // The group gets no value, so it starts with its first button that isn't disabled: Phone is
  // passed over for Tablet.
  await expect.element(page.getByRole('button', { name: 'Tablet', pressed: true })).toBeVisible();
  // The first Tab lands on Tablet, as a disabled button is no stop, and the second on Desktop.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  const desktop = page.getByRole('button', { name: 'Desktop', pressed: true });
  await expect.element(desktop).toHaveFocus();
  // Choosing the same value again isn't reported, hence the single call below.
  await userEvent.keyboard(' ');
  expect(onValueChange.mock.calls).toEqual([['desktop']]);
});

test('alone it flips, unless the caller prevents that', async () => {
  const onPressedChange = vi.fn();
  mount(
    <>
      <ToggleButton onPressedChange={onPressedChange}>Grid</ToggleButton>
      <ToggleButton onPressedChange={onPressedChange} onClick={(event) => event.preventDefault()}>
        Held
      </ToggleButton>
    </>,
  );
  await userEvent.click(page.getByRole('button', { name: 'Grid' }));
  await userEvent.click(page.getByRole('button', { name: 'Grid' }));
  await userEvent.click(page.getByRole('button', { name: 'Held' }));
  // Grid reports on and off; Held adds nothing, because its own handler runs first.
  expect(onPressedChange.mock.calls).toEqual([[true], [false]]);
});
