import { afterEach, beforeEach, expect, test } from 'vitest';
import { freshHome } from '../../e2e/harness/project.ts';
import { withCloudProjects } from '../../stand-ins/cloud-projects.ts';
import { type ControlPlane, controlPlane } from '../../stand-ins/control-plane.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { getCloudProjects } from './projects.ts';

let plane: ControlPlane;

beforeEach(async () => {
  await freshHome();
  plane = await controlPlane().start();
  await writeSettings({ controlPlaneUrl: plane.address });
});

afterEach(() => plane.stop());

test("lists the projects of the session's team", async () => {
  const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e';
  withCloudProjects(plane, {
    northwind: [{ name: 'Northwind UI', slug: 'northwind-ui', uuid, checkout_available: true }],
    'harbour-labs': [{ name: '', slug: 'harbour', checkout_available: false, checkout_updated_at: '2027-01-04' }],
  });
  await expect(getCloudProjects()).rejects.toThrow('Sign in to Corvalen to use cloud projects.');
  await writeSettings({ corvalenSessionToken: plane.openSession('harbour-labs') });
  expect(await getCloudProjects()).toEqual({
    projects: [
      { name: 'harbour', slug: 'harbour', uuid: null, checkoutAvailable: false, checkoutUpdatedAt: '2027-01-04' },
    ],
  });
});

test('a control plane that refuses is named with its status', async () => {
  await writeSettings({ corvalenSessionToken: plane.openSession() });
  plane.mood = { kind: 'refusing', answer: { status: 503 } };
  await expect(getCloudProjects()).rejects.toThrow('Listing cloud projects failed (503)');
});
