/*
 * Creates whole projects and checks that the studio switches to a new one only when it is
 * finished. The first test runs the job in full and notes which project is open at each status;
 * the second cuts npm off from its registry, then tries again in the same folder. Both compare the
 * events with the settings and with the files that are left.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BridgeObject } from '../common/desktop/bridge-object.ts';
import type { PlatformJobEvent } from '../common/platforms/platform-job.ts';
import type { ScaffoldOptions } from '../common/project/project-scaffold.ts';
import { readSettings } from '../lib/settings/settings-store.ts';
import { homeWith, startForTest } from './harness/application.ts';
import { createProject, undefinedProperties } from './harness/new-project.ts';
import { freshProject, Project } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

test('a new project opens once it is whole, and its library has all that the starters ask for', async () => {
  // By then npm has every package on this machine.
  await sharedProject();
  // Preferring offline makes npm take what the cache holds without asking whether it is still
  // current; a package that is missing would still be fetched.
  vi.stubEnv('npm_config_cache', join(homedir(), '.npm'));
  vi.stubEnv('npm_config_prefer_offline', 'true');
  onTestFinished(() => void vi.unstubAllEnvs());
  const home = await homeWith({ projectRoot: '/before' });
  const parent = await freshProject();
  const project = new Project(parent.at('My Design System'));

  const statuses: string[] = [];
  const options: ScaffoldOptions = { styling: 'scss', starterComponents: ['card', 'badge'] };
  // The settings are read synchronously inside the listener, so each line shows the project that
  // was open at that very moment and not a later one.
  const events = await createProject(project.root, options, (event) => {
    if (event.type !== 'status') return;
    const { projectRoot } = JSON.parse(readFileSync(join(home, '.loom-desk', 'settings.json'), 'utf8'));
    statuses.push(`${event.message} (open: ${projectRoot})`);
  });
  // The steps from create_vite to build_tokens are those of a platform's own set-up, passed on in
  // the same job. Saving the settings comes last, so a failure before it leaves the former project
  // open.
  expect(events.flatMap((event) => (event.type === 'step' ? [event.step] : []))).toEqual([
    'copy_tokens',
    'copy_specs',
    'create_platforms',
    'scaffold_react_platform',
    'create_vite',
    'npm_install',
    'build_tokens',
    'seed_starter_components',
    'rebuild_tokens',
    'save_settings',
  ]);
  expect(statuses).toEqual([
    'Creating project structure (open: /before)',
    'Scaffolding react platform (open: /before)',
    `Project created successfully (open: ${project.root})`,
  ]);
  expect(await project.files('.corvalen')).toEqual([]);
  // The first commit brings all that the studio would otherwise add to a later one.
  expect(await project.text('.gitignore')).toContain('\n.env*\n');
  expect(await project.files('platforms/react/ds-lib/src/components/Card')).toContain('.corvalen.json');
  // The prefix is made of the initials of the folder's name: My Design System gives mds.
  expect(await project.text('platforms/react/ds-lib/src/tokens/variables.css')).toContain('--mds-color-primary: ');
  expect(await undefinedProperties(project)).toEqual([]);
}, 180_000);

test('a project that can’t be finished leaves its folder as it was, to try again', async () => {
  const { page } = await startForTest({ projectRoot: '/before' });
  const project = await freshProject({ '.git/HEAD': 'ref: refs/heads/main' });
  // Reaches the registry for nothing.
  vi.stubEnv('npm_config_registry', 'http://127.0.0.1:1');
  vi.stubEnv('npm_config_fetch_retries', '0');
  // The folder must count as empty, and .git is the one thing allowed in it. The cache therefore
  // goes in there, where the check on leftover files passes it over.
  vi.stubEnv('npm_config_cache', project.at('.git/npm-cache'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const create = () =>
    page.evaluate(async (directory) => {
      const bridge = window.loomDesk as BridgeObject;
      const { jobId } = (await bridge.invoke('scaffoldProject', { directory })) as { jobId: string };
      return new Promise<string[]>((resolve) => {
        const lines: string[] = [];
        bridge.onPlatformJobEvent(jobId, (event: PlatformJobEvent) => {
          if (event.type === 'status') lines.push(event.status);
          if (event.type === 'error') resolve([...lines, event.message]);
        });
      });
    }, project.root);

  // There is one 'running' for creating the structure and one for scaffolding react, where the
  // installation then fails.
  const failure = ['running', 'running', 'failed', expect.stringContaining('exited with code 1')];
  expect(await create()).toEqual(failure);
  expect((await project.files()).filter((path) => !path.startsWith('.git/'))).toEqual([]);
  expect((await readSettings()).projectRoot).toBe('/before');
  // The same failure again proves that the folder was cleared: anything left over would have led
  // to the refusal below.
  expect(await create()).toEqual(failure);

  // Even an empty file is enough for a refusal. It comes from invoke itself, before there is a job
  // to listen to.
  await project.lay({ 'README.md': '' });
  await expect(create()).rejects.toThrow('Directory is not empty. Please choose an empty directory for a new project.');
});
