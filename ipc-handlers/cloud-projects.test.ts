import { beforeEach, expect, test, vi } from 'vitest';
import { freshCloud, freshCopy } from '../e2e/harness/cloud.ts';
import { freshHome, freshProject, type Project } from '../e2e/harness/project.ts';
import { closeEverything } from '../lib/process/quitting.ts';
import { readSettings, writeSettings } from '../lib/settings/settings-store.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { branchOf, type CloudProject } from '../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutBefore } from '../stand-ins/cloud/cloud-server.ts';
import { registerCloudProjectHandlers } from './cloud-projects.ts';
import type { Desktop } from './serve.ts';

const desktop = { window: { pageNumber: 1 } } as Desktop;
const services = new Map(
  registerCloudProjectHandlers(desktop, async () => {}).map(({ operation, handler }) => [operation.name, handler]),
);
const ask = async (name: string, argument?: unknown) => services.get(name)?.(argument);

const BUTTON = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
const VUE_BUTTON = 'platforms/vue/ds-lib/src/components/Button/Button.vue';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const red = (value: string) => ({ red: { $type: 'color', $value: value } });

let cloud: CloudServer;
let project: CloudProject;
let mira: Awaited<ReturnType<typeof freshCopy>>;
let elsewhere: Project;

/**
 * Other folder names let a test keep its checkout apart, while the cloud project stays the same.
 */
const checkOut = (name = 'northwind-ui') =>
  ask('checkoutCloudProject', { project: project.uuid, slug: 'northwind-ui', directory: elsewhere.at(name) });

/** Mira's project is published, and has gone on since. */
beforeEach(async () => {
  await freshHome();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
  mira = await freshCopy(cloud, project, {
    'corvalen.yml': `cloud: { project: ${project.uuid} }\n`,
    'vite.config.ts': 'export default {};',
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
    [BUTTON]: 'one',
    [VUE_BUTTON]: '<template />',
    [PRIMITIVE]: red('#f00'),
  });
  // Opens the copy anew for the tokens and then syncs the components, as both have to reach the
  // cloud.
  const pass = async () => {
    await syncTokens(await openCopy(mira.folder.root, mira.config));
    return mira.sync();
  };
  await pass();
  // The publish below reads these settings, so they have to point to Mira's folder and session
  // first.
  await writeSettings({
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: mira.token,
    projectRoot: mira.folder.root,
  });
  expect(await ask('syncProjectSnapshot')).toMatchObject({ published: true });
  // Changes one component and one token after the snapshot; the Vue button stays as published. A
  // checkout that took the snapshot alone would bring 'one'.
  await mira.folder.lay({ [BUTTON]: 'two', [PRIMITIVE]: red('#d00') });
  await pass();
  elsewhere = await freshProject();
  // Closes the project but leaves the session, so that a checkout is signed in and a test can tell
  // whether it opened the folder.
  await writeSettings({ projectRoot: '' });
});

test('a project of the team opens in an empty folder, as it is by now', async () => {
  const directory = elsewhere.at('northwind-ui');
  // The Finder's own file doesn't count: the folder still passes for empty.
  await elsewhere.lay({ 'northwind-ui/.DS_Store': '' });
  const reply = await checkOut();
  const files = Object.keys(project.snapshot ?? {}).length;
  expect(reply).toEqual({ ok: true, directory, files, warnings: [] });
  expect(await elsewhere.text(`northwind-ui/${BUTTON}`)).toBe('two');
  expect(await elsewhere.text(`northwind-ui/${VUE_BUTTON}`)).toBe('<template />');
  expect(await elsewhere.json(`northwind-ui/${PRIMITIVE}`)).toEqual(red('#d00'));
  expect(await elsewhere.text('northwind-ui/corvalen.yml')).toContain(String(project.uuid));
  const { projectRoot, recentProjects } = await readSettings();
  expect(projectRoot).toBe(directory);
  expect(recentProjects).toMatchObject([{ path: directory, cloudSlug: 'northwind-ui', cloudProject: project.uuid }]);
  expect(await elsewhere.files('northwind-ui/.corvalen')).toEqual([
    'checkout-snapshot.json',
    'cloud-projects.json',
    'sync.json',
  ]);

  // Nothing of it is news, and a change made here is one like any other.
  const config = { ...mira.config, token: cloud.openStudio('Noor Haddad') };
  // Emptied after the second user has signed in, so that what follows counts the two passes alone.
  cloud.plane.received.length = 0;
  await syncTokens(await openCopy(directory, config));
  expect(await syncComponents(await openCopy(directory, config))).toMatchObject({
    pushed: [],
    pulled: [],
    conflicts: [],
  });
  // Reading is expected; a request of another method would mean that the fresh checkout took its
  // own files for changes.
  expect(cloud.plane.received.filter(({ method }) => method !== 'GET')).toEqual([]);
  expect((await openCopy(directory)).index.currentBranch()).toBe('main');
  expect(await ask('syncProjectSnapshot')).toMatchObject({ published: true });
  // Nothing has changed since the publish just before, so the second one sends no new snapshot.
  expect(await ask('syncProjectSnapshot')).toMatchObject({ published: false, reason: 'unchanged' });
});

test('a checkout that breaks off leaves nothing behind, whichever request it is, and can be tried again', async () => {
  // Breaks the request with this number, counted from 0, and answers whether the checkout got
  // through regardless.
  const run = async (broken: number) => {
    let count = 0;
    // With `broken` at 2, the requests 0 and 1 are answered, the third is cut off, and later ones
    // are answered again.
    const mend = cloud.hinder('*', (answer, request) => (count++ === broken ? cutBefore(answer, request) : answer()));
    try {
      await checkOut('next');
      return true;
    } catch {
      expect(await elsewhere.files(), `after request ${broken}`).toEqual([]);
      expect((await readSettings()).projectRoot).toBe('');
      return false;
    } finally {
      // Lifted before the next run, or the old hindrance would cut a request there as well.
      mend();
    }
  };
  let broken = 0;
  // Goes on until a run succeeds. If a checkout makes 12 requests, the runs 0 to 11 fail and run
  // 12 breaks nothing. All use the same folder, so leftovers of one would also hamper the next.
  while (!(await run(broken))) broken++;
  // Guards the loop itself: if it ended after a few rounds, most of the requests would have gone
  // untested.
  expect(broken).toBeGreaterThan(10);
  expect(await elsewhere.text(`next/${BUTTON}`)).toBe('two');
});

test('a project without an id is known again by its slug, and nobody is asked', async () => {
  // As on a server that gives none: nothing there names one.
  const { 'corvalen.yml': _, ...snapshot } = project.snapshot ?? {};
  // The id has to go from the project, from the snapshot's corvalen.yml and, on the next line,
  // from the branch's configuration; one left over would identify the project.
  Object.assign(project, { uuid: null, snapshot });
  Object.assign(branchOf(project, 'main'), { config: { yaml: null, version: 0, about: null } });
  // No id is passed, and the spaces around the slug must be gone from the recent project below.
  expect(await ask('checkoutCloudProject', { slug: ' northwind-ui ', directory: elsewhere.at('ui') })).toMatchObject({
    ok: true,
  });
  const [recent] = (await readSettings()).recentProjects ?? [];
  expect(recent).toMatchObject({ cloudSlug: 'northwind-ui' });
  expect(recent).not.toHaveProperty('cloudProject');
  expect(await ask('syncProjectSnapshot')).toMatchObject({ published: true });
});

test('a file that was damaged on its way is named', async () => {
  // The blob keeps its name but gets one character more, so its bytes no longer match the hash.
  // The `?? ''` is there for the types.
  project.blobs.set(project.snapshot?.['vite.config.ts']?.sha ?? '', Buffer.from('export default {}!'));
  await expect(checkOut()).rejects.toThrow('Cloud checkout integrity check failed for vite.config.ts.');
  expect(await elsewhere.files()).toEqual([]);
});

test('quitting ends a checkout and removes what it has written', async () => {
  const arrived = Promise.withResolvers<void>();
  cloud.hinder('GET /blobs/:sha', () => {
    arrived.resolve();
    // Never answers, so the checkout hangs in its first download until quitting ends it.
    return new Promise(() => {});
  });
  const checkout = checkOut();
  // The checkout may reject while everything is closing, before the test awaits it; this keeps
  // that from counting as unhandled. The later `rejects` still sees the error.
  checkout.catch(() => {});
  await arrived.promise;
  await closeEverything();
  await expect(checkout).rejects.toThrow();
  expect(await elsewhere.files()).toEqual([]);
});

test('packages that can’t be installed are told of, and the project opens all the same', async () => {
  // Opens Mira's project again, since the publish two lines down has to include the new
  // package.json.
  await writeSettings({ projectRoot: mira.folder.root });
  // The archive it names doesn't exist, so the install fails without a network.
  await mira.folder.lay({ 'package.json': { dependencies: { gone: 'file:./gone.tgz' } } });
  await ask('syncProjectSnapshot');
  expect(await checkOut()).toMatchObject({ warnings: [expect.stringMatching(/^Dependency install failed in \.: /)] });
  expect((await readSettings()).projectRoot).toBe(elsewhere.at('northwind-ui'));
});

test('says why nothing is published, before it asks anybody to sign in', async () => {
  // Signed in, but `beforeEach` has left no project open.
  expect(await ask('syncProjectSnapshot')).toEqual({ published: false, reason: 'no_project' });
  await writeSettings({ projectRoot: mira.folder.root, corvalenSessionToken: '' });
  await expect(ask('syncProjectSnapshot')).rejects.toThrow('Sign in to Corvalen to use cloud projects.');
  // The session is still empty here, yet the answer is about the branch: that check comes before
  // the demand to sign in.
  (await openCopy(mira.folder.root)).index.beginCheckout('draft');
  expect(await ask('syncProjectSnapshot')).toEqual({ published: false, reason: 'not_main' });
});
