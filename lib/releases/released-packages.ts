/*
 * Finds the npm packages of a project that can be installed already, by platform, with their
 * newest listed version and its components where these are known. The cloud's targets, builds and
 * releases are joined by target id and version, then compared with what the project has noted. A
 * release is loaded only where the note no longer matches, which spares a request for each
 * unchanged package.
 */
import type { Release } from '../../common/releases/releases.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord, isSameValue } from '../../common/values/records.ts';
import { accountAccess } from '../account/control-plane.ts';
import { knownCloudProject } from '../cloud/folder-project.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import {
  getRelease,
  listDeployments,
  listDistributions,
  listDistributionTargets,
  listReleases,
} from '../cloud/releases.ts';
import { notedPackages } from '../guidance/consumer-guidance.ts';
import type { ReleasedPackage, ReleasedPackages } from '../guidance/released-packages.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { holdingsOf } from '../sync/unit-components.ts';
import { renderingForPlatform } from './release-overlay.ts';

/**
 * The id is compared strictly with a target's number, so an id of another type matches no target.
 */
interface BuiltPackage {
  targetId: unknown;
  /** Null where the cloud doesn't say. */
  version: string | null;
}

/** All that can be installed, whoever has built them, here or in the cloud. */
export async function builtPackages(config: TransportConfig): Promise<BuiltPackage[]> {
  const [distributions, deployments] = await Promise.all([listDistributions(config), listDeployments(config)]);
  // A distribution's published version goes before that of its release. A deployment gives one
  // entry for each of its builds, all with the deployment's release version.
  return [
    ...distributions
      .filter(({ status }) => status === 'published')
      .map(({ target, publishedVersion, release }) => {
        return { targetId: target.id, version: publishedVersion ?? versionOf(release) };
      }),
    ...deployments
      .filter(({ status }) => status === 'succeeded')
      .flatMap(({ builds, release }) =>
        builds.map((one) => ({ targetId: one.target_id, version: versionOf(release) })),
      ),
  ];
}

/** A build names its release, or has a record of it. */
const versionOf = (release: unknown) => filledText(isRecord(release) ? release.version : release);

/**
 * The order is that of the releases, not of the builds: with releases 3.0.0, 2.0.0, 1.0.0 and
 * builds of 1.0.0 and 3.0.0, the answer is 3.0.0, 1.0.0. Repeated builds count once, and a null
 * version or one that isn't among the releases drops out.
 */
export function versionsFor(targetId: number, built: readonly BuiltPackage[], releases: readonly Release[]): string[] {
  const own = new Set(built.filter((one) => one.targetId === targetId).map(({ version }) => version));
  return releases.map(({ version }) => version).filter((version) => own.has(version));
}

/** What product teams can install already. Undefined where the cloud can't be asked. */
export async function findReleasedPackages(projectRoot: string): Promise<ReleasedPackages | undefined> {
  try {
    const access = await accountAccess('');
    const project = await knownCloudProject(projectRoot, access);
    // The await has to stay inside the try: without it, a failed request would reject the caller's
    // promise instead of giving undefined.
    return project?.key ? await askForPackages(projectRoot, { ...access, projectKey: project.key }) : undefined;
  } catch {
    return undefined;
  }
}

async function askForPackages(projectRoot: string, config: TransportConfig): Promise<ReleasedPackages> {
  // One failure among these rejects them all, and the caller then answers undefined rather than a
  // partial list.
  const [targets, built, releases, { id: active }, noted] = await Promise.all([
    listDistributionTargets(config),
    builtPackages(config),
    listReleases(config),
    getActivePlatformContext(projectRoot),
    notedPackages(projectRoot),
  ]);
  // A target without a platform is built for the one that was active then. By now, or for a teammate, it may be another.
  const builtFor = (name: string) => Object.keys(noted).find((id) => noted[id]?.packageName === name) ?? active;
  // Yields one pair or none for each target. The pairs are reversed further down because
  // Object.fromEntries keeps the last of equal keys.
  const released = targets.flatMap(({ id, kind, packageName, registryUrl, platform }) => {
    if (kind !== 'npm' || packageName === null || !built.some(({ targetId }) => targetId === id)) return [];
    // A package whose builds match no listed release is still reported, only without a version.
    const [version] = versionsFor(id, built, releases);
    return [[platform || builtFor(packageName), { packageName, registryUrl, ...(version && { version }) }] as const];
  });
  const withComponents = async ([platform, found]: [string, ReleasedPackage]) => {
    // Takes off the two members that a found package doesn't have at this point, so that the rest
    // can be compared.
    const { firstPage: _, components: __, ...known } = noted[platform] ?? {};
    if (isSameValue(known, found)) return [platform, noted[platform]];
    // Without a version there is no release to look into, and components are left out.
    const components = found.version && (await componentsIn(projectRoot, config, found.version, platform));
    return [platform, { ...found, ...(components && { components }) }];
  };
  // Of several for one platform, the first.
  const first: ReleasedPackages = Object.fromEntries(released.reverse());
  return Object.fromEntries(await Promise.all(Object.entries(first).map(withComponents)));
}

async function componentsIn(
  projectRoot: string,
  config: TransportConfig,
  version: string,
  platform: string,
): Promise<string[]> {
  const { manifest } = (await getRelease(config, version)).release;
  // Throws when the release was cut for other named platforms only, which ends the whole search
  // with undefined.
  const units = renderingForPlatform(manifest, platform, version);
  return [...(await holdingsOf(projectRoot, { [platform]: units })).components.keys()];
}
