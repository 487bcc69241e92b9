import { mkdir, rm } from 'node:fs/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { parse } from 'yaml';
import { ModelProvider } from '../stand-ins/model-provider.ts';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';

const ready = { termsAcceptedVersion: '2.0', apiKey: 'sk-test' };
const library = (platform: string) => `platforms/${platform}/ds-lib`;

/** Two platforms that are set up, with a component on the first. */
function projectWithButton() {
  const files = (platform: string) => ({
    [`${library(platform)}/package.json`]: {},
    [`${library(platform)}/.storybook/main.js`]: '',
    // Storybook may be at work on its usual port, and would be taken for a left-over.
    [`platforms/${platform}/platform.yml`]: `name: ${platform}\nstorybook: { baseUrl: http://localhost:1 }\n`,
  });
  return freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
    ...files('react'),
    ...files('vue'),
    [`${library('react')}/src/components/Button/Button.tsx`]: 'export const Button = () => <button />;\n',
    [`${library('react')}/src/components/Card/Card.tsx`]: 'export const Card = () => <div />;\n',
    'specs/button.spec.yaml': '# Kept\nname: Button\ndescription: Starts an action.\nintent: For actions.\n',
  });
}

test('a component is found, its spec corrected, and every platform compared', async () => {
  const project = await projectWithButton();
  const model = await new ModelProvider().start();
  onTestFinished(() => model.stop());
  const { page } = await startForTest({
    ...ready,
    projectRoot: project.root,
    provider: 'openai',
    model: 'm',
    baseUrl: `${model.address}/v1`,
  });
  const library = page.getByRole('tree', { name: 'Components and recipes' });
  await library.getByRole('treeitem', { name: 'Card' }).waitFor();
  await page.getByRole('searchbox', { name: 'Find components and stories' }).fill('but');
  await library.getByRole('treeitem').click();
  await page.getByRole('tab', { name: 'Button', selected: true }).waitFor();
  await library.getByRole('treeitem', { name: 'Spec' }).click();

  const correct = async (text: string) => {
    await page.getByRole('button', { name: 'Edit description' }).press('Enter');
    await page.getByRole('textbox', { name: 'description' }).fill(text);
    await page.keyboard.press('Control+Enter');
  };
  const saved = async () => parse(await project.text('specs/button.spec.yaml'));
  await correct('Begins an action.');
  await vi.waitFor(async () => expect(await saved()).toMatchObject({ description: 'Begins an action.' }));
  expect(await project.text('specs/button.spec.yaml')).toMatch(/^# Kept\n/);

  // Nothing can be written to a place where a folder lies.
  await rm(project.at('specs/button.spec.yaml'));
  await mkdir(project.at('specs/button.spec.yaml'));
  await correct('Ends an action.');
  await page.getByText('Unsaved').waitFor();
  await rm(project.at('specs/button.spec.yaml'), { recursive: true });
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('Unsaved').waitFor({ state: 'detached' });
  expect(await saved()).toMatchObject({ description: 'Ends an action.' });

  await page.getByRole('tab', { name: 'Matrix' }).click();
  const button = page.getByRole('row', { name: /^Button/ });
  await button.getByRole('button', { name: 'Port' }).click();
  // The agent is asked on the platform that the button is for.
  await page.getByRole('button', { name: 'Platform: vue' }).waitFor();
  await vi.waitFor(() => expect(model.questions).toHaveLength(1), { timeout: 20_000 });
  expect(JSON.stringify(model.questions[0]?.body)).toContain('Port the \\"Button\\" component');
  expect(await library.getByRole('treeitem').count()).toBe(0);
});

test('a deleted component is gone from the disk, and what is typed for another outlives the window', async () => {
  const project = await projectWithButton();
  const { page, window } = await startForTest({ ...ready, projectRoot: project.root });
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  await row('Card').click();
  // A component that is still being read when another is chosen doesn't open.
  await page.getByRole('tab', { name: 'Card', selected: true }).waitFor();
  await row('Button').click();
  await page.getByRole('tab', { name: 'Button', selected: true }).waitFor();
  await row('Button').getByRole('button', { name: 'Delete Button' }).click();
  await page.getByRole('button', { name: 'Delete component' }).click();
  await page.getByRole('tab', { name: 'Card', selected: true }).waitFor();
  expect(await row('Button').count()).toBe(0);
  expect(await project.files('specs')).toEqual([]);
  expect(await project.files(`${library('react')}/src/components`)).toEqual(['Card/Card.tsx']);

  await row('Spec').click();
  await page.getByRole('button', { name: 'Edit intent' }).press('Enter');
  await page.keyboard.type('For one thing among many.');
  await window.close();
  await vi.waitFor(async () =>
    expect(await project.text('specs/card.spec.yaml')).toBe('name: Card\nintent: For one thing among many.\n'),
  );
});
