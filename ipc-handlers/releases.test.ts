/*
 * Runs the release handlers against a cloud server and a project folder that are opened anew for
 * each test. Tests lay files in the folder, sync them, and then ask the handlers by operation
 * name, as the window would. What the cloud holds is changed directly through `project`, and
 * `cloud.hinder` makes single routes fail to show what the handlers fall back to. Replies to
 * `listReleases` come before the guidance is rewritten, so checks on AGENTS.md that follow it
 * poll.
 */
import { rm } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import type { DistributionTarget } from '../common/releases/releases.ts';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import type { Project } from '../e2e/harness/project.ts';
import { completeDistribution, failDistribution, startDistribution } from '../lib/cloud/releases.ts';
import { refreshConsumerGuidance } from '../lib/guidance/consumer-guidance.ts';
import { findReleasedPackages } from '../lib/releases/released-packages.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import type { CloudProject } from '../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../stand-ins/cloud/cloud-server.ts';
import { registerReleaseHandlers } from './releases.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';
/**
 * Registered once for all tests, since the handlers take the project at call time and not here.
 */
const services = new Map(registerReleaseHandlers().map(({ operation, handler }) => [operation.name, handler]));
const ask = async (name: string, argument?: unknown) => services.get(name)?.(argument);

let cloud: CloudServer;
let project: CloudProject;
let folder: Project;
beforeEach(async () => {
  // The empty package.json gives the react platform a library folder.
  ({ cloud, project, folder } = await openCloudProject({
    'platforms/react/ds-lib/package.json': {},
  }));
});

/**
 * Paths are relative to the components folder: `Page/Page.tsx` is laid at
 * `platforms/react/ds-lib/src/components/Page/Page.tsx`.
 */
const components = (files: Record<string, string>) =>
  folder.lay(Object.fromEntries(Object.entries(files).map(([path, text]) => [`${COMPONENTS}/${path}`, text])));

/**
 * Brings the folder's components to the cloud on `main`, the branch that releases are cut from.
 * The config is built at each call because `beforeEach` replaces the cloud and the project.
 */
async function sync(): Promise<void> {
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Noor'), projectKey: String(project.uuid) };
  await syncComponents(await openCopy(folder.root, { ...config, branch: 'main' }));
}

test('releases are listed without targets, too', async () => {
  const { release } = (await ask('cutRelease', { version: '1.0.0' })) as { release: object };
  // The handler takes the manifest out of its reply.
  expect(release).not.toHaveProperty('manifest');
  // A refused target list must cost only the targets: the releases still come, and the problem is
  // looked up for the active platform instead.
  cloud.hinder('GET /distribution-targets', refuse(404));
  expect(await ask('listReleases')).toEqual({ releases: [release], targets: [], problem: null });
  // Targets are still refused here, so the packaging problem shows at the top of the reply and not
  // on a target.
  await folder.lay({ 'platforms/react/platform.yml': 'paths: { libraryRoot: packages/ui }\n' });
  expect(await ask('listReleases')).toMatchObject({ problem: expect.stringContaining('it lives at packages/ui') });
  await writeSettings({ corvalenSessionToken: '' });
  await expect(ask('listReleases')).rejects.toThrow('Sign in to Corvalen to use releases.');
});

test('components are counted and named as the library lists them, and not by the folders that sort them', async () => {
  // `Page` counts without stories. `atoms` only sorts, so its two components go by their own
  // names, and `shared` holds no component. That makes three.
  await components({
    'Page/Page.tsx': 'Page',
    'atoms/Button/Button.tsx': 'Button',
    'atoms/Button/Button.stories.tsx': '',
    'atoms/Badge/Badge.tsx': 'Badge',
    'atoms/Badge/Badge.stories.tsx': '',
    'shared/useToggle.ts': 'useToggle',
  });
  await sync();
  expect(await ask('getReleaseSuggestion')).toMatchObject({
    suggestedChangelog: '- Page: added\n- Badge: added\n- Button: added',
    diff: {
      components: [
        { name: 'Page', kind: 'added', to: 1 },
        { name: 'Badge', kind: 'added' },
        { name: 'Button', kind: 'added' },
      ],
      shared: ['shared'],
    },
  });
  expect(await ask('cutRelease', { version: '1.0.0' })).toMatchObject({ release: { components: 3 } });
  // `Page` and `Button` stay as released, so just one change and one addition may show. The count
  // goes from 3 to 4, as only `Tag` is new.
  await components({ 'atoms/Badge/Badge.tsx': 'Rounder', 'atoms/Tag/Tag.tsx': '', 'atoms/Tag/Tag.stories.tsx': '' });
  await sync();
  const changes = [
    { name: 'Badge', kind: 'changed' },
    { name: 'Tag', kind: 'added' },
  ];
  expect(await ask('getReleaseSuggestion')).toMatchObject({
    suggestedChangelog: '- Badge: changed\n- Tag: added',
    diff: { components: changes },
  });
  await ask('cutRelease', { version: '1.1.0' });
  // The newest release comes first.
  expect(await ask('listReleases')).toMatchObject({ releases: [{ components: 4 }, { components: 3 }] });

  // What the cloud says stands where its records can't be had.
  cloud.hinder('GET /releases/:version', refuse(500));
  // With the records refused, the suggestion by component fails and the cloud's own stands. That
  // one knows top folders only, so a change in `atoms/Tag` is told as `atoms`.
  await components({ 'atoms/Tag/Tag.tsx': 'Tag' });
  await sync();
  expect(await ask('getReleaseSuggestion')).toMatchObject({
    diff: { components: [{ name: 'atoms', kind: 'changed' }] },
  });
});

test('two components of one name stand once among the changes, and are told of before a version is published', async () => {
  for (const place of ['atoms', 'forms']) {
    // The place is part of the source, so the two components differ in content and share only the
    // name.
    const source = `export const Badge = '${place}';`;
    await components({ [`${place}/Badge/Badge.tsx`]: source, [`${place}/Badge/Badge.stories.tsx`]: '' });
  }
  await sync();
  // The changelog has one line for both, so this message is all that tells the user of the second.
  const sharedNames = ['atoms/Badge and forms/Badge have the same name. Rename one of them.'];
  expect(await ask('getReleaseSuggestion')).toMatchObject({ suggestedChangelog: '- Badge: added', sharedNames });
  // A deletion stays on this computer.
  await rm(folder.at(`${COMPONENTS}/forms/Badge`), { recursive: true });
  await sync();
  // The cloud still has `forms/Badge` after the sync, so the clash remains for a release even
  // though the folder is gone here.
  expect(await ask('getReleaseSuggestion')).toMatchObject({ sharedNames });
  const index = 'platforms/react/ds-lib/src/index.ts';
  // Once the library's index exports only one of them, the names no longer meet. No sync is needed
  // for this to show.
  await folder.lay({ [index]: "export { Badge } from './components/atoms/Badge/Badge';\n" });
  expect(await ask('getReleaseSuggestion')).not.toHaveProperty('sharedNames');
  // The other way out: without exports in the main index, the folder's own index renames its
  // component, and `Badge` and `Mark` don't clash.
  await folder.lay({
    [index]: '',
    [`${COMPONENTS}/forms/Badge/index.ts`]: "export { Badge as Mark } from './Badge';\n",
  });
  expect(await ask('getReleaseSuggestion')).not.toHaveProperty('sharedNames');
});

test('a component with another one inside stands in the changelog as that one does', async () => {
  for (const place of ['Form', 'Form/Field']) {
    // Gives `Form` for the outer and `Field` for the inner place, so the files are `Form/Form.tsx`
    // and `Form/Field/Field.tsx`.
    const name = place.replace('Form/', '');
    await components({ [`${place}/${name}.tsx`]: name, [`${place}/${name}.stories.tsx`]: '' });
  }
  await sync();
  expect(await ask('getReleaseSuggestion')).toMatchObject({ suggestedChangelog: '- Form: added\n- Field: added' });
});

test('a version is published in whichever brand, also where the cloud builds only one', async () => {
  await folder.lay({
    'corvalen.yml': `cloud: { project: ${project.uuid} }\ntokens: { dir: tokens, brands: [acme, dusk] }\n`,
  });
  // The same brand goes to both calls. Cutting lets `UnsharedBrandError` pass because a version
  // holds all brands, while deploying builds one brand and has to refuse.
  const release = { version: '1.0.0', brand: 'dusk' };
  expect(await ask('cutRelease', release)).toMatchObject({ release: { version: '1.0.0' } });
  await expect(ask('deployRelease', { ...release, targetIds: [] })).rejects.toThrow('Build “dusk” on this machine');
});

test('the text for those who build with the packages names the released one', async () => {
  const target = { id: 7, kind: 'npm' as const, package_name: '@harbor/react', registry_url: null, platform: '' };
  // Both targets exist but only 7 gets a deployment, so the package of 8 must stay out of the
  // text.
  project.targets = [target, { ...target, id: 8, package_name: '@harbor/next' }];
  await folder.lay({ 'platforms/react/ds-lib/package.json': { name: 'harbor' }, 'specs/a.spec.yaml': 'name: A\n' });
  await refreshConsumerGuidance(folder.root);
  await ask('cutRelease', { version: '1.0.0' });
  await ask('deployRelease', { version: '1.0.0', targetIds: [7] });
  // Sets the outcome on the cloud's record directly, as no build runs in this test.
  Object.assign(project.deployments[0] as object, { status: 'succeeded' });
  // Asked for its side effect: it sets off the guidance refresh, which nobody awaits.
  await ask('listReleases');
  await expect.poll(() => folder.text('AGENTS.md')).toContain('npm install @harbor/react\n');
  const agents = await folder.text('AGENTS.md');
  expect(agents).not.toContain('@harbor/next');
  // A target without a platform is built for the active one, which isn't the same for everybody who looks.
  await folder.lay({
    'platforms/platforms.json': { active: 'vue', platforms: ['react', 'vue'] },
    'platforms/vue/ds-lib/package.json': { name: 'harbor-vue' },
  });
  // The active platform is `vue` by now, yet the package was built for `react` and must stay under
  // that key.
  expect(await findReleasedPackages(folder.root)).toEqual({ react: expect.anything() });
});

test('everybody hears which versions can be installed, wherever their packages were built', async () => {
  // An empty platform stands for the active one.
  const target = { id: 7, kind: 'npm' as const, package_name: '@harbor/react', registry_url: null, platform: '' };
  project.targets = [target, { ...target, id: 8 }];
  for (const version of ['1.0.0', '1.1.0', '1.2.0']) await ask('cutRelease', { version });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Noor'), projectKey: String(project.uuid) };
  // Sets up three outcomes: 1.0.0 is published to target 7 from a desktop, 1.2.0 fails there, and
  // 1.1.0 is deployed to both targets but not finished.
  const built = await startDistribution(config, '1.0.0', 7);
  await completeDistribution(config, built.id, { artifactBlobs: {}, publishedVersion: '1.0.0' });
  await failDistribution(config, (await startDistribution(config, '1.2.0', 7)).id, 'No room');
  await ask('deployRelease', { version: '1.1.0', targetIds: [7, 8] });
  const installable = async () => {
    const { targets } = (await ask('listReleases')) as { targets: DistributionTarget[] };
    return targets.map((one) => one.installable);
  };
  // Only 1.0.0 is done, and only for target 7.
  expect(await installable()).toEqual([['1.0.0'], []]);
  Object.assign(project.deployments[0] as object, { status: 'succeeded' });
  // One deployment covers both targets, so its success adds 1.1.0 to each, newest first. The
  // failed 1.2.0 never appears.
  expect(await installable()).toEqual([['1.1.0', '1.0.0'], ['1.1.0']]);
  // Without the deployments the whole lookup fails, so even 1.0.0, which came from a distribution,
  // drops out.
  cloud.hinder('GET /deployments', refuse(404));
  expect(await installable()).toEqual([[], []]);
});

test('the first page with a released package is one that this package can show', async () => {
  const target = { id: 7, kind: 'npm' as const, package_name: '@harbor/react', registry_url: null, platform: 'react' };
  project.targets = [target];
  const library = 'platforms/react/ds-lib';
  // The sync comes first, so that the version holds the library as it is on disk at that moment.
  const release = async (version: string) => {
    await sync();
    await ask('cutRelease', { version });
    await ask('deployRelease', { version, targetIds: [7] });
    Object.assign(project.deployments[0] as object, { status: 'succeeded' });
  };
  // Undefined while the text has no such import, which lets `poll` wait for it.
  const page = async () => (await folder.text('AGENTS.md')).match(/import .* from '@harbor\/react';/)?.[0];
  // Replaces the index as a whole, so a name left out is no longer exported.
  const exportOnly = (...names: string[]) =>
    folder.lay({
      [`${library}/src/index.ts`]: names.map((name) => `export * from './components/${name}';\n`).join(''),
    });
  const add = (name: string) =>
    components({
      [`${name}/${name}.tsx`]: `export const ${name} = () => <i />;\n`,
      [`${name}/index.ts`]: `export * from './${name}';\n`,
    });
  await folder.lay({ [`${library}/package.json`]: { name: 'harbor' }, 'specs/a.spec.yaml': 'name: A\n' });
  await add('Card');
  await exportOnly('Card');
  await release('1.0.0');
  await add('Alert');
  // `Alert` now comes first in the folder, but 1.0.0 was cut with `Card` alone. An example
  // importing `Alert` would fail for whoever installs that version.
  await exportOnly('Alert', 'Card');
  await refreshConsumerGuidance(folder.root);
  await ask('listReleases');
  await expect.poll(page).toBe("import { Card } from '@harbor/react';");
  // Even when the folder stops exporting `Card`, the released package still has it, so the text
  // must not change before the next release.
  await exportOnly('Alert');
  await refreshConsumerGuidance(folder.root);
  expect(await page()).toBe("import { Card } from '@harbor/react';");
  // From this version on the package exports `Alert` and not `Card`, so the example has to follow.
  await release('1.1.0');
  await ask('listReleases');
  await expect.poll(page).toBe("import { Alert } from '@harbor/react';");
});

// An empty platform means the active one, so the third row is refused in the name of `react`.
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
  // Only target 1 exists, so asking for 2 plays the target that was deleted.
  const targetId = platform === 'gone' ? 2 : 1;
  await expect(ask('distributeRelease', { version: '1.0.0', targetId })).rejects.toThrow(refusal);
  // The refusal has to come before the distribution is started, or the cloud would keep a record
  // of one that can't be built.
  expect(project.distributions).toEqual([]);
});
