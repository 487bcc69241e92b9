import { expect, test } from 'vitest';
import type { ComponentSyncResult } from '../common/sync/components.ts';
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
