/*
 * Checks where the studio leads its user: through the first screens, to the page named in the
 * address, and back from a page that fails. Starting conditions are set by the settings given to
 * `startForTest`, or by `startStudio`, which also opens a project. The page's query parameter
 * `page` is the measure of where the user is; it is absent on the components page.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import type { Settings } from '../common/account/settings.ts';
import { startForTest } from './harness/application.ts';

const ready: Settings = { termsAcceptedVersion: '2.0', apiKey: 'sk-test' };

/** The studio with an open project, which is the home folder itself. */
async function startStudio(settings: Settings = ready) {
  // The home folder is known only once the application has started, so the project is laid and
  // opened afterwards.
  const application = await startForTest(settings);
  const { page, home } = application;
  await mkdir(join(home, 'tokens'));
  await writeFile(join(home, 'tokens', 'brands.json'), '{ "active": "default", "brands": ["default"] }');
  // Saved through the application's own bridge. The reload then makes the page begin with the
  // project already open.
  await page.evaluate((projectRoot) => window.loomDesk?.invoke('saveSettings', { projectRoot }), home);
  await page.reload();
  return application;
}

test('a new user passes the terms, the AI set-up and the welcome screen, in this order', async () => {
  const { page } = await startForTest();
  const terms = page.getByRole('dialog', { name: 'Terms of Service' });
  await terms.waitFor();
  // Escape must not count as agreement. The main area is still absent afterwards, and only the
  // button leads on.
  await page.keyboard.press('Escape');
  expect(await page.locator('#root main').count()).toBe(0);
  await terms.getByRole('button', { name: 'I agree' }).click();

  await page.getByRole('button', { name: 'Skip for now' }).click();
  await page.getByRole('button', { name: /^Open Project/ }).waitFor();
  expect(await page.getByRole('tab').count()).toBe(0);

  // Agreement and skipping have to be remembered: after the reload the welcome screen comes
  // without another answer.
  await page.reload();
  await page.getByRole('button', { name: /^Open Project/ }).waitFor();
});

/**
 * Gives null if the address has no such parameter, which is the expected value for `Components`
 * below.
 */
const pageNamed = (page: Page) => new URL(page.url()).searchParams.get('page');

test('the address names the page, and the history never grows', async () => {
  const { page } = await startStudio();
  // Taken before the tabs are clicked. Three changes of address must leave it the same, so they
  // have to replace the current entry instead of adding one.
  const length = await page.evaluate(() => history.length);
  for (const [tab, name] of [
    ['Tokens', 'tokens'],
    ['Guidance', 'guidance'],
    ['Components', null],
  ] as const) {
    await page.getByRole('tab', { name: tab }).click();
    await vi.waitFor(() => expect(pageNamed(page)).toBe(name));
  }
  expect(await page.evaluate(() => history.length)).toBe(length);
});

test('a start on a page that needs an account leads to the components', async () => {
  const { page } = await startStudio();
  // Appending the query works because the studio starts on the components page, whose address
  // carries none.
  await page.goto(`${page.url()}?page=releases`);
  await page.getByRole('tab', { name: 'Components', selected: true }).waitFor();
  await vi.waitFor(() => expect(pageNamed(page)).toBeNull());
});

test('a start without a model key, after the set-up was skipped, leads to the settings', async () => {
  // Only the key is missing: with the set-up marked as completed, its screen doesn't come up in
  // place of the settings.
  const { page } = await startStudio({ termsAcceptedVersion: '2.0', aiSetupCompleted: true });
  await page.getByRole('button', { name: 'Settings', pressed: true }).waitFor();
  expect(pageNamed(page)).toBe('settings');
});

test('a project whose folder is gone leads to the welcome screen', async () => {
  const { page } = await startForTest({ ...ready, projectRoot: '/no/such/folder' });
  await page.getByRole('button', { name: /^Open Project/ }).waitFor();
});

test('a page that fails to render leaves the status bar and a way back', async () => {
  const { page } = await startStudio();
  await page.getByRole('tab', { name: 'Components' }).waitFor();
  // Replaced in the page's own world, so the test's arrays are untouched. It lasts until the page
  // is loaded anew.
  await page.evaluate(() => {
    // The page tabs look up their selection with it; nothing in the fallback does.
    Array.prototype.find = () => {
      throw new Error('A fault in a page');
    };
  });
  // The click makes the studio render again, and that is when the replaced method throws.
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('heading', { name: 'Corvalen hit a problem.' }).waitFor();
  expect(await page.getByRole('contentinfo', { name: 'App status and actions' }).isVisible()).toBe(true);
  expect(await page.getByRole('button', { name: /^Storybook:/ }).isVisible()).toBe(true);
  // The page that failed would fail again.
  await page.getByRole('button', { name: 'Reload Corvalen' }).click();
  // The reload brings back the original `find`. The start has to be on the components and not on
  // the settings that were asked for when the fault struck.
  await page.getByRole('tab', { name: 'Components', selected: true }).waitFor();
});
