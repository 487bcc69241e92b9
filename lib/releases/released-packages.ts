import { accountAccess } from '../account/control-plane.ts';
import { knownCloudProject } from '../cloud/folder-project.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { listDeployments, listDistributions, listDistributionTargets } from '../cloud/releases.ts';
import { notedPackages } from '../guidance/consumer-guidance.ts';
import type { ReleasedPackages } from '../guidance/released-packages.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';

/** What product teams can install already. Undefined where the cloud can't be asked. */
export async function findReleasedPackages(projectRoot: string): Promise<ReleasedPackages | undefined> {
  try {
    const access = await accountAccess('');
    const project = await knownCloudProject(projectRoot, access);
    return project?.key ? await askForPackages(projectRoot, { ...access, projectKey: project.key }) : undefined;
  } catch {
    return undefined;
  }
}

async function askForPackages(projectRoot: string, config: TransportConfig): Promise<ReleasedPackages> {
  const [targets, built, deployments, { id: active }, noted] = await Promise.all([
    listDistributionTargets(config),
    listDistributions(config),
    listDeployments(config),
    getActivePlatformContext(projectRoot),
    notedPackages(projectRoot),
  ]);
  // A target without a platform is built for the one that was active then. By now, or for a teammate, it may be another.
  const builtFor = (name: string) => Object.keys(noted).find((id) => noted[id]?.packageName === name) ?? active;
  const ids = new Set<unknown>([
    ...built.filter(({ status }) => status === 'published').map(({ target }) => target.id),
    ...deployments
      .filter(({ status }) => status === 'succeeded')
      .flatMap(({ builds }) => builds.map((one) => one.target_id)),
  ]);
  const released = targets.flatMap(({ id, kind, packageName, registryUrl, platform }) =>
    kind === 'npm' && packageName !== null && ids.has(id)
      ? [[platform || builtFor(packageName), { packageName, registryUrl }] as const]
      : [],
  );
  // Of several for one platform, the first.
  return Object.fromEntries(released.reverse());
}
