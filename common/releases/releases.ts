/** Versions of a design system that never change, and the packages that are made of them. */

export interface Release {
  /** Unique in the project; it names the release. */
  version: string;
  name?: string;
  /** The cloud branch that it was cut from. */
  branch: string;
  changelog?: string;
  author?: string;
  /** As the server writes it. */
  createdAt: string;
  /** How many components it holds. Null where nobody has counted them. */
  components: number | null;
}

/** What a release holds. */
export interface ReleaseManifest {
  /** By brand, layer and the token's path. An overlay's layer bears its mode: "semantic@dark". */
  tokens: Record<string, Record<string, Record<string, unknown>>>;
  /** By the units' names, as releases were cut before platforms had names. */
  components: ReleasedUnits;
  /** By platform. The empty key is the history from before platforms had names. */
  renderings?: Record<string, ReleasedUnits>;
  blobs: unknown[];
  cursor: number;
}

/** By the units' names, and of each the digests of its files. */
export type ReleasedUnits = Record<string, { manifest: Record<string, string> }>;

/** What has changed since another release. */
export interface ReleaseDiff {
  components: ComponentChange[];
  /** Folders that have changed, but no component in them. */
  shared?: string[];
  /** One entry for each token that has changed. */
  tokens: unknown[];
}

export interface ComponentChange {
  name: string;
  kind: 'added' | 'changed' | 'removed';
  /** The version before; absent for an added one, and for those that have a common version. */
  from?: number;
  /** The version now; absent for a removed one, and for those that have a common version. */
  to?: number;
}

export interface ReleaseSuggestion {
  suggestedVersion: string;
  suggestedChangelog: string;
  /** Null before the first release. */
  previousVersion: string | null;
  /** Against the previous release, or against nothing. */
  diff: ReleaseDiff;
  /** Why no package could be built, in sentences. Only told where the files of the shared copy are here. */
  missingImports?: string[];
  /** Which components packages will come without, since they can't be told apart, in sentences. */
  sharedNames?: string[];
}

/** Where a project's packages go. */
export interface DistributionTarget {
  id: number;
  kind: 'npm' | 'artifact_only';
  packageName: string | null;
  registryUrl: string | null;
  /** The platform whose library is built for the target; empty when the server names none. */
  platform: string;
  /** Why no package can be made of that library. */
  problem?: string | null;
  /** The versions that product teams can install, the newest first. */
  installable?: string[];
}

/** One build of a release for a target. */
export interface Distribution {
  id: number | string;
  release: unknown;
  target: Pick<DistributionTarget, 'id' | 'kind' | 'packageName'>;
  status: 'building' | 'published' | 'failed';
  /** The digest of each artifact, by its file name. */
  artifactBlobs: Record<string, string>;
  publishedVersion: string | null;
  log: string | null;
  createdAt: string;
}

/** How a build on this machine has ended. */
export type DistributionResult =
  | {
      ok: true;
      distributionId: number | string;
      artifacts: string[];
      /** What its users would miss. */
      remark?: string;
    }
  | {
      ok: false;
      /** Null when the server knows of no build. */
      distributionId: number | string | null;
      log: string;
      /** The platform whose library has to get its packages before anything can be built. */
      lacksPackages?: string;
    };

const LACKS = 'The package comes without ';

/** Said of components that a release has and its package doesn't, also for names that several have. */
export function lackingSentence(components: readonly string[], names: readonly string[] = []): string {
  const reasons = [
    [components, 'no index.ts exports them. A developer can add that for the next version.'],
    [names, 'more than one component is called so. Rename the others for the next version.'],
  ] as const;
  const given = reasons.flatMap(([lacking, reason]) => (lacking.length > 0 ? `${lacking.join(', ')}: ${reason}` : []));
  return LACKS + given.join(' It also comes without ');
}

/** The same, found again in the log of a build in the cloud. */
export const lackingIn = (log: string): string | undefined =>
  log.split('\n').findLast((line) => line.startsWith(LACKS));

/** The server's own record of what it builds in the cloud, as it writes it. */
export interface Deployment {
  id: number | string;
  release?: unknown;
  status: 'queued' | 'running' | 'succeeded' | 'failed';
  builds: { log?: string | null; failure_reason?: string | null; target_id?: number }[];
}
