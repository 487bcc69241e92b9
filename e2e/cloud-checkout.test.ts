import { cp } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { publishFolder, readyForPublication } from '../lib/sync/project-snapshot.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { startForTest } from './harness/application.ts';
import { freshCloud } from './harness/cloud.ts';
import { freePort } from './harness/ports.ts';
import { freshHome, freshProject } from './harness/project.ts';
import { SAMPLE_COMPONENTS } from './harness/sample-component.ts';
import { sharedProject } from './harness/shared-project.ts';

test('a project of the team opens on a new machine, with its first component on the canvas', async () => {
  const { project: shared } = await sharedProject();
  // The path is worked out before freshHome() runs, so it belongs to the home folder in force at
  // this point.
  vi.stubEnv('npm_config_cache', join(homedir(), '.npm'));
  onTestFinished(() => void vi.unstubAllEnvs());
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', name: 'Northwind UI' });
  cloud.addProject({ slug: 'harbour', name: 'Harbour' });
  const mira = await freshProject();
  // Refusing a directory makes cp skip all that lies in it. A path such as x/guests is left out,
  // while x/guests.ts is copied.
  const isOwn = (path: string) => !/\/(node_modules|guests)$/.test(path);
  await cp(shared.root, mira.root, { recursive: true, filter: isOwn });
  const sample = Object.entries(SAMPLE_COMPONENTS.react);
  const conventions = 'platforms/react/platform.yml';
  // Another Storybook on this machine may have the usual port.
  await mira.lay({
    [conventions]: (await mira.text(conventions)).replace(':6006', `:${await freePort()}`),
    ...Object.fromEntries(sample.map(([name, text]) => [`platforms/react/ds-lib/src/components/Sample/${name}`, text])),
  });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira'), projectKey: String(project.uuid) };
  await syncTokens(await openCopy(mira.root, config));
  await syncComponents(await openCopy(mira.root, config));
  const ready = await readyForPublication(await openCopy(mira.root));
  // A result with `published` in it holds a reason instead of something to publish. Throwing here
  // also narrows the type for publishFolder.
  if ('published' in ready) throw new Error(ready.reason);
  await publishFolder(await openCopy(mira.root, config), ready);
  // Keeps the value of this moment, since `project` itself goes on changing and is compared with
  // it at the end.
  const { publishedAt } = project;

  const elsewhere = await freshProject();
  const { page, window } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: cloud.openStudio('Noor Haddad'),
  });
  await page.getByRole('button', { name: /^Cloud Project/ }).click();
  await page.getByRole('button', { name: /^Northwind UI/ }).click();
  const desk = await deskOf(window);
  await desk.fill('[aria-label=Folder]', elsewhere.root);
  await desk.press('[aria-label=Folder]', 'Enter');
  await desk.click('button:text("Choose")');
  await page.getByText('Checking out northwind-ui').waitFor();
  await page.getByRole('button', { name: 'Project: northwind-ui' }).waitFor({ timeout: 150_000 });
  await (await deskOf(window)).click('button:text-is("Run them")');
  await page.getByRole('treeitem', { name: 'Sample', exact: true }).click();
  const button = page.frameLocator('[title="Component canvas"]').getByRole('button', { name: 'Save changes' });
  await button.waitFor();
  // The blue of its tokens, which no publication holds as a stylesheet.
  expect(await button.evaluate((element) => getComputedStyle(element).backgroundColor)).toBe('rgb(37, 99, 235)');
  // The next copy comes with the link to its project.
  await vi.waitFor(() => expect(project.publishedAt).not.toBe(publishedAt), 30_000);
  // The snapshot leads from a path to a sha, and the sha to the content among the blobs.
  expect(String(project.blobs.get(project.snapshot?.['corvalen.yml']?.sha ?? ''))).toContain(project.uuid);
}, 300_000);
