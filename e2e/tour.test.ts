/*
 * Walks through the product tour in a running application and checks when it appears, what it
 * shows and how it ends. The tests ask for the tour with withTour and differ in the project they
 * lay down: one with tokens, one without, and one whose look is still to be generated. The tour is
 * recognised by its dialog or by the element that holds its title, so a count of zero titles means
 * that it is closed.
 */
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { type RunningApplication, startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

const ready = { termsAcceptedVersion: '2.0', apiKey: 'sk-test' };
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * F10 is pressed in the page, but the menu is clicked in what deskOf gives for the window. That is
 * fetched anew for each click.
 */
async function chooseFromHelp({ page, window }: RunningApplication, item: string): Promise<void> {
  await page.keyboard.press('F10');
  await (await deskOf(window)).click('text=Help');
  await (await deskOf(window)).click(`text=${item}`);
}

test('the tour starts by itself once, and again from the menu and the settings', async () => {
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'tokens/default/primitive.tokens.json': { color: { ink: { $type: 'color', $value: '#111827' } } },
  });
  const application = await startForTest({ ...ready, projectRoot: project.root }, { withTour: true });
  const { page } = application;
  const step = (name: string) => page.getByRole('dialog', { name, exact: true });
  const title = page.locator('#product-tour-title');

  await step('Welcome to Corvalen').waitFor();
  const titles: (string | null)[] = [];
  for (let number = 1; number <= 9; number += 1) {
    // Waiting for the number first keeps the title of the step before from being read twice.
    await page.getByText(`Step ${number} of 9`).waitFor();
    titles.push(await title.textContent());
    await page.keyboard.press('ArrowRight');
  }
  expect(titles).toEqual([
    'Welcome to Corvalen',
    'Ask the agent',
    'Open what you have',
    'Tools on the left',
    'Panels on the right',
    'Theming lives in Tokens',
    'Brands and token layers',
    'Configure Corvalen',
    'That is the tour',
  ]);
  // The ninth ArrowRight was pressed on the last step, and that closes the tour.
  await vi.waitFor(async () => expect(await title.count()).toBe(0));
  await button(page, 'No thanks').click();

  await page.reload();
  await chooseFromHelp(application, 'Corvalen Changelog');
  await page.getByRole('dialog', { name: 'Changelog' }).waitFor();
  // The changelog is open by now, so the reloaded page is up and would have had its chance to
  // start the tour again.
  expect(await title.count()).toBe(0);
  await chooseFromHelp(application, 'Product Tour');
  await button(page, 'Close tour').click();

  await button(page, 'Settings').click();
  await page.getByRole('link', { name: 'Advanced' }).click();
  await button(page, 'Replay tour').click();
  await step('Welcome to Corvalen').waitFor();
  await page.keyboard.press('Escape');
  // Closing hands the focus back to the button that opened the tour.
  await page.locator('button:focus', { hasText: 'Replay tour' }).waitFor();
});

test('a project without tokens is shown around without waiting for them', async () => {
  const project = await freshProject({ 'specs/button.spec.yaml': 'name: Button\n' });
  const { page } = await startForTest({ ...ready, projectRoot: project.root }, { withTour: true });
  await page.getByText('Step 1 of 7').waitFor();
  // Five presses lead from step 1 to step 6. In the tour of nine this dialog is the eighth, so a
  // project without tokens skips two steps before it.
  for (let number = 1; number < 6; number += 1) await page.keyboard.press('ArrowRight');
  await page.getByRole('dialog', { name: 'Configure Corvalen' }).waitFor();
});

test('the tour waits until the look of a new project has come and was seen', async () => {
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'tokens/default/primitive.tokens.json': { color: { ink: { $type: 'color', $value: '#111827' } } },
    '.corvalen/pending-inspiration.json': { prompt: 'Calm', images: [] },
  });
  const script = [{ text: 'Calm it is.', pace: 200 }];
  const { page } = await startWithModel(project, script, { model: 'a-model' }, { withTour: true });
  const generator = page.getByRole('region', { name: 'AI Token Generator' });
  // Stop is there only while the reply is still coming in, so the generator is seen at work before
  // its result is.
  await generator.getByRole('button', { name: 'Stop' }).waitFor();
  await generator.getByText('Calm it is.').waitFor();
  const done = generator.getByRole('button', { name: 'Done' });
  await done.waitFor();
  expect(await page.locator('#product-tour-title').count()).toBe(0);
  await done.click();
  await page.getByRole('region', { name: 'Storybook Preview' }).waitFor();
  // Leaving the generator is not enough: the tour holds back on the preview too, and comes with
  // the Components tab.
  expect(await page.locator('#product-tour-title').count()).toBe(0);
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.getByRole('dialog', { name: 'Welcome to Corvalen' }).waitFor();
});
