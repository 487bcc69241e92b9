import { expect, test } from 'vitest';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

test('half an answer says so and goes on, and an ended session leads to the login with the request kept', async () => {
  const project = await freshProject({ 'tokens/brands.json': { active: 'default', brands: ['default'] } });
  const { page, ask, model } = await startWithModel(project, [
    { text: 'CONTEXT BRIEF: nothing like it yet.' },
    { text: 'A card shows one thing, where', breaks: 'end' },
    { text: 'a list would be too dense.' },
    { status: 401, body: { error: { message: 'Unauthorized' } } },
  ]);
  await ask('What is a card for?');
  await page.getByText('This answer may be incomplete').waitFor();
  await page.getByRole('button', { name: 'Go on' }).click();
  await page.getByText('a list would be too dense.').waitFor();
  expect(JSON.stringify(model.questions.at(-1)?.body.messages)).toContain('Go on exactly where it stopped');
  expect(await page.getByText('This answer may be incomplete').count()).toBe(0);

  await ask('Make one');
  await page.getByRole('alert').getByRole('button', { name: 'Log in' }).waitFor();
  expect(await page.getByRole('textbox', { name: /^Describe a/ }).inputValue()).toBe('Make one');
  await page.getByRole('button', { name: 'Settings' }).first().click();
  await page.getByText('Session ended').waitFor();
});
