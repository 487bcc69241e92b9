/*
 * Tries to quit and to switch projects while the agent is at work, declines both, then stops the
 * agent and later quits for real. Along the way it follows the text field: a draft survives the
 * questions, and a stopped request returns to the field and outlasts a reload.
 */
import { expect, test, vi } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

test('nothing ends the agent’s work without a question, and what is typed is there again', async () => {
  const files = { 'specs/button.spec.yaml': 'name: Button\n', 'tokens/brands.json': { brands: ['default'] } };
  const [project, other] = [await freshProject(files), await freshProject(files)];
  const { page, window, model, ask } = await startWithModel(
    project,
    [{ text: 'CONTEXT BRIEF: nothing like it yet.' }, { text: 'I begin with', breaks: 'silence' }],
    { recentProjects: [{ path: other.root, name: 'Other', openedAt: '2027-01-01T00:00:00.000Z' }] } as object,
  );
  // Meant for the request that is sent again at the end, which also has to be unfinished when
  // quitting is tried.
  model.otherwise = () => ({ text: 'Once more', breaks: 'silence' });
  const answer = async (button: string) => (await deskOf(window)).click(`[role=alertdialog] >> text=${button}`);
  const field = page.getByRole('textbox', { name: /^Describe a/ });
  await ask('A card for one order');
  await page.getByText('I begin with').waitFor();
  await field.fill('And a list of them');

  await page.keyboard.press('Control+q');
  await answer('Let it work');
  await page.getByRole('button', { name: 'Project' }).click();
  await page.getByRole('button', { name: 'Other' }).click();
  await answer('Let it work');
  expect(await field.inputValue()).toBe('And a list of them');

  // Emptied first, so that the text found after Stop can't be the draft.
  await field.fill('');
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await vi.waitFor(async () => expect(await field.inputValue()).toBe('A card for one order'));
  await page.reload();
  await vi.waitFor(async () => expect(await field.inputValue()).toBe('A card for one order'));

  await field.press('Enter');
  // Quitting has to meet an agent at work, and the Stop button is the sign of that.
  await page.getByRole('button', { name: 'Stop', exact: true }).waitFor();
  await page.keyboard.press('Control+q');
  await answer('Stop the agent');
  await vi.waitFor(() => expect(window.isClosed).toBe(true));
});
