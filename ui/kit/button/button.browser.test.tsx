/*
 * Checks what a button does while it is disabled or loading: a link loses its target, the icons
 * give way to a spinner, and a focused button keeps the focus without reacting. Clicks and key
 * presses are real browser input, so native behaviour such as submitting a form is part of the
 * test.
 */
import type { FormEvent } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Button } from './button.tsx';

test.each([{ disabled: true }, { loading: true }])(
  'a link that is %o leads nowhere and calls nobody',
  async (state) => {
    // One spy sits on the button and one on its parent, so a click that merely bubbles past the
    // button is noticed too.
    const [onClick, outside] = [vi.fn(), vi.fn()];
    const { host } = mount(
      // biome-ignore lint/a11y: listens for what the button lets through.
      <div onClick={outside}>
        <Button href="#elsewhere" onClick={onClick} {...state}>
          Open release
        </Button>
      </div>,
    );
    const link = host.querySelector('a') as HTMLAnchorElement;
    expect([link.getAttribute('href'), link.tabIndex, link.ariaDisabled]).toEqual([null, -1, 'true']);
    // Forced, so that the click does not wait for a link marked as disabled to become usable.
    await userEvent.click(link, { force: true });
    expect([onClick.mock.calls, outside.mock.calls, location.hash]).toEqual([[], [], '']);
  },
);

test('while loading a ring stands in for the leading icon, and the trailing one is gone', () => {
  const icons = { leadingIcon: <i>before</i>, trailingIcon: <i>after</i> };
  const { host, render } = mount(<Button {...icons}>Publish</Button>);
  const content = () => [...(host.querySelector('button')?.children ?? [])].map((part) => part.className);
  expect(content()).toEqual(['button__icon', 'button__label', 'button__icon']);
  render(
    <Button {...icons} loading>
      Publish
    </Button>,
  );
  expect(content()).toEqual(['button__spinner', 'button__label']);
  // This button never had the focus and is natively disabled; the focused one in the next test is
  // checked for aria-disabled instead.
  expect(host.querySelector('button')).toMatchObject({ disabled: true, ariaBusy: 'true' });
});

test('a button that waits keeps the focus, and no second press counts', async () => {
  const [onClick, onSubmit] = [vi.fn(), vi.fn((event: FormEvent) => event.preventDefault())];
  const draw = (state: { loading?: boolean; disabled?: boolean }) => (
    <form onSubmit={onSubmit}>
      <Button type="submit" onClick={onClick} {...state}>
        Save
      </Button>
      <input />
    </form>
  );
  const { host, render } = mount(draw({}));
  const button = host.querySelector('button') as HTMLButtonElement;
  await userEvent.tab();
  // Done, there is nothing left to save.
  for (const state of [{}, { loading: true, disabled: true }, { disabled: true }]) {
    render(draw(state));
    await userEvent.keyboard('{Enter} ');
    expect(document.activeElement).toBe(button);
  }
  expect([onClick.mock.calls.length, onSubmit.mock.calls.length, button.ariaDisabled]).toEqual([2, 2, 'true']);
  // As a dialog does that was open meanwhile.
  host.querySelector('input')?.focus();
  // A natively disabled button would refuse this focus, so the button has to stay focusable even
  // after the focus has left it once.
  button.focus();
  expect(document.activeElement).toBe(button);
});
