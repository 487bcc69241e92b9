/** What a build in the cloud says to the control plane, which has given it the token of one job. */

import type { ReleaseManifest } from '../common/releases/releases.ts';
import type { SnapshotManifest } from '../common/sync/snapshots.ts';
import { filledText } from '../common/text/filled-text.ts';
import { fieldsOf, isRecord, recordsOf } from '../common/values/records.ts';
import { type ControlPlaneAccess, requestControlPlane } from '../lib/account/control-plane.ts';
import { type BlobRef, type BlobUpload, isSuccess, receiveBytes, sendBytes } from '../lib/cloud/blobs.ts';
import { toReleaseManifest } from '../lib/cloud/releases.ts';
import { blobSha, type Content, contentFrom } from '../lib/files/content.ts';
import type { BundleFile } from '../lib/releases/storybook-bundle.ts';

/**
 * Counted in characters of the string, not in bytes, like the other two limits: they go to
 * `slice`.
 */
const MAX_LOG = 200_000;
const MAX_REASON = 2000;
const MAX_QUOTE = 500;
/** The list of a project's files is a megabyte long, and the server may have to put it together. */
const TIME_LIMIT_MS = 120_000;

/**
 * The inputs reply in the shape the build uses; `toInputs` makes it from the server's own field
 * names.
 */
export interface BuildJobInputs {
  buildId: string | number;
  isDistribution: boolean;
  target: { id: number; kind: 'npm' | 'artifact_only'; packageName: string | null; platform: string } | null;
  /** Empty for the checkout's active one. */
  platform: string;
  release: { version: string; manifest: ReleaseManifest };
  checkout: SnapshotManifest;
}

export type BuildJob = ReturnType<typeof buildJobClient>;

/**
 * Holds the token of one job for as long as it runs. `ask` and `blob` turn a failed status into a
 * thrown Error, so a caller of these methods handles failures as rejections and doesn't look at
 * statuses.
 */
export function buildJobClient(access: ControlPlaneAccess) {
  const ask = async (route: string, body?: unknown) => {
    // Without a body the key is left out altogether: `ask('inputs')` hands over nothing but the
    // time limit.
    const request = { timeLimit: TIME_LIMIT_MS, ...(body !== undefined && { body }) };
    const reply = await requestControlPlane(access, `/api/build-job/${route}`, request);
    if (reply.ok) return reply.fields;
    // This message can become the reason given to `fail`, so it quotes just the first 500
    // characters of the reply.
    throw new Error(`build-job ${route} failed (${reply.status}): ${reply.text.slice(0, MAX_QUOTE)}`);
  };
  const blob = async (sha: string): Promise<Buffer> => {
    // Encoded, so that a slash in the name can't turn it into another route.
    const { status, bytes } = await receiveBytes(access, `/api/build-job/blobs/${encodeURIComponent(sha)}`);
    if (!isSuccess(status)) throw new Error(`Could not download blob ${sha} (${status})`);
    return bytes;
  };
  return {
    inputs: async () => toInputs(await ask('inputs')),
    /** Any bytes, which the caller compares with what they have to be. */
    blob,
    content: async (sha: string): Promise<Content> => {
      const bytes = await blob(sha);
      // Files that go straight into the project come through here, so bytes that don't hash to
      // their name end the build instead of being written.
      if (blobSha(bytes) !== sha) throw new Error(`Blob ${sha} arrived with other content.`);
      return contentFrom(bytes);
    },
    prepareBlobs: async (blobs: readonly BlobRef[]) =>
      listOf<BlobUpload>((await ask('blobs/prepare', { blobs })).uploads),
    put: async (address: string, bytes: Uint8Array) => {
      const status = await sendBytes(access, address, bytes);
      if (!isSuccess(status)) throw new Error(`Upload failed (${status})`);
    },
    completeDistribution: async (artifacts: Record<string, string>, publishedPackage: string | null, log: string) => {
      const body = { artifact_blobs: artifacts, published_package: publishedPackage, log: endOf(log) };
      await ask('distribution/complete', body);
    },
    /** Answers where the files go that the server lacks. */
    startStorybook: async (brand: string, files: readonly BundleFile[]) => {
      // `absPath` stays here: the server learns a file's name, hash and size, and the build finds
      // the place on disk again by `path`.
      const named = files.map(({ path, sha256, size }) => ({ path, sha256, size }));
      return listOf<{ path: string; url: string }>((await ask('storybook/start', { brand, files: named })).uploads);
    },
    finalizeStorybook: async (log: string) => void (await ask('storybook/finalize', { log: endOf(log) })),
    fail: async (reason: string, log: string) =>
      void (await ask('fail', { reason: reason.slice(0, MAX_REASON), log: endOf(log) })),
  };
}

/**
 * A log that is shorter than the limit comes back whole.
 */
const endOf = (log: string) => log.slice(-MAX_LOG);
const listOf = <Entry>(sent: unknown) => recordsOf(sent) as Entry[];

/**
 * Fills gaps instead of refusing them: a target that isn't a record becomes null, a kind other
 * than 'npm' becomes 'artifact_only', and a missing platform becomes ''. So `{ id: '7', kind:
 * 'zip' }` gives id 7, 'artifact_only', and '' for the platform. Whether a null target is an error
 * is decided later, by the distribution build.
 */
function toInputs({ build, target, platform, release, checkout }: Record<string, unknown>): BuildJobInputs {
  const { id, kind } = fieldsOf(build);
  const { version, manifest } = fieldsOf(release);
  return {
    buildId: id as BuildJobInputs['buildId'],
    isDistribution: kind === 'distribution',
    target: isRecord(target)
      ? {
          id: Number(target.id),
          kind: target.kind === 'npm' ? 'npm' : 'artifact_only',
          packageName: filledText(target.package_name),
          platform: filledText(target.platform) ?? '',
        }
      : null,
    platform: filledText(platform) ?? '',
    release: { version: String(version ?? ''), manifest: toReleaseManifest(manifest) },
    checkout: fieldsOf(checkout) as SnapshotManifest,
  };
}
