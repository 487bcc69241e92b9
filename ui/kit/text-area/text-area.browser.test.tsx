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
  render(<TextArea key="controlled" showCharacterCount value="fixed" onChange={() => {}} />);
  await userEvent.type(page.getByRole('textbox'), 'more');
  expect(count()).toBe('5');
});

test('grows and shrinks with its text', async () => {
  const { host } = mount(<TextArea autoGrow rows={2} resize="both" aria-describedby="hint" showCharacterCount />);
  const field = host.querySelector('textarea') as HTMLTextAreaElement;
  const empty = field.offsetHeight;
  await userEvent.fill(field, 'one\ntwo\nthree\nfour\nfive');
  expect(field.offsetHeight).toBeGreaterThan(empty + 40);
  await userEvent.fill(field, '');
  expect(field.offsetHeight).toBe(empty);
  expect(getComputedStyle(field).resize).toBe('none');
  expect(field.getAttribute('aria-describedby')).toBe(`hint ${host.querySelector('output')?.id}`);
});
