import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { withCloudProjects } from '../stand-ins/cloud-projects.ts';
import { controlPlane } from '../stand-ins/control-plane.ts';
import { type RunningApplication, startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { freshProject, Project } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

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
  const text = await vi.waitFor(() => project.text(conventions), { interval: 20, timeout: 10_000 });
  expect(text).toContain(':6006');
  await project.lay({ [conventions]: text.replace(':6006', `:${port}`) });

  await button(page, 'Continue').click({ timeout: 150_000 });
  await button(page, 'Project: My Design System').waitFor();
  const titles = await vi.waitFor(
    async () => {
      const index = await fetch(`http://localhost:${port}/index.json`);
      const { entries } = (await index.json()) as { entries: Record<string, { title: string }> };
      return new Set(Object.values(entries).map(({ title }) => title.split('/').at(-1)));
    },
    { timeout: 60_000, interval: 500 },
  );
  expect([...titles].toSorted()).toEqual([
    'Accordion',
    'Badge',
    'Button',
    'Card',
    'Checkbox',
    'Input',
    'Radio',
    'Select',
    'Typography',
  ]);
}, 300_000);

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
  const plane = await withCloudProjects(controlPlane(), {
    northwind: [{ name: 'Northwind UI', slug: 'northwind-ui', checkout_available: true }],
  }).start();
  onTestFinished(() => plane.stop());
  const { page } = await startForTest({
    ...ready,
    controlPlaneUrl: plane.address,
    corvalenSessionToken: plane.openSession(),
  });
  await button(page, /^Cloud Project/).click();
  await page.getByText('northwind-ui').waitFor();
});
