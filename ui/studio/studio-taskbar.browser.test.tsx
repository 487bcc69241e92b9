/*
 * Drives the taskbar in a real browser, with the shared request draft as the place its text lives.
 * The first test goes from free to busy and back by rendering new props into the same mount, so
 * unsent text survives the change. The second starts from text that belongs to the panel.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../kit/foundation/mount.ts';
import { requestDraft, takeDraft } from '../workspace/request-draft.ts';
import { StudioTaskbar, type StudioTaskbarProps } from './studio-taskbar.tsx';

test('sends what was written, once, and only while the agent is free', async () => {
  const sent: string[] = [];
  const bar = (state: Partial<StudioTaskbarProps>) => (
    <section className="studio__stage" aria-label="Canvas" tabIndex={-1}>
      <StudioTaskbar
        {...state}
        placeholder="Ask"
        action="Send"
        onSubmit={() => void sent.push(takeDraft().text)}
        onStop={() => {}}
      />
    </section>
  );
  const { render } = mount(bar({}));
  const field = page.getByRole('textbox', { name: 'Ask' });
  // Spaces alone are no text: the bar trims before it decides, so this Enter adds nothing to sent.
  await userEvent.type(field, '   {Enter}');
  await userEvent.clear(field);
  await userEvent.type(field, 'calmer{Enter}');
  await expect.element(field).toHaveValue('');

  render(bar({ activity: 'Writing the spec…' }));
  // Enter sends nothing while an activity is set, but the words stay in the draft for the click
  // below.
  await userEvent.type(field, 'and rounder{Enter}');
  await expect.element(field).toHaveAttribute('placeholder', 'Writing the spec…');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('region', { name: 'Canvas' })).toHaveFocus();

  render(bar({}));
  await userEvent.click(page.getByRole('button', { name: 'Send' }));
  expect(sent).toEqual(['calmer', 'and rounder']);
  await expect.element(field).toHaveFocus();
});

test('what is written in the agent’s panel comes here with the focus', async () => {
  // Text placed in the panel shows as empty here until focus sets the place to 'bar'. The line
  // break then becomes one space.
  requestDraft.set({ text: 'Calmer,\nand rounder', place: 'panel' });
  mount(<StudioTaskbar placeholder="Ask" action="Send" onSubmit={() => {}} onStop={() => {}} />);
  const field = page.getByRole('textbox', { name: 'Ask' });
  await expect.element(field).toHaveValue('');
  await userEvent.click(field);
  await expect.element(field).toHaveValue('Calmer, and rounder');
  // The draft outlives the mount, so it is emptied for whatever runs next.
  takeDraft();
});
