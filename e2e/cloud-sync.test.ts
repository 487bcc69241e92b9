import { createServer } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import type { ComponentSyncResult } from '../common/sync/components.ts';
import { ModelProvider } from '../stand-ins/model-provider.ts';
import { startForTest } from './harness/application.ts';
import { freshCloud, freshCopy } from './harness/cloud.ts';
import { PROJECT_FILES } from './harness/platform-project.ts';
import { freshProject } from './harness/project.ts';

test('a component goes from the studio to a teammate and back', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const button = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  const folder = await freshProject({
    ...PROJECT_FILES,
    'corvalen.yml': `${PROJECT_FILES['corvalen.yml']}cloud: { project: ${project.uuid} }\n`,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    [button]: 'export const Button = () => <button />;\n',
  });
  const settings = { controlPlaneUrl: cloud.address, corvalenSessionToken: cloud.openStudio('Mira Okafor') };
  const { page } = await startForTest({ ...settings, projectRoot: folder.root });
  const sync = () => page.evaluate(() => window.loomDesk?.invoke('syncComponents')) as Promise<ComponentSyncResult>;

  expect(await sync()).toMatchObject({ pushed: [{ name: 'Button', version: 1 }], platforms: ['react'] });
  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await noor.sync();
  await noor.folder.lay({ [button]: 'export const Button = () => <button type="button" />;\n' });
  await noor.sync();
  expect(await sync()).toMatchObject({ pulled: [{ name: 'Button', version: 2 }], conflicts: [] });
  expect(await folder.text(button)).toContain('type="button"');
});

test('what two people have changed at once becomes one version on both machines', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const model = await new ModelProvider().start();
  onTestFinished(() => model.stop());
  const library = 'platforms/react/ds-lib/src/components/Button';
  const source = `${library}/Button.tsx`;
  const link = `cloud: { project: ${project.uuid} }\n`;
  const noor = await freshCopy(
    cloud,
    project,
    { 'corvalen.yml': link, [source]: 'export const Button = 1;\n' },
    'Noor',
  );
  await noor.sync();
  const mira = await freshCopy(cloud, project, { 'corvalen.yml': link });
  await mira.sync();
  await noor.folder.lay({ [source]: 'export const Button = "theirs";\n', [`${library}/icon.ts`]: 'export {};\n' });
  await noor.sync();
  await mira.folder.lay({ [source]: 'export const Button = "mine";\n' });

  // From its sources, since no screen starts a sync: the conflicts are handed over as a pass would.
  const vite = await createServer({ configFile: 'vite.config.ts', logLevel: 'error' });
  onTestFinished(() => vite.close());
  await vite.listen();
  const settings = { controlPlaneUrl: cloud.address, corvalenSessionToken: mira.token, projectRoot: mira.folder.root };
  const { page } = await startForTest(
    { ...settings, termsAcceptedVersion: '2.0', provider: 'corvalen', baseUrl: model.address },
    { developmentAddress: vite.resolvedUrls?.local[0] },
  );
  await page.getByRole('button', { name: 'Settings' }).waitFor();
  await page.evaluate(
    `Promise.all([import('/cloud/cloud-sync.ts'), loomDesk.invoke('syncComponents')])
      .then(([{ reportConflicts }, { conflicts }]) => reportConflicts(conflicts))`,
  );
  model.script.push(
    { calls: [{ name: 'read_component', input: { name: 'Button' } }] },
    { calls: [{ name: 'write_component', input: { name: 'Button', tsx: 'export const Button = "both";\n' } }] },
    { text: 'Both are in it.' },
  );
  const conflict = page.getByRole('article', { name: 'Button' });
  await conflict.getByRole('button', { name: 'Combine both with AI' }).click();
  await page.getByText('Button (react) was combined by the agent and pushed as v3').waitFor();
  await conflict.waitFor({ state: 'detached' });

  expect(await noor.sync()).toMatchObject({ pulled: [{ name: 'Button', version: 3 }], conflicts: [] });
  const versions = [mira, noor].map(async ({ folder }) => {
    const files = await folder.files(library);
    return Promise.all(files.map(async (file) => [file, await folder.text(`${library}/${file}`)]));
  });
  const [hers, theirs] = await Promise.all(versions);
  expect(hers).toEqual(theirs);
  expect(hers).toContainEqual(['Button.tsx', 'export const Button = "both";\n']);
  expect(hers).toContainEqual(['icon.ts', 'export {};\n']);
  const [copy] = await mira.folder.files('.corvalen/replaced');
  expect(await mira.folder.text(`.corvalen/replaced/${copy}`)).toContain('mine');
});
