/*
 * Checks that the application starts a project's Storybook, shows it and ends it again. Ports are
 * picked before the application starts and written into the projects, so a test can ask from
 * outside whether anything listens there. The first test shows a real story through the nested
 * frames; the second uses fake Storybooks on three ports and moves between platforms and projects.
 * Both end with `quit`, after which the ports have to be silent.
 */
import { mkdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { StorybookState } from '../common/canvas/storybook.ts';
import { startForTest } from './harness/application.ts';
import { projectWithStorybook } from './harness/fake-storybook.ts';
import { FIRST_STORY_MS } from './harness/platform-project.ts';
import { freePort, isListening } from './harness/ports.ts';
import { copyOfSharedProject } from './harness/shared-project.ts';

const ready = { termsAcceptedVersion: '2.0', apiKey: 'sk-test' };

test("the library's own Storybook shows a component on the stage", async () => {
  // Chosen here because it is needed twice: in `platform.yml` below, and after quitting to see
  // that nothing listens there any more.
  const port = await freePort();
  const project = await copyOfSharedProject();
  // The story's id comes from its title and export: `Components/Greeting` and `Morning` give
  // `components-greeting--morning`, which the status report has to name at the end.
  await project.lay({
    'platforms/react/ds-lib/src/components/Greeting/Greeting.tsx':
      'export const Greeting = ({ name }: { name: string }) => <p>Good morning, {name}</p>;\n',
    'platforms/react/ds-lib/src/components/Greeting/Greeting.stories.tsx': `import { Greeting } from './Greeting';
export default { title: 'Components/Greeting', component: Greeting, args: { name: 'Ada' } };
export const Morning = {};
`,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': `storybook: { baseUrl: "http://localhost:${port}/" }\nfeatures: { disabled: [token-management] }\n`,
  });
  const { page, quit } = await startForTest({ ...ready, projectRoot: project.root });
  await page.getByRole('treeitem', { name: 'Greeting' }).click();
  await page.getByRole('button', { name: 'Storybook', exact: true }).click();
  // Until then the preview's frame is replaced, and who waits inside it is told that the page has closed.
  await page.getByText('Storybook: Running').waitFor();
  // Two frames deep: the studio's preview holds Storybook's own page, and that page shows the
  // story in a further frame.
  const preview = page.frameLocator('[title="Component Preview"]').frameLocator('#storybook-preview-iframe');
  await preview.getByText('Good morning, Ada').waitFor({ timeout: FIRST_STORY_MS });
  const report = await page.evaluate(() => window.loomDesk?.invoke('getStorybookStatus'));
  expect(report).toMatchObject({ shownStory: '/story/components-greeting--morning' });
  // Awaited first, since the port may only be asked about once the application has gone.
  await quit();
  expect(await isListening(port)).toBe(false);
}, 300_000);

test('Storybook follows the open project and its active platform', async () => {
  const [react, vue, other] = [await freePort(), await freePort(), await freePort()];
  const first = await projectWithStorybook({ react: { port: react }, vue: { port: vue } });
  const second = await projectWithStorybook({ react: { port: other } });
  // Both were opened here before, so nobody is asked about their programs.
  const recentProjects = [first, second].map(({ root }) => ({ path: root, name: '', lastOpenedAt: '' }));
  const { page, home, quit } = await startForTest({ ...ready, projectRoot: first.root, recentProjects });
  // The function is serialised and run in the page, where nothing of this scope exists, so name
  // and argument travel along as one tuple.
  const invoke = (name: string, argument?: object) =>
    page.evaluate(([name, argument]) => window.loomDesk?.invoke(name as string, argument), [name, argument] as const);
  // Checks all three ports, not just the expected one: `runsOnlyOn(vue)` needs [false, true,
  // false], so a Storybook left over from before fails it. Without ports it expects the status
  // `stopped` and three silent ports. Starting and stopping take time, hence the retries for up to
  // 20 seconds.
  const runsOnlyOn = (...ports: number[]) =>
    vi.waitFor(
      async () => {
        const { status } = (await invoke('getStorybookStatus')) as StorybookState;
        expect(status).toBe(ports.length > 0 ? 'running' : 'stopped');
        const all = [react, vue, other];
        expect(await Promise.all(all.map(isListening))).toEqual(all.map((port) => ports.includes(port)));
      },
      { timeout: 20_000, interval: 100 },
    );
  await runsOnlyOn(react);
  // The switches follow one another without waiting for a Storybook to come up, so starts and
  // stops may overlap. Only the platform chosen last may be left running.
  for (const id of ['vue', 'react', 'vue']) await invoke('switchPlatform', { id });
  await runsOnlyOn(vue);
  await invoke('saveSettings', { projectRoot: second.root });
  await runsOnlyOn(other);
  // An empty folder declares no Storybook, so opening it has to end the one that runs.
  await mkdir(`${home}/new`);
  await invoke('saveSettings', { projectRoot: `${home}/new` });
  await runsOnlyOn();
  // Quits right after going back to the first project, while its Storybook may still be starting.
  // A process that came up late would still hold its port below.
  await invoke('saveSettings', { projectRoot: first.root });
  await quit();
  expect(await Promise.all([react, vue, other].map(isListening))).toEqual([false, false, false]);
});
