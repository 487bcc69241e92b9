/*
 * Runs the set-up of a platform library end to end and checks both the job events and the files
 * left on disk. The cases are a full success, an installation that fails and is taken up again, a
 * scaffolder that fails, and jobs that end before their first step. The first three read the
 * events as a finished array; the last goes through the page's bridge and subscribes with a job
 * id. The success case uses the shared project, the others lay out a fresh one with the files that
 * provoke the failure.
 */
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { beforeAll, expect, inject, onTestFinished, test, vi } from 'vitest';
import type { BridgeObject } from '../common/desktop/bridge-object.ts';
import type { PlatformJobEvent } from '../common/platforms/platform-job.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { applicationFolders } from '../main/folders.ts';
import { startForTest } from './harness/application.ts';
import { inspectLibrary, SOUND_LIBRARY, setUpPlatform } from './harness/platform-project.ts';
import { freshProject } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

// The set-up tests call setUpPlatform without starting the application, so the resources folder is
// set here, before the first of them.
beforeAll(() => setResourcesFolder(applicationFolders().resources));

const steps = (events: PlatformJobEvent[]) => events.flatMap((event) => (event.type === 'step' ? [event.step] : []));

test("a new library builds its package and shows its stories in the project's colours", async () => {
  const { project, events } = await sharedProject();
  expect(steps(events)).toEqual(['write_platform_yml', 'create_vite', 'npm_install', 'build_tokens']);
  expect(events.at(-1)).toMatchObject({ status: 'success', message: 'Platform react created' });
  // A job can end in success and still have logged warnings, so the status alone would not show
  // them.
  expect(events.filter((event) => event.type === 'log' && event.message.startsWith('Warning'))).toEqual([]);

  // This attaches to a browser server that is already running, so the close below only
  // disconnects.
  const browser = await chromium.connect(inject('browserEndpoint'));
  expect(await inspectLibrary(project.at('platforms/react/ds-lib'), 'react', browser)).toEqual(SOUND_LIBRARY);
  await browser.close();
}, 180_000);

test('a set-up goes on where it stopped, and synced files stay as they are', async () => {
  // The Windows line ending and the missing final newline make even a harmless rewrite show up in
  // the exact comparison further down.
  const synced = {
    'src/components/Card/Card.ts': 'export const mine = 1;\r\n',
    'src/vite-env.d.ts': '// ours',
    // Reaches the registry for nothing, so that the installation fails.
    '.npmrc': 'registry=http://127.0.0.1:1\nfetch-retries=0\nprefer-offline=false\n',
  };
  const manifest = { active: 'react', platforms: ['react'] };
  const library = 'platforms/lit/ds-lib';
  const project = await freshProject({
    'platforms/platforms.json': manifest,
    ...Object.fromEntries(Object.entries(synced).map(([path, text]) => [`${library}/${path}`, text])),
  });

  // A user's setting that lets npm skip what it would have to download first.
  vi.stubEnv('npm_config_yes', 'false');
  // With an empty cache, a package that npm fetched earlier can't let the installation succeed.
  // The .npmrc lies in the library, so the scaffolder, which runs before, is not held up by it.
  vi.stubEnv('npm_config_cache', project.at('npm-cache'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const first = await setUpPlatform(project.root, 'lit', { prefix: 'acme' });
  expect(steps(first)).toEqual([
    'write_platform_yml',
    'set_custom_element_prefix',
    'create_vite',
    'merge_scaffold_over_synced_library',
    'npm_install',
  ]);
  const sentence = 'npm install --include=optional exited with code 1';
  expect(first.slice(-2)).toMatchObject([
    { status: 'failed', message: sentence },
    { type: 'error', message: sentence },
  ]);
  for (const [path, text] of Object.entries(synced)) expect(await project.text(`${library}/${path}`)).toBe(text);
  expect(await project.json(`${library}/package.json`)).toMatchObject({
    name: 'ds-lib',
    // Not what Vite's scaffolder writes, which keeps out every application with an older one.
    peerDependencies: { lit: '^3.0.0' },
  });
  expect(await project.text('platforms/lit/platform.yml')).toContain('customElementPrefix: "acme-"');
  // The scaffold is written beside the library and then merged into it; the temporary folder has
  // to be gone although the job failed later.
  expect(await project.files('platforms/lit-scaffold-tmp')).toEqual([]);
  expect(await project.json('platforms/platforms.json')).toEqual(manifest);

  // The second run finds the scaffold and repeats only the installation, which fails again because
  // the synced .npmrc is still there.
  expect(steps(await setUpPlatform(project.root, 'lit'))).toEqual(['resume_existing_scaffold', 'npm_install']);
});

test('a scaffolder that fails leaves only what was there', async () => {
  // Here the .npmrc lies in the folder where the scaffolder runs, and the package.json next to it
  // makes npm take that folder as the project whose settings it reads.
  const project = await freshProject({
    'platforms/vue/platform.yml': '# ours',
    'platforms/vue/ds-lib/src/components/Card.vue': '',
    'platforms/.npmrc': 'registry=http://127.0.0.1:1\nfetch-retries=0\n',
    'platforms/package.json': {},
  });
  const before = await project.files();
  const events = await setUpPlatform(project.root, 'vue');
  expect(events.at(-1)).toMatchObject({
    message: 'npm create vite@9 vue-scaffold-tmp -- --template vue-ts exited with code 1',
  });
  expect((await project.files()).filter((path) => !before.includes(path))).toEqual(['platforms/platforms.json']);
});

test('the page hears of a job that fails at once', async () => {
  const project = await freshProject({ 'platforms/vue/platform.yml': 'paths: { libraryRoot: packages/ui }' });
  const { page } = await startForTest({ projectRoot: project.root });
  // The page knows the job id only once invoke has answered, by which time the job may have
  // failed. Expecting 'running' first shows that no early event is lost.
  const heard = (id: string) =>
    page.evaluate(async (platformId) => {
      const bridge = window.loomDesk as BridgeObject;
      const { jobId } = (await bridge.invoke('createPlatform', { id: platformId })) as { jobId: string };
      return new Promise<string[]>((resolve) => {
        const events: string[] = [];
        bridge.onPlatformJobEvent(jobId, (event: PlatformJobEvent) => {
          events.push(event.type === 'status' ? event.status : event.type);
          // The error event comes after the failed status, so it closes the list; a job without an
          // error would leave this promise open until the test times out.
          if (event.type === 'error') resolve([...events, event.message]);
        });
      });
    }, id);
  expect(await heard('solid')).toEqual(['running', 'failed', 'error', 'Unknown platform "solid"']);
  expect(await heard('vue')).toEqual([
    'running',
    'failed',
    'error',
    "The vue platform's library is declared at packages/ui, which does not exist yet. Sync the project, or correct paths.libraryRoot in platform.yml.",
  ]);
  expect(await project.files(join('platforms', 'vue'))).toEqual(['platform.yml']);
});
