import { rm } from 'node:fs/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasServerState } from '../common/canvas/server-state.ts';
import { startForTest } from './harness/application.ts';
import { freePort, isListening } from './harness/ports.ts';
import { Project } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

const PATIENT = { timeout: 20_000 };

const TAG = `export const Tag = ({ tone = 'plain', children }: { tone?: string; children: string }) => (
  <button type="button" className={tone}>{children}</button>
);
`;
const STORIES = `import { Tag } from './Tag';
export default { title: 'Parts/Tag', component: Tag };
export const Plain = { args: { children: 'Plain tag' } };
export const Loud = { args: { children: 'Loud tag', tone: 'loud' } };
`;

/** A project that lies within the shared library, whose packages its own library then finds. */
async function projectWithCanvas(port: number): Promise<Project> {
  const { project: shared } = await sharedProject();
  const project = new Project(shared.at('platforms/react/ds-lib/studio-canvas'));
  onTestFinished(() => rm(project.root, { recursive: true, force: true }));
  await project.lay({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': {
      paths: { libraryRoot: 'library' },
      canvas: { baseUrl: `http://localhost:${port}` },
      features: { disabled: ['token-management'] },
    },
    'library/package.json': { name: 'studio-canvas', version: '1.0.0', type: 'module' },
    'library/src/components/Tag/Tag.tsx': TAG,
    'library/src/components/Tag/Tag.stories.tsx': STORIES,
  });
  return project;
}

test('a component lives on the canvas: its stories in the library, its edits on the stage', async () => {
  const port = await freePort();
  const project = await projectWithCanvas(port);
  const { page, quit } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    projectRoot: project.root,
  });
  // The first start bundles the library's packages.
  page.setDefaultTimeout(90_000);
  const canvas = page.frameLocator('[title="Component canvas"]');
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  await row('Tag').click();
  await canvas.getByText('Plain tag').waitFor();
  await expect(row('Plain').getAttribute('aria-current')).resolves.toBe('page');

  await row('Loud').click();
  await canvas.getByText('Loud tag').waitFor();
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await page.getByText('125%', { exact: true }).first().waitFor();
  await page.getByRole('button', { name: /^Backdrop/ }).click();
  await page.getByRole('option', { name: 'Dark' }).click();

  // What is edited on disk changes nothing of it.
  await project.lay({ 'library/src/components/Tag/Tag.tsx': TAG.replace('{children}<', '{children}!<') });
  await canvas.getByText('Loud tag!').waitFor();
  await project.lay({ 'library/src/components/Tag/Tag.stories.tsx': STORIES.replace('Loud tag', 'Louder tag') });
  await canvas.getByText('Louder tag!').waitFor();
  const isAsBefore = async () => {
    expect(await canvas.locator('html').getAttribute('data-corvalen-backdrop')).toBe('dark');
    const box = await canvas.getByText('Louder tag!').boundingBox();
    const frame = await page.locator('[title="Component canvas"]').boundingBox();
    expect(box?.x).toBeGreaterThanOrEqual(frame?.x ?? Infinity);
    expect(box?.y).toBeGreaterThanOrEqual(frame?.y ?? Infinity);
    expect(await page.getByText('125%', { exact: true }).first().isVisible()).toBe(true);
  };
  await isAsBefore();

  const { url } = (await page.evaluate(() => window.loomDesk?.invoke('getCanvasState'))) as CanvasServerState;
  expect(url).toBe(`http://localhost:${port}`);
  await page.getByRole('button', { name: 'Reload the canvas' }).click();
  await canvas.getByText('Louder tag!').waitFor();
  await vi.waitFor(isAsBefore, PATIENT);

  await page.evaluate(() => window.loomDesk?.invoke('stopCanvas'));
  await page.getByText('The canvas isn’t running').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await canvas.getByText('Louder tag!').waitFor();
  await vi.waitFor(isAsBefore, PATIENT);

  await quit();
  expect(await isListening(port)).toBe(false);
}, 300_000);
