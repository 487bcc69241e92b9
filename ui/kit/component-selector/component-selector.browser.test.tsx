/*
 * Drives the selector by keyboard, pointer and focus, and finds its parts by role and name.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { ComponentSelector } from '../kit.ts';

const components = ['Button', 'Badge', 'Badge Button'].map((name) => ({ id: name, name }));

test('the keyboard opens, searches and chooses, and the focus returns to the trigger', async () => {
  const onValueChange = vi.fn();
  // No component has the id "gone", so the trigger shows "Select component", which the name below
  // relies on.
  mount(<ComponentSelector components={components} value="gone" onValueChange={onValueChange} />);
  const trigger = page.getByRole('button', { name: 'Component Select component' });
  // Tab reaches the trigger and Enter opens the panel; the next Tab and Enter press the search
  // button, and the field takes the focus a frame later.
  await userEvent.keyboard('{Tab}{Enter}{Tab}{Enter}');
  await expect.element(page.getByRole('searchbox', { name: 'Search components' })).toHaveFocus();
  // Trimmed and in lower case this is "bu", found in Button and Badge Button but not in Badge.
  await userEvent.keyboard(' bU ');
  const entries = page.getByRole('listitem').elements();
  expect(entries.map((entry) => entry.textContent)).toEqual(['Button', 'Badge Button']);
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith('Badge Button', components[2]);
  await expect.element(trigger).toHaveFocus();
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'false');
});

test('Escape is the caller’s first', async () => {
  // The caller's handler runs before the selector's, which leaves an event alone once its default
  // is prevented.
  const claim = vi.fn((event: React.KeyboardEvent) => event.preventDefault());
  mount(<ComponentSelector components={components} defaultOpen onKeyDown={claim} />);
  await userEvent.keyboard('{Tab}{Escape}');
  await expect.element(page.getByRole('region', { name: 'Component selector' })).toBeVisible();
});

test('Escape, a press elsewhere and the focus elsewhere close it', async () => {
  const panel = page.getByRole('region', { name: 'Component selector' });
  const trigger = page.getByRole('button', { name: 'Component Select component' });
  mount(
    <>
      <ComponentSelector components={components} />
      <button type="button">Elsewhere</button>
    </>,
  );
  for (const leave of [
    () => userEvent.keyboard('{Escape}'),
    () => userEvent.click(page.getByText('Elsewhere')),
    async () => page.getByText('Elsewhere').element().focus(),
  ]) {
    // Each round needs the panel closed by the one before: on an open panel this click would close
    // it.
    await userEvent.click(trigger);
    await expect.element(panel).toBeVisible();
    await leave();
    await expect.element(panel).not.toBeInTheDocument();
  }
});
