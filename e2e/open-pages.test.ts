import { expect, test, vi } from 'vitest';
import { recordComponentConformanceForPlatform } from '../lib/components/platform-renderings.ts';
import { readUnit } from '../stand-ins/cloud/cloud-project.ts';
import { startForTest } from './harness/application.ts';
import { freshCloud, freshCopy } from './harness/cloud.ts';
import { PROJECT_FILES } from './harness/platform-project.ts';
import { freshProject, Project } from './harness/project.ts';
import { openProject, putUnderGit } from './harness/repository.ts';

const specOf = (name: string, prop: string) => ({
  [`specs/${name.toLowerCase()}.spec.yaml`]: `name: ${name}\napi: { props: [{ name: ${prop}, type: string }] }\n`,
});

test('an open page follows an editor, a teammate and git, also without the cloud', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const folder = await freshProject({
    ...PROJECT_FILES,
    'corvalen.yml': `${PROJECT_FILES['corvalen.yml']}cloud: { project: ${project.uuid} }\n`,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': 'id: react\nname: React\n',
    'platforms/react/ds-lib/package.json': {},
  });
  for (const name of ['Button', 'Card', 'Chip', 'Tag']) {
    const source = `export const ${name} = () => <b />;\n`;
    await folder.lay({
      ...specOf(name, 'size'),
      [`platforms/react/ds-lib/src/components/${name}/${name}.tsx`]: source,
    });
    await recordComponentConformanceForPlatform(folder.root, 'react', name);
  }
  const { run } = await putUnderGit(folder);
  const { page } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: cloud.openStudio('Mira Okafor'),
    projectRoot: folder.root,
  });
  await page.getByRole('button', { name: /^main/ }).getByLabel('Live').waitFor();
  await vi.waitFor(() => expect(readUnit(project, 'Tag')).toHaveProperty(['Tag.tsx']), 30_000);
  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await noor.sync();

  const standing = (name: string) => page.getByRole('row', { name: new RegExp(`^${name}`) });
  const isStale = (name: string) => standing(name).getByText('Stale').waitFor({ timeout: 30_000 });
  await page.getByRole('tab', { name: 'Conformance' }).click();
  await standing('Button').getByText('Synced').waitFor();
  await folder.lay(specOf('Button', 'tone'));
  await isStale('Button');

  await noor.folder.lay(specOf('Card', 'tone'));
  await noor.sync();
  await isStale('Card');

  const other = new Project((await freshProject()).at('other'));
  await run('worktree', 'add', '--quiet', '-b', 'tones', other.root);
  await other.lay(specOf('Chip', 'tone'));
  await openProject(other).run('commit', '--quiet', '--all', '--message', 'Chips have a tone');
  await run('merge', '--quiet', 'tones');
  await isStale('Chip');

  await cloud.plane.stop();
  await folder.lay(specOf('Tag', 'tone'));
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await isStale('Tag');
}, 180_000);
