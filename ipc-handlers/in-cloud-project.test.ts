/*
 * Follows one operation made by `inCloudProject` through three states: signed out, signed in with
 * a cloud project, and signed in without one. The operation is built once, so the test also shows
 * that settings and project are read at each call.
 */
import { expect, test } from 'vitest';
import { freshCloud } from '../e2e/harness/cloud.ts';
import { freshHome, freshProject } from '../e2e/harness/project.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { inCloudProject } from './in-cloud-project.ts';

test('an operation of the cloud knows its project before it begins', async () => {
  await freshHome();
  const cloud = await freshCloud();
  const { uuid } = cloud.addProject({ slug: 'northwind-ui' });
  const project = await freshProject({ 'corvalen.yml': `cloud: { project: ${uuid} }` });
  await writeSettings({ controlPlaneUrl: cloud.address, projectRoot: project.root });
  const operation = inCloudProject('Sign in to Corvalen to use branches.', (context, name: string) => [context, name]);
  await expect(operation('draft')).rejects.toThrow('Sign in to Corvalen to use branches.');

  // Only the token is written now; the address and the project root from the earlier write have to
  // survive it, as the expected config shows.
  const token = cloud.openStudio('Mira Okafor');
  await writeSettings({ corvalenSessionToken: token });
  const config = { controlPlaneUrl: cloud.address, token, projectKey: uuid };
  expect(await operation('draft')).toEqual([{ projectRoot: project.root, config }, 'draft']);

  // Takes the project's uuid out of the file. The session still holds, so the failure is now about
  // the project and not about signing in.
  await project.lay({ 'corvalen.yml': '' });
  await expect(operation('draft')).rejects.toThrow('This project is not in the cloud yet.');
});
