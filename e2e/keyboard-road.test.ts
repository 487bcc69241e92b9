import type { Locator, Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { openCopy } from '../lib/sync/copy.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { branchOf } from '../stand-ins/cloud/cloud-project.ts';
import { startForTest } from './harness/application.ts';
import { freshCloud, freshCopy } from './harness/cloud.ts';

/** How often the system repeats a key that is held for half a second. */
const REPEATS = 15;

/**
 * Presses nothing if the control already has the focus. After 100 presses it gives up, so a
 * control that the keys can't reach ends in an error and not in an endless loop.
 */
async function walkTo(page: Page, control: Locator, key: string): Promise<void> {
  await control.waitFor();
  for (let step = 0; (await control.and(page.locator(':focus')).count()) === 0; step += 1) {
    if (step === 100) throw new Error(`The keys don’t lead to ${control}.`);
    await page.keyboard.press(key);
  }
}

/** Walks to a control and holds Enter on it. Afterwards the focus has to stand on something. */
async function hold(page: Page, role: 'button' | 'textbox', name: string | RegExp): Promise<void> {
  await walkTo(page, page.getByRole(role, { name, exact: true }), 'Tab');
  // Repeated downs without an up are what a held key sends: 15 of them, about 33 ms apart.
  for (let press = 0; press < REPEATS; press += 1) {
    await page.keyboard.down('Enter');
    await page.waitForTimeout(500 / REPEATS);
  }
  await page.keyboard.up('Enter');
  // The body itself doesn't match this selector, so focus that fell back to the page is a failure.
  await vi.waitFor(async () => expect(await page.locator('body :focus').count(), `after “${name}”`).toBe(1));
}

test('the road from a token to a published version goes by keys alone, and nothing happens that wasn’t asked about', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const mira = await freshCopy(cloud, project, {
    'corvalen.yml': `cloud: { project: ${project.uuid} }\n`,
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'tokens/default/primitive.tokens.json': { color: { brand: { $type: 'color', $value: '#2563eb' } } },
  });
  await syncTokens(await openCopy(mira.folder.root, mira.config));
  Object.assign(branchOf(project, 'main'), { isProtected: true, requiresReview: false });
  const { page } = await startForTest({
    apiKey: 'sk-test',
    projectRoot: mira.folder.root,
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: mira.token,
  });
  const press = (role: 'button' | 'textbox', name: string | RegExp) => hold(page, role, name);
  const open = async (name: string) => {
    const pages = page.getByRole('tablist', { name: 'Pages' });
    // The tab list is entered at its selected tab, and from there the right arrow leads on.
    await walkTo(page, pages.getByRole('tab', { selected: true }), 'Tab');
    await walkTo(page, pages.getByRole('tab', { name }), 'ArrowRight');
  };

  await press('button', 'I agree');
  await open('Tokens');
  await press('button', 'color.brand: #2563eb');
  // Typing goes to whatever has the focus, so this works only if the held Enter has moved the
  // focus to the field.
  await page.keyboard.type('#e0441f');
  await page.keyboard.press('Enter');
  await press('button', 'Save');
  await page.getByText('Saved', { exact: true }).waitFor();

  await open('Releases');
  await press('button', 'Start new work');
  await page.keyboard.type('warmer');
  await press('textbox', 'Name of the new copy');
  await page.getByText('You are working on your own copy.').waitFor();

  await press('button', 'Share for review');
  await page.keyboard.type('A warmer brand');
  await press('textbox', 'What changed');
  await page.getByText('Shared for review').waitFor();
  expect(project.changeRequests).toMatchObject([{ title: 'A warmer brand', status: 'open' }]);

  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  await press('button', 'Add to shared copy…');
  const question = page.getByRole('region', { name: 'Add “A warmer brand”' });
  await question.and(page.locator(':focus')).waitFor();
  // Still only approved: the repeats have opened the question but not answered it.
  expect(project.changeRequests).toMatchObject([{ status: 'approved' }]);
  await press('button', 'Add for everyone');
  await page.getByText("you're back on it").waitFor();

  await press('button', 'Publish a version');
  const version = page.getByRole('textbox', { name: 'Version' });
  await version.and(page.locator(':focus')).waitFor();
  await press('textbox', 'Version');
  // Leaves time for a release to show up that the held Enter might have set off.
  await page.waitForTimeout(500);
  expect(project.releases).toEqual([]);
  // The digit tells this button from “Publish a version”.
  await press('button', /^Publish \d/);
  await vi.waitFor(() => expect(project.releases).toHaveLength(1));
}, 240_000);
