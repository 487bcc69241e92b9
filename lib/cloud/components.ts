/**
 * The versions of a project's units in the cloud, by branch and platform. A unit's files are never merged there: a push
 * on top of an older version is answered with the one that the cloud holds by now.
 */
import type {
  ComponentDetail,
  ComponentHistoryEntry,
  ComponentVersionDetail,
  Manifest,
  PushOutcome,
  RevertOutcome,
  ServerHead,
} from '../../common/sync/components.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord, mapMembers, recordsOf } from '../../common/values/records.ts';
import { type ControlPlaneReply, requestControlPlane } from '../account/control-plane.ts';
import { type Content, isBlobSha } from '../files/content.ts';
import { listIn, manifestIn, toManifest, wholeNumber } from './answers.ts';
import { type BlobRef, type BlobUpload, downloadBlob, prepareBlobs, uploadBlob } from './blobs.ts';
import {
  askProject,
  branchPath,
  platformQuery,
  projectIdOf,
  type TransportConfig,
  transportError,
} from './project-requests.ts';

export interface RemoteComponent {
  name: string;
  /** The version of the head on this branch and platform. */
  version: number;
  manifest: Manifest;
  specSha: string | null;
}

export interface ComponentListing {
  components: RemoteComponent[];
  /** The units whose head can't be read. They are in the cloud all the same. */
  unreadable: string[];
  /** The project that answered; older servers name none. */
  projectId: string | undefined;
  multiPlatform: boolean;
}

export interface VersionPush {
  /** What the files are based on; 0 for a unit that was never in step with the cloud. */
  parentVersion: number;
  specSha: string | null;
  manifest: Manifest;
  /** Everything that the version needs, its spec included, each content once. */
  blobs: BlobRef[];
  summary?: string | undefined;
  /** The version of another branch that was merged into this one. */
  lineageParent?: number | undefined;
}

export async function listComponentsWithProject(config: TransportConfig): Promise<ComponentListing> {
  const failure = 'Listing components failed';
  const path = branchPath(config, 'components') + platformQuery(config);
  const fields = await askProject(config, path, { failure, hidesReason: true });
  const listed = listIn(fields.components, failure).map((sent) => ({ sent, component: toComponent(sent) }));
  return {
    components: listed.flatMap(({ component }) => component ?? []),
    unreadable: listed.filter(({ component }) => !component).map(({ sent }) => String(isRecord(sent) && sent.name)),
    projectId: projectIdOf(fields),
    multiPlatform: fields.multi_platform === true,
  };
}

export async function fetchComponentDetail(config: TransportConfig, name: string): Promise<ComponentDetail> {
  const failure = 'Loading component history failed';
  const path = branchPath(config, 'components', name) + platformQuery(config);
  const fields = await askProject(config, path, { failure });
  return {
    name,
    version: wholeNumber(fields.version, failure),
    manifest: toManifest(fields.manifest, failure),
    specSha: filledText(fields.spec_sha),
    history: recordsOf(fields.history).map((entry) => toHistoryEntry(entry, failure)),
  };
}

export async function fetchComponentVersion(
  config: TransportConfig,
  name: string,
  version: number,
): Promise<ComponentVersionDetail> {
  const failure = 'Loading component version failed';
  const path = branchPath(config, 'components', name, 'versions', version) + platformQuery(config);
  const fields = await askProject(config, path, { failure });
  return {
    ...toHistoryEntry(fields, failure),
    name,
    manifest: toManifest(fields.manifest, failure),
    headVersion: wholeNumber(fields.head_version, failure),
  };
}

/** Makes an older version's content the new head, unless the head has moved since the history was read. */
export async function revertComponentVersion(
  config: TransportConfig,
  name: string,
  version: number,
  expectedHead: number,
): Promise<RevertOutcome> {
  const failure = 'Restoring component version failed';
  const path = branchPath(config, 'components', name, 'versions', version, 'revert') + platformQuery(config);
  const reply = await requestControlPlane(config, path, { body: { expected_head: expectedHead } });
  const { fields } = reply;
  if (reply.status !== 201) return { ok: false, conflict: staleHead(reply, failure, fields.error === 'stale_parent') };
  return {
    ok: true,
    version: wholeNumber(fields.version, failure),
    revertedFrom: wholeNumber(fields.reverted_from, failure),
  };
}

export async function pushComponentVersion(
  config: TransportConfig,
  name: string,
  { parentVersion, specSha, manifest, blobs, summary, lineageParent }: VersionPush,
): Promise<PushOutcome> {
  const failure = 'Pushing component version failed';
  const path = branchPath(config, 'components', name, 'versions') + platformQuery(config);
  const body = {
    parent_version: parentVersion,
    spec_sha: specSha,
    manifest,
    blobs,
    summary,
    lineage_parent: lineageParent,
  };
  const reply = await requestControlPlane(config, path, { body });
  if (reply.status !== 201) return { ok: false, conflict: staleHead(reply, failure) };
  return { ok: true, version: wholeNumber(reply.fields.version, failure), bump: filledText(reply.fields.bump) };
}

/** What a sync needs of one branch and platform. */
export interface ComponentTransport {
  list(): Promise<ComponentListing>;
  /** A unit with the versions that it had. */
  detail(name: string): Promise<ComponentDetail>;
  version(name: string, version: number): Promise<ComponentVersionDetail>;
  download(sha: string): Promise<Content>;
  prepare(blobs: readonly BlobRef[]): Promise<BlobUpload[]>;
  upload(address: string, bytes: Uint8Array): Promise<void>;
  pushVersion(name: string, push: VersionPush): Promise<PushOutcome>;
}

/** `onProject` hears which project answers each listing, and may end the work by failing. */
export function makeComponentTransport(
  config: TransportConfig,
  onProject: (projectId: string | undefined) => void = () => {},
): ComponentTransport {
  return {
    list: async () => {
      const listing = await listComponentsWithProject(config);
      onProject(listing.projectId);
      return listing;
    },
    detail: (name) => fetchComponentDetail(config, name),
    version: (name, version) => fetchComponentVersion(config, name, version),
    download: (sha) => downloadBlob(config, sha),
    prepare: (blobs) => prepareBlobs(config, blobs),
    upload: (address, bytes) => uploadBlob(config, address, bytes),
    pushVersion: (name, push) => pushComponentVersion(config, name, push),
  };
}

/** What the files of a version hold, each content fetched once. Writes nothing. */
export async function fetchComponentFiles(
  manifest: Manifest,
  { download }: Pick<ComponentTransport, 'download'>,
): Promise<Record<string, Content>> {
  const contents = new Map<string, Content>();
  for (const sha of Object.values(manifest)) if (!contents.has(sha)) contents.set(sha, await download(sha));
  return mapMembers(manifest, (sha) => contents.get(sha) as Content);
}

/** The head that made a write stale. Every other refusal fails. */
function staleHead(reply: ControlPlaneReply, failure: string, isStale = true): ServerHead {
  const refusal = transportError(reply, failure);
  if (reply.status !== 409) throw refusal;
  const { current_version: version, current_manifest: manifest, current_spec_sha: specSha } = reply.fields;
  const files = isRecord(manifest) && manifestIn(manifest);
  // Only the sentence: this is no refusal that anybody decides by.
  if (!isStale || !Number.isFinite(version) || !files) throw new Error(refusal.message);
  return { currentVersion: Number(version), currentManifest: files, currentSpecSha: filledText(specSha) };
}

function toComponent(sent: unknown): RemoteComponent | null {
  if (!isRecord(sent)) return null;
  const { name, version, manifest = {}, spec_sha: specSha = null } = sent;
  const files = manifestIn(manifest);
  const isReadable = filledText(name) && Number.isInteger(version) && (specSha === null || isBlobSha(specSha));
  if (!isReadable || !files) return null;
  return { name: String(name), version: Number(version), manifest: files, specSha: filledText(specSha) };
}

function toHistoryEntry(sent: Record<string, unknown>, failure: string): ComponentHistoryEntry {
  return {
    version: wholeNumber(sent.version, failure),
    parentVersion: wholeNumber(sent.parent_version ?? 0, failure),
    summary: filledText(sent.summary),
    specSha: filledText(sent.spec_sha),
    bump: filledText(sent.bump),
    author: filledText(sent.author),
    createdAt: filledText(sent.created_at) ?? '',
  };
}
