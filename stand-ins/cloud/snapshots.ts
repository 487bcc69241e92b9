/*
 * Publishes a project's files as one manifest, from path to digest, size and executable flag, and
 * hands the last one back. The contents have to be among the project's blobs already; publishing
 * only checks that they are there and that the sizes agree.
 */
import { flag, listOf, mapOf, number, type Shape, text } from '../../common/contract/shapes.ts';
import type { SnapshotEntry } from '../../common/sync/snapshots.ts';
import { blob, type SentBlob, sha } from './blobs.ts';
import { type CloudServer, exactly, refusal } from './cloud-server.ts';

const entry: Shape<SnapshotEntry> = (value) =>
  void exactly<SnapshotEntry>(value, { sha, size: number, executable: flag });

/** The files of each project as they were last published as a whole. */
export function serveSnapshots(cloud: CloudServer): void {
  cloud.onProject('PUT /checkout', ({ project, body }) => {
    const { branch, manifest, blobs } = exactly<{
      branch: string;
      manifest: Record<string, SnapshotEntry>;
      blobs: SentBlob[];
    }>(body, { branch: text, manifest: mapOf(entry), blobs: listOf(blob) });
    if (branch !== 'main') throw new Error('Only “main” is published.');
    const named = new Map(blobs.map((one) => [one.sha, one.size]));
    // The map keeps one entry per digest, so three blobs of which two share a digest leave it at 2
    // against 3.
    if (named.size !== blobs.length) throw new Error('A content is named twice.');
    for (const [path, { sha: digest, size }] of Object.entries(manifest)) {
      const stored = project.blobs.get(digest);
      if (!stored) throw new Error(`The content of ${path} was never sent.`);
      // The size in the manifest has to match both the stored bytes and the request's own list. A
      // digest that the list lacks gives undefined and fails here as well.
      if (stored.length !== size || named.get(digest) !== size) throw new Error(`The size of ${path} is another one.`);
    }
    // Nothing is assigned until every entry has passed, so a refused request leaves the former
    // snapshot in place.
    project.snapshot = manifest;
    project.publishedAt = new Date(cloud.now()).toISOString();
    return { body: { files: Object.keys(manifest).length, updated_at: project.publishedAt } };
  });

  cloud.onProject('GET /checkout', ({ project: { snapshot, uuid, slug } }) =>
    snapshot
      ? { body: { manifest: snapshot, project: { slug, ...(uuid !== null && { uuid }) } } }
      : refusal(404, 'not_published', 'This project has not been published yet.'),
  );
}
