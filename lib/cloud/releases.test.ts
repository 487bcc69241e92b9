import { beforeEach, expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { type CloudProject, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import type { TransportConfig } from './project-requests.ts';
import {
  completeDistribution,
  cutRelease,
  deployRelease,
  getRelease,
  getReleaseSuggestion,
  listDeployments,
  listDistributionTargets,
  listReleases,
  startDistribution,
} from './releases.ts';

let cloud: CloudServer;
let project: CloudProject;
let config: TransportConfig;
beforeEach(async () => {
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const token = cloud.openStudio('Mira Okafor');
  config = { controlPlaneUrl: cloud.address, token, projectKey: 'northwind-ui' };
  writeUnit(project, 'Button', { 'Button.tsx': 'one' });
});

/**
 * The latest request the cloud has received; look at it before asking anything else.
 */
const sent = () => cloud.plane.received.at(-1);

test('a version holds what the cloud held when it was cut', async () => {
  expect(await getReleaseSuggestion(config)).toMatchObject({ suggestedVersion: '1.0.0', previousVersion: null });
  // The space is deliberate: the version becomes part of a path further down.
  await cutRelease(config, { version: '1.0.0-spring sale', changelog: 'First' });
  expect(sent()?.body).toEqual({ version: '1.0.0-spring sale', changelog: 'First' });
  // Changes the unit after the cut, so that the release and the project now differ.
  writeUnit(project, 'Button', { 'Button.tsx': 'two' });

  const [listed] = await listReleases(config);
  expect(listed).toEqual({
    version: '1.0.0-spring sale',
    changelog: 'First',
    author: 'Mira Okafor',
    branch: 'main',
    components: 1,
    createdAt: expect.any(String),
  });
  const { release } = await getRelease(config, '1.0.0-spring sale');
  expect(sent()?.path).toBe('/api/projects/northwind-ui/releases/1.0.0-spring%20sale');
  // The manifest leads from a file to the digest of its content, under which the blob still holds
  // the text from before the change.
  const [sha = ''] = Object.values(release.manifest.renderings?.react?.Button?.manifest ?? {});
  expect(String(project.blobs.get(sha))).toBe('one');
  expect((await getReleaseSuggestion(config)).diff.components).toEqual([
    { name: 'Button', kind: 'changed', from: 1, to: 2 },
  ]);
});

test('older servers leave out what they don’t know', async () => {
  // This release comes without a manifest, and its members must then be filled with empty values.
  cloud.hinder('POST /releases', () => ({ status: 201, body: { release: { version: '1.0.0', components: 3 } } }));
  const { manifest } = await cutRelease(config, { version: '1.0.0' });
  expect(manifest).toEqual({ tokens: {}, components: {}, blobs: [], cursor: 0 });
  cloud.hinder('GET /distribution-targets', () => ({ body: { targets: [{ id: 7, kind: 'npm' }] } }));
  expect(await listDistributionTargets(config)).toEqual([
    { id: 7, kind: 'npm', packageName: null, registryUrl: null, platform: '' },
  ]);
});

test('only what is known is sent of a build', async () => {
  await cutRelease(config, { version: '1.0.0' });
  project.targets = [{ id: 7, kind: 'npm', package_name: 'acme-ui', registry_url: null, platform: '' }];
  // An empty platform must not reach the server, so the body holds the target alone.
  const { id } = await startDistribution(config, '1.0.0', 7, '');
  expect(sent()?.body).toEqual({ target_id: 7 });
  // Neither the null package nor the version that isn't given may show up in the body below.
  expect(await completeDistribution(config, id, { artifactBlobs: {}, publishedPackage: null })).toMatchObject({
    status: 'published',
    target: { id: 7, kind: 'npm', packageName: 'acme-ui' },
  });
  expect(sent()?.body).toEqual({ artifact_blobs: {} });
  const deployment = await deployRelease(config, '1.0.0', [7]);
  // Unlike the platform, storybook is sent even when nobody asked for it.
  expect(sent()?.body).toEqual({ target_ids: [7], storybook: false });
  expect(await listDeployments(config)).toEqual([deployment]);
});

test('a refusal says the server’s reason, or else the status', async () => {
  await cutRelease(config, { version: '1.0.0' });
  // The server gave a reason, so the message is that reason without failure or status.
  await expect(cutRelease(config, { version: '1.0.0' })).rejects.toThrow('Version 1.0.0 exists already.');
  cloud.hinder('GET /releases', refuse(502));
  await expect(listReleases(config)).rejects.toThrow('Listing releases failed (502)');
  // No refusal this time, but a page instead of JSON, as a network's sign-in might send. The error
  // comes from looking for the list.
  cloud.hinder('GET /releases', () => ({ body: '<html>Sign in to the network' }));
  await expect(listReleases(config)).rejects.toThrow('Listing releases failed: the cloud sent no list.');
});
