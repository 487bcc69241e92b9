import { beforeEach, expect, test } from 'vitest';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import type { Project } from '../e2e/harness/project.ts';
import { refreshConsumerGuidance } from '../lib/guidance/consumer-guidance.ts';
import { findReleasedPackages } from '../lib/releases/released-packages.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import type { CloudProject } from '../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../stand-ins/cloud/cloud-server.ts';
import { registerReleaseHandlers } from './releases.ts';

const services = new Map(registerReleaseHandlers().map(({ operation, handler }) => [operation.name, handler]));
const ask = async (name: string, argument?: unknown) => services.get(name)?.(argument);

let cloud: CloudServer;
let project: CloudProject;
let folder: Project;
beforeEach(async () => {
  ({ cloud, project, folder } = await openCloudProject({
    'platforms/react/ds-lib/package.json': {},
  }));
});

test('releases are listed without targets, too', async () => {
  const { release } = (await ask('cutRelease', { version: '1.0.0' })) as { release: object };
  expect(release).not.toHaveProperty('manifest');
  cloud.hinder('GET /distribution-targets', refuse(404));
  expect(await ask('listReleases')).toEqual({ releases: [release], targets: [], problem: null });
  await folder.lay({ 'platforms/react/platform.yml': 'paths: { libraryRoot: packages/ui }\n' });
  expect(await ask('listReleases')).toMatchObject({ problem: expect.stringContaining('it lives at packages/ui') });
  await writeSettings({ corvalenSessionToken: '' });
  await expect(ask('listReleases')).rejects.toThrow('Sign in to Corvalen to use releases.');
});

test('a version is published in whichever brand, also where the cloud builds only one', async () => {
  await folder.lay({
    'corvalen.yml': `cloud: { project: ${project.uuid} }\ntokens: { dir: tokens, brands: [acme, dusk] }\n`,
  });
  const release = { version: '1.0.0', brand: 'dusk' };
  expect(await ask('cutRelease', release)).toMatchObject({ release: { version: '1.0.0' } });
  await expect(ask('deployRelease', { ...release, targetIds: [] })).rejects.toThrow('Build “dusk” on this machine');
});

test('the text for those who build with the packages names the released one', async () => {
  const target = { id: 7, kind: 'npm' as const, package_name: '@harbor/react', registry_url: null, platform: '' };
  project.targets = [target, { ...target, id: 8, package_name: '@harbor/next' }];
  await folder.lay({ 'platforms/react/ds-lib/package.json': { name: 'harbor' }, 'specs/a.spec.yaml': 'name: A\n' });
  await refreshConsumerGuidance(folder.root);
  await ask('cutRelease', { version: '1.0.0' });
  await ask('deployRelease', { version: '1.0.0', targetIds: [7] });
  Object.assign(project.deployments[0] as object, { status: 'succeeded' });
  await ask('listReleases');
  await expect.poll(() => folder.text('AGENTS.md')).toContain('npm install @harbor/react\n');
  const agents = await folder.text('AGENTS.md');
  expect(agents).not.toContain('@harbor/next');
  // A target without a platform is built for the active one, which isn't the same for everybody who looks.
  await folder.lay({
    'platforms/platforms.json': { active: 'vue', platforms: ['react', 'vue'] },
    'platforms/vue/ds-lib/package.json': { name: 'harbor-vue' },
  });
  expect(await findReleasedPackages(folder.root)).toEqual({ react: expect.anything() });
});

test.each<[what: string, conventions: string, platform: string, refusal: string]>([
  ['a target that is gone', '', 'gone', 'That distribution target no longer exists.'],
  ['a platform without a library', '', 'vue', 'This target publishes the vue library, which is not set up'],
  [
    'a library of the team’s own',
    'paths: { libraryRoot: packages/ui }',
    '',
    "Distributions can't package the react library yet: it lives at packages/ui and builds with its own toolchain, and distributions only build libraries Corvalen scaffolded.",
  ],
  [
    'components without folders',
    'paths: { componentDir: "" }',
    'react',
    "Distributions can't package the react library yet: its components have no folders of their own",
  ],
])('the server never hears of a package for %s', async (_, conventions, platform, refusal) => {
  await folder.lay({ 'platforms/react/platform.yml': conventions });
  project.targets = [{ id: 1, kind: 'npm', package_name: 'ui', registry_url: null, platform }];
  await ask('cutRelease', { version: '1.0.0' });
  const targetId = platform === 'gone' ? 2 : 1;
  await expect(ask('distributeRelease', { version: '1.0.0', targetId })).rejects.toThrow(refusal);
  expect(project.distributions).toEqual([]);
});
