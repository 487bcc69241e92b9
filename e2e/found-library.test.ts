/*
 * Lays out a workspace with two libraries and a Storybook in a third package, then opens it
 * through the interface. The choice made there must end up in platform.yml beside the settings
 * that were already in it. Afterwards the test switches to the other library in Settings.
 */
import { rm } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';
import { parse } from 'yaml';
import { startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { Project } from './harness/project.ts';
import { GUESTS, sharedProject } from './harness/shared-project.ts';

/**
 * Spread into three of the package files, so they differ only in their names.
 */
const REACT = { type: 'module', peerDependencies: { react: '>=18' } };
/** As Storybook's own set-up writes it into such repositories. */
const MAIN = `import { dirname, join } from 'node:path';
const getAbsolutePath = (value: string) => dirname(require.resolve(join(value, 'package.json')));
export default {
  stories: ['../src/**/*.mdx', '../src/**/*.stories.@(js|jsx|mjs|ts|tsx)'],
  framework: { name: getAbsolutePath('@storybook/react-vite'), options: {} },
};
`;

test('a library whose stories lie in a package of their own is opened by clicks alone', async () => {
  const { project: shared } = await sharedProject();
  // Lies inside the shared project, so that Node's search through the parent folders can find
  // packages installed above it.
  const project = new Project(shared.at(`${GUESTS}/company`));
  // The shared project outlives this test, so the guest has to be removed from it.
  onTestFinished(() => rm(project.root, { recursive: true, force: true }));
  const address = async () => ({ baseUrl: `http://localhost:${await freePort()}` });
  // Two calls, so canvas and storybook each ask for a port of their own. The object is kept for
  // the comparison below.
  const other = { features: { disabled: ['token-management'] }, canvas: await address(), storybook: await address() };
  await project.lay({
    'platforms/react/platform.yml': other,
    'package.json': { workspaces: ['apps/*', 'packages/*'] },
    'packages/ui/package.json': { name: '@company/ui', ...REACT },
    'packages/ui/src/Badge/Badge.tsx': 'export const Badge = ({ text }: { text: string }) => <b>{text}</b>;\n',
    'packages/icons/package.json': { name: '@company/icons', ...REACT },
    ...Object.fromEntries(['Add', 'Back', 'Close'].map((name) => [`packages/icons/src/${name}.tsx`, ''])),
    'apps/storybook/package.json': { name: '@company/storybook', ...REACT },
    'apps/storybook/.storybook/main.ts': MAIN,
    'apps/storybook/src/Badge.stories.tsx': `import { Badge } from '../../../packages/ui/src/Badge/Badge';
export default { component: Badge };
export const New = { args: { text: 'New today' } };
`,
  });
  const { page } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    recentProjects: [{ path: project.root, name: 'Company', lastOpenedAt: '2026-12-01T09:00:00Z' }],
  });
  await page.getByRole('button', { name: /^Company/ }).click();
  await page.getByRole('button', { name: 'Use the library in this folder' }).first().click();
  await page.getByRole('radio', { name: 'packages/icons/src 3 components' }).waitFor();
  // No radio button is clicked before, so this accepts the suggestion. It has to be packages/ui,
  // whose Badge the story imports, although packages/icons has three components to its one.
  await page.getByRole('button', { name: 'Use this library' }).click();
  await page.getByRole('treeitem', { name: 'Badge', exact: true }).click();
  await page.frameLocator('[title="Component canvas"]').getByText('New today').waitFor();
  // The cwd starts from the folder of platform.yml: two steps up from platforms/react, then
  // apps/storybook. Spreading other.storybook demands that baseUrl has survived.
  expect(parse(await project.text('platforms/react/platform.yml'))).toMatchObject({
    paths: { libraryRoot: 'packages/ui', componentsDir: 'src' },
    storybook: { ...other.storybook, cwd: '../../apps/storybook' },
  });

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Project' }).click();
  await page.getByText('packages/ui/src', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Use another…' }).click();
  // Matches only the beginning, since the label goes on with the folder and the number of
  // components.
  await page.getByRole('radio', { name: /^packages\/icons/ }).click();
  await page.getByRole('button', { name: 'Use this library' }).click();
  await page.getByText('packages/icons/src', { exact: true }).waitFor();
}, 120_000);
