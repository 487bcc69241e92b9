import { onTestFinished } from 'vitest';
import type { ComponentConflict } from '../../common/sync/components.ts';
import { writeSettings } from '../../lib/settings/settings-store.ts';
import { resolveComponentConflict } from '../../lib/sync/conflicts.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { syncComponents } from '../../lib/sync/sync-pass.ts';
import { withCloud } from '../../stand-ins/cloud/cloud.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { freshHome, freshProject } from './project.ts';

/** A control plane with its cloud, without any project yet. It stops after the test. */
export async function freshCloud(): Promise<CloudServer> {
  const cloud = withCloud();
  await cloud.plane.start();
  onTestFinished(() => cloud.plane.stop());
  return cloud;
}

/** The open project of a designer who is signed in, linked with its project in the cloud. */
export async function openCloudProject(files: Record<string, string | object> = {}) {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const folder = await freshProject({
    'corvalen.yml': `cloud: { project: ${project.uuid} }`,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    ...files,
  });
  const corvalenSessionToken = cloud.openStudio('Mira Okafor');
  await writeSettings({ controlPlaneUrl: cloud.address, projectRoot: folder.root, corvalenSessionToken });
  return { cloud, project, folder };
}

/** A copy of a cloud project on a folder of its own. Needs a home of the test's own. */
export async function freshCopy(
  cloud: CloudServer,
  project: CloudProject,
  files: Record<string, string | object> = {},
  person = 'Mira Okafor',
) {
  const folder = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    ...files,
  });
  const token = cloud.openStudio(person);
  const config = { controlPlaneUrl: cloud.address, token, projectKey: project.uuid as string };
  return {
    folder,
    token,
    config,
    sync: async () => syncComponents(await openCopy(folder.root, config)),
    resolve: async (conflict: ComponentConflict, resolution: 'mine' | 'theirs') => {
      const { currentVersion: version, currentManifest: manifest, currentSpecSha: specSha } = conflict.conflict;
      const { name, platform } = conflict;
      const decision = { name, platform, version, manifest, specSha, resolution };
      return resolveComponentConflict(await openCopy(folder.root, config), decision);
    },
  };
}

/** Two designers' copies that have begun with the same files. */
export async function freshCopies(cloud: CloudServer, project: CloudProject, files: Record<string, string | object>) {
  const mira = await freshCopy(cloud, project, files);
  await mira.sync();
  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await noor.sync();
  return [mira, noor] as const;
}
