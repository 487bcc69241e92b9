/*
 * Checks the text area's character count and its automatic height in a browser, where text is
 * really laid out. Heights are compared with one another or with a loose bound, not with exact
 * pixels, so the tests do not hang on one font. Where the size follows a change of layout rather
 * than typing, the test polls until it has settled.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { TextArea } from './text-area.tsx';

test('counts what stands in the field, not what was typed', async () => {
  const { host, render } = mount(<TextArea showCharacterCount maxLength={100} defaultValue="Twelve chars" />);
  const count = () => host.querySelector('output')?.textContent;
  expect(count()).toBe('12 / 100');
  await userEvent.type(page.getByRole('textbox'), '!');
  expect(count()).toBe('13 / 100');
  // The new key makes React mount a fresh field instead of turning the uncontrolled one into a
  // controlled one. Since onChange ignores the typing, the value stays fixed, and the count stays
  // at 5, without a limit beside it.
  render(<TextArea key="controlled" showCharacterCount value="fixed" onChange={() => {}} />);
  await userEvent.type(page.getByRole('textbox'), 'more');
  expect(count()).toBe('5');
});

test('grows and shrinks with its text', async () => {
  const { host } = mount(<TextArea autoGrow rows={2} resize="both" aria-describedby="hint" showCharacterCount />);
  const field = host.querySelector('textarea') as HTMLTextAreaElement;
  const empty = field.offsetHeight;
  await userEvent.fill(field, 'one\ntwo\nthree\nfour\nfive');
  // Five lines stand where two had room.
  expect(field.offsetHeight).toBeGreaterThan(empty + 40);
  await userEvent.fill(field, '');
  expect(field.offsetHeight).toBe(empty);
  // Growing by itself overrules the resize prop that was passed in.
  expect(getComputedStyle(field).resize).toBe('none');
  // The caller's description comes first, and the counter's id is added to it.
  expect(field.getAttribute('aria-describedby')).toBe(`hint ${host.querySelector('output')?.id}`);
});

test('shows all of its text in a box that opens or narrows', async () => {
  const { host } = mount(
    <div hidden style={{ width: 600 }}>
      <TextArea autoGrow rows={1} defaultValue={'Every word of the note stays in sight. '.repeat(6)} />
    </div>,
  );
  const box = host.firstElementChild as HTMLElement;
  const field = host.querySelector('textarea') as HTMLTextAreaElement;
  // A hidden box has no layout, so the right height can only be found once it opens.
  box.hidden = false;
  await expect.poll(() => field.clientHeight).toBeGreaterThan(50);
  const wide = field.clientHeight;
  box.style.width = '200px';
  await expect.poll(() => field.clientHeight).toBeGreaterThan(wide);
  // scrollHeight is never below clientHeight; equal values mean that no text is cut off.
  expect(field.scrollHeight).toBe(field.clientHeight);
});

test('what scrolls around a long text stays where it is while one writes', async () => {
  const line = 'A line of the guidance.\n';
  mount(
    <div style={{ height: 300, overflow: 'auto' }} data-testid="pane">
      <TextArea autoGrow rows={2} defaultValue={line.repeat(60)} />
    </div>,
  );
  const pane = page.getByTestId('pane').element();
  const field = page.getByRole('textbox').element() as HTMLTextAreaElement;
  field.focus();
  field.setSelectionRange(line.length * 30, line.length * 30);
  await userEvent.keyboard('x');
  // The browser brought the cursor to the pane's lower edge: further down it is still in sight.
  pane.scrollTop += 60;
  // Read back after the scroll, since the browser may limit the value that was set.
  const place = pane.scrollTop;
  await userEvent.keyboard('y');
  // Had the field collapsed for a moment to be measured, the pane could have lost its scroll
  // position.
  expect(pane.scrollTop).toBe(place);
});
