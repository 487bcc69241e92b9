import { expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { listCloudProjects } from './projects.ts';

test("lists the projects of the session's team", async () => {
  const cloud = await freshCloud();
  cloud.addProject({ slug: 'northwind-ui' });
  // With an empty name, the slug is expected in its place.
  cloud.addProject({ name: '', slug: 'harbour', uuid: null, team: 'harbour-labs', publishedAt: '2027-01-04' });
  const access = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira Okafor', 'harbour-labs') };
  expect(await listCloudProjects(access)).toEqual([
    { name: 'harbour', slug: 'harbour', uuid: null, checkoutAvailable: true, checkoutUpdatedAt: '2027-01-04' },
  ]);
  // Listing hides the server's reason, so only failure and status are said.
  await expect(listCloudProjects({ ...access, token: 'ended' })).rejects.toThrow('Listing cloud projects failed (401)');
});
