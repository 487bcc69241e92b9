import { homedir } from 'node:os';
import { join } from 'node:path';
import pixelmatch from 'pixelmatch';
import type { Browser, Page } from 'playwright-core';
import { PNG } from 'pngjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasServerState } from '../common/canvas/server-state.ts';
import { deskOf } from '../desktop/shell.ts';
import { type RunningApplication, startForTest } from './harness/application.ts';
import { openCanvasPage } from './harness/canvas-page.ts';
import { freshCloud } from './harness/cloud.ts';
import { freePort } from './harness/ports.ts';
import { freshProject, Project } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';
import { untrueStyles } from './harness/untrue-styles.ts';

const ready = { termsAcceptedVersion: '2.0', apiKey: 'sk-test' };
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function chooseFolder({ window }: RunningApplication, folder: string): Promise<void> {
  const desk = await deskOf(window);
  await desk.fill('[aria-label=Folder]', folder);
  await desk.press('[aria-label=Folder]', 'Enter');
  await desk.click('button:text("Choose")');
}

/** Through the wizard with its own answers, and every starter component. */
async function fillWizard(page: Page, name: string): Promise<void> {
  await button(page, /^New Project/).click();
  await page.locator('input:focus').waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  for (let step = 0; step < 3; step += 1) await button(page, 'Continue').click();
  for (const component of await page.getByRole('checkbox').all()) await component.check();
  await button(page, 'Continue').click();
  await button(page, 'Choose location & create').click();
}

test('from the first screen to a project whose Storybook shows nine components', async () => {
  // By then npm has every package on this machine.
  await sharedProject();
  vi.stubEnv('npm_config_cache', join(homedir(), '.npm'));
  vi.stubEnv('npm_config_prefer_offline', 'true');
  onTestFinished(() => void vi.unstubAllEnvs());
  const parent = await freshProject();
  const project = new Project(parent.at('My Design System'));
  const port = await freePort();

  const application = await startForTest(ready);
  const { page } = application;
  await fillWizard(page, 'My Design System');
  await chooseFolder(application, parent.root);
  // Another Storybook on this machine may have the usual port. The file moves on as soon as the packages are there.
  const conventions = '.corvalen/new-project/platforms/react/platform.yml';
  const text = await vi.waitFor(() => project.text(conventions), { interval: 20, timeout: 60_000 });
  expect(text).toContain(':6006');
  await project.lay({ [conventions]: text.replace(':6006', `:${port}`) });

  await button(page, 'Continue').click({ timeout: 150_000 });
  await button(page, 'Project: My Design System').waitFor();
  const stories = await vi.waitFor(() => storiesOf(`http://localhost:${port}`), { timeout: 60_000, interval: 500 });
  const names = ['Accordion', 'Badge', 'Button', 'Card', 'Checkbox', 'Input', 'Radio', 'Select', 'Typography'];
  expect([...new Set(stories.map(({ title }) => title.split('/').at(-1)))].toSorted()).toEqual(names);

  // The canvas shows the same stories, and each component looks the same there.
  const { url, reason } = await page.evaluate(
    () => window.loomDesk?.invoke('startCanvas') as Promise<CanvasServerState>,
  );
  expect(reason).toBeNull();
  const browser = page.context().browser() as Browser;
  const canvas = await openCanvasPage(browser, String(url));
  const index = await canvas.hears('index');
  expect(index.stories.map(({ id, title, name }) => ({ id, title, name }))).toEqual(stories);
  const storybook = await browser.newPage({ viewport: canvas.page.viewportSize() });
  onTestFinished(() => storybook.close());
  for (const name of names) {
    const id = `components-${name.toLowerCase()}--default`;
    await canvas.select(id, {}, index.initialGlobals);
    await storybook.goto(`http://localhost:${port}/iframe.html?id=${id}&viewMode=story`);
    await storybook.locator('.sb-show-main #storybook-root > *').first().waitFor();
    await expect.poll(() => differentPixels(canvas.page, storybook), { message: name }).toBe(0);
    expect(await untrueStyles(canvas), name).toEqual([]);
  }
}, 400_000);

/** The stories of a running Storybook, in its order. */
async function storiesOf(address: string) {
  const index = await fetch(`${address}/index.json`);
  const { entries } = (await index.json()) as {
    entries: Record<string, Record<'id' | 'title' | 'name' | 'type', string>>;
  };
  return Object.values(entries).flatMap(({ id, title, name, type }) => (type === 'story' ? { id, title, name } : []));
}

async function differentPixels(...pages: [Page, Page]): Promise<number> {
  const [one, other] = await Promise.all(pages.map(async (page) => PNG.sync.read(await page.screenshot())));
  if (!one || !other) return Number.NaN;
  return pixelmatch(one.data, other.data, undefined, one.width, one.height);
}

test('when packages can’t be had there is a way back, and the next try finds its answers', async () => {
  vi.stubEnv('npm_config_registry', 'http://127.0.0.1:1');
  vi.stubEnv('npm_config_fetch_retries', '0');
  const parent = await freshProject();
  vi.stubEnv('npm_config_cache', parent.at('npm-cache'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const application = await startForTest(ready);
  const { page } = application;
  await fillWizard(page, 'Harbour');
  await chooseFolder(application, parent.root);
  await page.getByRole('alert').filter({ hasText: 'exited with code 1' }).waitFor();
  await button(page, 'Back').click();
  await button(page, /^New Project/).click();
  await page.getByText('Button, Badge, Typography, Cards, Form components, Accordion').waitFor();
});

test('someone who is signed in sees the projects of the team', async () => {
  const cloud = await freshCloud();
  cloud.addProject({ slug: 'northwind-ui', name: 'Northwind UI', publishedAt: '2027-01-04' });
  const { page } = await startForTest({
    ...ready,
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: cloud.openStudio('Mira Okafor'),
  });
  await button(page, /^Cloud Project/).click();
  await page.getByText('northwind-ui').waitFor();
});
