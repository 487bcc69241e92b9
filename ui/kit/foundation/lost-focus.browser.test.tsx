/*
 * Checks in a real browser where the focus goes once the element that had it is removed or
 * disabled. `goOn` draws two screens into one React root, so the keys decide which elements
 * survive the change. `mount` starts the rule for each test, and the rule acts only after 50 ms,
 * so the tests poll for a result or wait longer than that.
 */
import { type ReactNode, useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Modal } from '../modal/modal.tsx';
import { keepFocusInPlace } from './lost-focus.ts';
import { mount } from './mount.ts';

/** Longer than anybody may take who knows a better place. */
const rest = () => new Promise((resolve) => setTimeout(resolve, 150));

const GO = (
  <button key="go" type="button">
    Go
  </button>
);
const NEXT = (
  <a key="next" href="#next">
    Next
  </a>
);

/** Draws the second screen while the button "Go" of the first one has the focus. Answers how to draw another. */
function goOn(before: ReactNode, after: ReactNode) {
  const { render } = mount(before);
  (page.getByRole('button', { name: 'Go' }).element() as HTMLElement).focus();
  render(after);
  return render;
}

// In the first case the button's row was child 0 of the section. Once it is gone, child 0 is
// "Two", and that row gets the focus.
test.each<[string, ReactNode, ReactNode, string]>([
  ['the next row', [<li key="1">{GO}</li>, <li key="2">Two</li>], <li key="2">Two</li>, 'Two'],
  ['what replaces it', [<p key="1">{GO}</p>, 'More'], [<output key="2">Saved</output>, 'More'], 'Saved'],
  ['what is around it, where a control comes next', [GO, NEXT], NEXT, 'Next'],
  [
    'what is around a button that is out of use',
    GO,
    <button key="go" type="button" disabled>
      Go
    </button>,
    'Go',
  ],
])('the focus of a button that a press takes away goes to %s', async (_, before, after, text) => {
  goOn(<section>{before}</section>, <section>{after}</section>);
  // In the third case the section has the same text as the link in it, so the text alone wouldn't
  // show that the link was passed over.
  await expect.poll(() => document.activeElement?.matches('a, button, body')).toBe(false);
  expect(document.activeElement?.textContent).toBe(text);
});

test('a new screen gets the focus, however late it comes, and holds it only for now', async () => {
  // With nothing drawn, the rule finds no part to focus and keeps looking until the second `main`
  // comes.
  const render = goOn(<main key="1">{GO}</main>, null);
  await rest();
  render(<main key="2">Welcome</main>);
  await expect.element(page.getByRole('main')).toHaveFocus();
  await userEvent.tab();
  await expect.element(page.getByRole('main')).not.toHaveAttribute('tabindex');
});

test('so does the first screen of a window that is loaded anew', async () => {
  mount(<main>Welcome</main>);
  // Tests run in a frame.
  window.focus();
  // No element was lost here, so there are no places to try, and the search goes straight to
  // `main`.
  onTestFinished(keepFocusInPlace({ isNewPage: true }));
  await expect.element(page.getByRole('main')).toHaveFocus();
});

test('what was merely left, or knows a better place, is left alone', async () => {
  const { render } = mount(<section>{GO}</section>);
  const button = page.getByRole('button', { name: 'Go' }).element() as HTMLElement;
  button.focus();
  // The button is still on the page, so the rule doesn't count it as gone.
  button.blur();
  await rest();
  expect(document.activeElement).toBe(document.body);
  button.focus();
  // Both renders are done before the timer runs, and by then the field has the focus.
  render(<section />);
  render(
    <section>
      <input ref={(field) => field?.focus()} aria-label="Name" />
    </section>,
  );
  await rest();
  await expect.element(page.getByLabelText('Name')).toHaveFocus();
});

/** A menu whose entry goes as it opens a dialog. */
function Menu() {
  // The entry is drawn only while this is null, so closing the dialog, which sets false, doesn't
  // bring it back.
  const [isOpen, setIsOpen] = useState<boolean | null>(null);
  return (
    <main>
      <ul aria-label="Files">
        {isOpen === null && (
          <li>
            <button type="button" onClick={() => setIsOpen(true)}>
              Rename
            </button>
          </li>
        )}
        <li>Others</li>
      </ul>
      <Modal open={isOpen === true} onOpenChange={() => setIsOpen(false)} title="Rename" />
    </main>
  );
}

test('a dialog whose opener is gone gives the focus back to where that one stood', async () => {
  mount(<Menu />);
  await userEvent.click(page.getByRole('button', { name: 'Rename' }));
  await expect.element(page.getByRole('button', { name: 'Close dialog' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.activeElement?.textContent).toBe('Others');
});
