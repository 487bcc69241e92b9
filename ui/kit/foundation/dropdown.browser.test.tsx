/*
 * Checks that two open panels listening for Escape on the window close one at a time, and not at
 * all under a modal dialog.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useEscape } from './dropdown.ts';
import { mount } from './mount.ts';

function Panel({ name }: { name: string }) {
  const [isOpen, setIsOpen] = useState(true);
  useEscape(isOpen, () => setIsOpen(false));
  return isOpen && <p>{name}</p>;
}

test('one press of Escape ends one thing, and none behind a dialog', async () => {
  mount(
    <>
      <Panel name="Log" />
      <Panel name="Branches" />
    </>,
  );
  const open = () => page.getByRole('paragraph').elements().length;
  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.showModal();
  await userEvent.keyboard('{Escape}');
  expect(open()).toBe(2);
  dialog.remove();
  // Both listeners hear the press, but the first prevents its default and the second then leaves
  // it alone.
  await userEvent.keyboard('{Escape}');
  await expect.poll(open).toBe(1);
  await userEvent.keyboard('{Escape}');
  await expect.poll(open).toBe(0);
});
