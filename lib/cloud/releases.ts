/** A project's releases, the targets that packages go to, and the builds of both. */
import type {
  Deployment,
  Distribution,
  DistributionTarget,
  Release,
  ReleaseDiff,
  ReleaseManifest,
  ReleaseSuggestion,
} from '../../common/releases/releases.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, filterMembers, isRecord, recordsOf } from '../../common/values/records.ts';
import { LONG_ANSWER_MS, listIn, unreadable } from './answers.ts';
import { askProject, projectPath, type TransportConfig } from './project-requests.ts';

/**
 * Members as the server sent them: snake case names and unchecked values.
 */
type Fields = Record<string, unknown>;
/**
 * What cutRelease and getRelease answer; listReleases gives releases without their manifest.
 */
export type ReleaseContent = Release & { manifest: ReleaseManifest };

export async function listReleases(config: TransportConfig): Promise<Release[]> {
  const failure = 'Listing releases failed';
  // The path is the project's, not a branch's, as for all requests here: a configured branch has
  // no influence on them.
  const { releases } = await askProject(config, projectPath(config, 'releases'), { failure });
  return listed(releases, failure).map(toRelease);
}

/**
 * Tolerates a reply with members missing: the texts become empty and previousVersion null, which
 * is also what a project without a release gets.
 */
export async function getReleaseSuggestion(config: TransportConfig): Promise<ReleaseSuggestion> {
  const failure = 'Fetching the release suggestion failed';
  const fields = await askProject(config, projectPath(config, 'releases', 'suggestion'), { failure });
  return {
    suggestedVersion: filledText(fields.suggested_version) ?? '',
    suggestedChangelog: filledText(fields.suggested_changelog) ?? '',
    previousVersion: filledText(fields.previous_version),
    diff: toDiff(fields.diff),
  };
}

export async function cutRelease(
  config: TransportConfig,
  release: { version: string; name?: string | undefined; changelog?: string | undefined },
): Promise<ReleaseContent> {
  const failure = 'Cutting the release failed';
  // The one request here that sets its own time limit. The release goes out as the caller gave it.
  const question = { body: release, failure, timeLimit: LONG_ANSWER_MS };
  const fields = await askProject(config, projectPath(config, 'releases'), question);
  // A reply without the release fails, but a release without a manifest gets an empty one.
  return withContent(answered(fields.release, failure));
}

export async function getRelease(
  config: TransportConfig,
  version: string,
): Promise<{ release: ReleaseContent; diff: ReleaseDiff; previousVersion: string | null }> {
  const failure = `Fetching release ${version} failed`;
  // The version is encoded as one path segment: "1.0.0-spring sale" is asked for as
  // 1.0.0-spring%20sale. A version of "." or ".." throws before anything is sent.
  const fields = await askProject(config, projectPath(config, 'releases', version), { failure });
  return {
    release: withContent(answered(fields.release, failure)),
    diff: toDiff(fields.diff),
    previousVersion: filledText(fields.previous_version),
  };
}

export async function listDistributionTargets(config: TransportConfig): Promise<DistributionTarget[]> {
  const failure = 'Listing distribution targets failed';
  const { targets } = await askProject(config, projectPath(config, 'distribution-targets'), { failure });
  // toTarget reads the part that a distribution's target has too; the registry and platform are
  // added only here. A missing platform becomes '', which startDistribution can take as it is.
  return listed(targets, failure).map((target) => ({
    ...toTarget(target),
    registryUrl: filledText(target.registry_url),
    platform: filledText(target.platform) ?? '',
  }));
}

export async function listDistributions(config: TransportConfig): Promise<Distribution[]> {
  const failure = 'Listing distributions failed';
  const { distributions } = await askProject(config, projectPath(config, 'distributions'), { failure });
  return listed(distributions, failure).map(toDistribution);
}

/**
 * Tells the server that a package is being built here. It then waits for `completeDistribution` or `failDistribution`.
 */
export async function startDistribution(
  config: TransportConfig,
  version: string,
  targetId: number,
  platform = '',
): Promise<Distribution> {
  const failure = 'Starting the distribution failed';
  // Spreading an empty platform adds no member: target 7 gives { target_id: 7 }, and with "react"
  // it is { target_id: 7, platform: "react" }.
  const body = { target_id: targetId, ...(platform && { platform }) };
  const path = projectPath(config, 'releases', version, 'distributions');
  const { distribution } = await askProject(config, path, { body, failure });
  return toDistribution(answered(distribution, failure));
}

/**
 * Ends a build that startDistribution began, whose answer holds the id. Only digests are sent
 * here, not the artifacts themselves.
 */
export async function completeDistribution(
  config: TransportConfig,
  id: number | string,
  {
    artifactBlobs,
    publishedVersion,
    publishedPackage,
  }: {
    /** The digest of each artifact, by its file name. */
    artifactBlobs: Record<string, string>;
    publishedVersion?: string | undefined;
    /** What an application imports: the server can't read it out of the archive. */
    publishedPackage?: string | null | undefined;
  },
): Promise<Distribution> {
  const failure = 'Completing the distribution failed';
  // An undefined version disappears when the body is written as JSON. A null would not, so the
  // package is spread in only when it has a name.
  const body = {
    artifact_blobs: artifactBlobs,
    published_version: publishedVersion,
    ...(publishedPackage && { published_package: publishedPackage }),
  };
  const path = projectPath(config, 'distributions', id, 'complete');
  const { distribution } = await askProject(config, path, { body, failure });
  return toDistribution(answered(distribution, failure));
}

/**
 * The other way to end a started build, with a log in place of artifacts. It resolves once the
 * server has answered with the distribution, so a fulfilled promise says that the report arrived,
 * not that the build worked.
 */
export async function failDistribution(
  config: TransportConfig,
  id: number | string,
  log: string,
): Promise<Distribution> {
  // Names the failure of this report, not that of the build.
  const failure = 'Failing the distribution failed';
  const path = projectPath(config, 'distributions', id, 'fail');
  const { distribution } = await askProject(config, path, { body: { log }, failure });
  return toDistribution(answered(distribution, failure));
}

/** Has the cloud build a release for the targets, and its Storybook as well when that is asked for. */
export async function deployRelease(
  config: TransportConfig,
  version: string,
  targetIds: readonly number[],
  storybook = false,
): Promise<Deployment> {
  const failure = `Deploying ${version} failed`;
  const path = projectPath(config, 'releases', version, 'deployments');
  // Both members are always sent, so the server sees an explicit false when no Storybook is
  // wanted.
  const body = { target_ids: targetIds, storybook };
  const { deployment } = await askProject(config, path, { body, failure });
  return toDeployment(answered(deployment, failure));
}

/** The newest first. */
export async function listDeployments(config: TransportConfig): Promise<Deployment[]> {
  const failure = 'Listing deployments failed';
  // The order is the server's; nothing is sorted here.
  const { deployments } = await askProject(config, projectPath(config, 'deployments'), { failure });
  return listed(deployments, failure).map(toDeployment);
}

/**
 * For replies that hold a list. A value that is none fails with the given failure, as in "Listing
 * releases failed: the cloud sent no list."
 */
const listed = (value: unknown, failure: string) => recordsOf(listIn(value, failure));

/**
 * For replies that hold a single record. Without this check the converters below would turn a
 * missing record into one made of defaults, such as a release with the version ''.
 */
function answered(value: unknown, failure: string): Fields {
  if (isRecord(value)) return value;
  throw unreadable(failure);
}

function toRelease(sent: Fields): Release {
  // These three are left out of the release when they have no text, so readers find them undefined
  // and never null.
  const optional = {
    name: filledText(sent.name),
    changelog: filledText(sent.changelog),
    author: filledText(sent.author),
  };
  // A version sent as the number 2 becomes "2". A count that is missing or no number gives NaN,
  // which || turns into 0.
  return {
    version: String(sent.version ?? ''),
    branch: filledText(sent.branch) ?? '',
    ...filterMembers(optional, (text) => text !== null),
    createdAt: filledText(sent.created_at) ?? '',
    components: Number(sent.components) || 0,
  };
}

const withContent = (sent: Fields): ReleaseContent => ({
  ...toRelease(sent),
  manifest: toReleaseManifest(sent.manifest),
});

/**
 * Takes whatever was sent, even undefined, which gives { tokens: {}, components: {}, blobs: [],
 * cursor: 0 }. Only the containers are checked; what is inside them is passed on as the server
 * wrote it.
 */
export function toReleaseManifest(sent: unknown): ReleaseManifest {
  // Of these five, renderings alone stays absent when it is missing or null, so that a manifest
  // without renderings can be told from one whose renderings are empty.
  const { tokens, components, renderings, blobs, cursor } = fieldsOf(sent);
  // Some servers write a record without members as an empty list.
  return {
    tokens: fieldsOf(tokens) as ReleaseManifest['tokens'],
    components: fieldsOf(components) as ReleaseManifest['components'],
    ...(renderings != null && { renderings: fieldsOf(renderings) as NonNullable<ReleaseManifest['renderings']> }),
    blobs: Array.isArray(blobs) ? blobs : [],
    cursor: Number(cursor) || 0,
  };
}

/**
 * The casts check nothing: the members of each entry, such as its kind or its from and to, are
 * those the server sent.
 */
function toDiff(sent: unknown): ReleaseDiff {
  const { components, tokens } = fieldsOf(sent);
  return {
    components: recordsOf(components) as unknown as ReleaseDiff['components'],
    tokens: Array.isArray(tokens) ? tokens : [],
  };
}

function toTarget({ id, kind, package_name: packageName }: Fields): Distribution['target'] {
  // Every kind but "npm" counts as "artifact_only", including one that isn't known here. An id
  // sent as "7" becomes the number 7.
  return { id: Number(id), kind: kind === 'npm' ? 'npm' : 'artifact_only', packageName: filledText(packageName) };
}

function toDistribution(sent: Fields): Distribution {
  // The id, release and status are passed on as sent. The id may thus be a number or a string, and
  // completeDistribution and failDistribution take either.
  return {
    id: sent.id as Distribution['id'],
    release: sent.release,
    target: toTarget(fieldsOf(sent.target)),
    status: sent.status as Distribution['status'],
    artifactBlobs: fieldsOf(sent.artifact_blobs) as Record<string, string>,
    publishedVersion: filledText(sent.published_version),
    log: filledText(sent.log),
    createdAt: filledText(sent.created_at) ?? '',
  };
}

/** Reads a deployment; members that aren't known here travel along. */
function toDeployment(sent: Fields): Deployment {
  // The builds come after the spread, so that the checked list replaces the one that was sent. The
  // other members keep the server's own names.
  return { ...sent, builds: recordsOf(sent.builds) } as unknown as Deployment;
}
