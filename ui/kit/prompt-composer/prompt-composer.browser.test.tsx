/*
 * Drives the composer as a user would and checks the keyboard rules, the sending state, the error
 * and the tools. Several tests render the same composer again with other props, as a host does
 * when a message is under way or has failed.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { PromptComposer } from '../kit.ts';

const field = page.getByRole('textbox', { name: 'Message' });

test('Enter sends the trimmed text, Shift and Enter begin a line, blanks send nothing', async () => {
  const onSend = vi.fn();
  mount(<PromptComposer onSend={onSend} />);
  await userEvent.click(field);
  await userEvent.keyboard('  {Enter}');
  await expect.element(field).toHaveValue('  ');
  await expect.element(page.getByRole('button', { name: 'Send' })).toBeDisabled();
  // Follows the two blanks already typed, so the field holds "  One\ntwo " and the host hears
  // "One\ntwo". The single expected call also proves that the earlier Enter on blanks sent
  // nothing.
  await userEvent.keyboard('One{Shift>}{Enter}{/Shift}two {Enter}');
  expect(onSend.mock.calls).toEqual([['One\ntwo']]);
  await expect.element(field).toHaveValue('  One\ntwo ');
});

// Either mark alone has to be enough. An event that isn't prevented shows that the Enter was left
// to the input method.
test.for([{ isComposing: true }, { keyCode: 229 }])('an Enter of an input method (%o) sends nothing', async (mark) => {
  const onSend = vi.fn();
  mount(<PromptComposer defaultText="にほん" onSend={onSend} />);
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...mark });
  field.element().dispatchEvent(enter);
  expect([enter.defaultPrevented, onSend.mock.calls.length]).toEqual([false, 0]);
});

test('while sending the field rests and Stop is offered; the cursor comes back afterwards', async () => {
  const onStop = vi.fn();
  const { render } = mount(<PromptComposer defaultText="Hello" onSend={() => {}} />);
  await userEvent.click(field);
  await userEvent.keyboard('{Enter}');
  // Has to update the same composer, because the memory of the focus from the Enter above lives in
  // a ref.
  render(<PromptComposer status="sending" onSend={() => {}} onStop={onStop} />);
  await expect.element(field).toBeDisabled();
  await expect.element(page.getByRole('status')).toHaveTextContent('Sending message');
  await page.getByRole('button', { name: 'Stop' }).click();
  expect(onStop).toHaveBeenCalledOnce();
  // Frees the focus after the click on Stop; the composer takes the cursor back only if nothing
  // else holds it.
  (document.activeElement as HTMLElement).blur();
  render(<PromptComposer onSend={() => {}} />);
  await expect.element(field).toHaveFocus();
});

// Without a message there is nothing to point at, so `status` alone leaves the field valid.
test('only an error with a message marks the field', async () => {
  const { render } = mount(<PromptComposer status="error" />);
  await expect.element(field).toBeValid();
  render(<PromptComposer status="error" errorMessage="Not sent." />);
  await expect.element(field).toHaveAccessibleErrorMessage('Not sent.');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not sent.');
});

// Here the composer keeps the open state itself, and `onTools` is told in addition.
test('the tools open beside telling the host', async () => {
  const onTools = vi.fn();
  mount(<PromptComposer toolsContent="Token search" onTools={onTools} />);
  await page.getByRole('button', { name: 'Tools' }).click();
  await expect.element(page.getByRole('region', { name: 'Available tools' })).toHaveTextContent('Token search');
  expect(onTools).toHaveBeenCalledOnce();
});
