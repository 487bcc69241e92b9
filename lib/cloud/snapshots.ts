import type { SnapshotManifest } from '../../common/sync/snapshots.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { LONG_ANSWER_MS } from './answers.ts';
import { type BlobRef, downloadUnchecked } from './blobs.ts';
import { askProject, projectPath, type TransportConfig } from './project-requests.ts';

/** The latest one, as it was published: nothing of it is checked yet. */
export async function fetchProjectSnapshot(
  config: TransportConfig,
): Promise<{ manifest: SnapshotManifest; project: { uuid: string | null; slug: string | null } }> {
  const failure = 'Downloading cloud project failed';
  const request = { failure, timeLimit: LONG_ANSWER_MS };
  const { manifest, project } = await askProject(config, projectPath(config, 'checkout'), request);
  // The page of a proxy is no list.
  if (!isRecord(manifest)) throw new Error(`${failure}: the cloud sent no list of files.`);
  const { uuid, slug } = fieldsOf(project);
  return {
    manifest: manifest as unknown as SnapshotManifest,
    project: { uuid: filledText(uuid), slug: filledText(slug) },
  };
}

/** Whether the bytes are the right ones is for the caller to say, who knows their file. */
export function downloadSnapshotBlob(config: TransportConfig, sha: string): Promise<Buffer> {
  return downloadUnchecked(config, sha, 'Downloading project file failed');
}

/** All of its contents have to be in the cloud by then. */
export async function publishProjectSnapshot(
  config: TransportConfig,
  manifest: SnapshotManifest,
): Promise<{ files: number; updatedAt: string | null }> {
  const request = {
    method: 'PUT' as const,
    body: { branch: 'main', manifest, blobs: blobsOf(manifest) },
    failure: 'Publishing cloud project failed',
    timeLimit: LONG_ANSWER_MS,
  };
  const { files, updated_at } = await askProject(config, projectPath(config, 'checkout'), request);
  return {
    files: typeof files === 'number' ? files : Object.keys(manifest).length,
    updatedAt: filledText(updated_at),
  };
}

/** The contents of the files, each once. */
export function blobsOf(manifest: SnapshotManifest): BlobRef[] {
  const sizes = new Map(Object.values(manifest).map(({ sha, size }) => [sha, size]));
  return [...sizes].map(([sha, size]) => ({ sha, size }));
}
