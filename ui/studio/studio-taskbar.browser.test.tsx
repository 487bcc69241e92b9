import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../kit/foundation/mount.ts';
import { StudioTaskbar } from './studio-taskbar.tsx';

test('sends what was typed, once, and only while the agent is free', async () => {
  const sent: string[] = [];
  const bar = (state: { busy?: boolean; disabled?: boolean }) => (
    <StudioTaskbar {...state} placeholder="Ask" action="Send" onSubmit={(text) => sent.push(text)} onStop={() => {}} />
  );
  const { render } = mount(bar({}));
  const field = page.getByRole('textbox', { name: 'Ask' });
  await userEvent.type(field, '   {Enter}');
  await userEvent.type(field, 'calmer {Enter}');
  await expect.element(field).toHaveValue('');

  render(bar({ busy: true }));
  await userEvent.type(field, 'and rounder{Enter}');
  await expect.element(field).toHaveAttribute('placeholder', 'The agent is working…');
  await userEvent.keyboard('{Escape}');
  await expect.element(field).not.toHaveFocus();

  render(bar({}));
  await userEvent.click(page.getByRole('button', { name: 'Send' }));
  expect(sent).toEqual(['calmer', 'and rounder']);
  await expect.element(field).toHaveFocus();
});
