import type { SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { ownMember } from '../../../common/values/records.ts';
import { type HttpClient, TransportError } from '../../account/control-plane.ts';
import type { TransportConfig } from '../../cloud/project-requests.ts';
import { fetchProjectSnapshot } from '../../cloud/snapshots.ts';
import { fitsHere } from '../../files/portable-path.ts';

/**
 * A manifest of what lies here, with what this system can't tell of the project as the cloud has it: on Windows no file is
 * executable, and some names of a Mac can't be there.
 */
export async function withUnknownHere(
  manifest: SnapshotManifest,
  config: TransportConfig,
  http?: HttpClient,
): Promise<SnapshotManifest> {
  if (process.platform !== 'win32') return manifest;
  const published = await fetchProjectSnapshot(config, http).catch((error) => {
    // The first publication.
    if (error instanceof TransportError && error.status === 404) return { manifest: {} };
    throw error;
  });
  return joinUnknown(manifest, published.manifest);
}

function joinUnknown(manifest: SnapshotManifest, published: SnapshotManifest): SnapshotManifest {
  const here = Object.entries(manifest).map(([path, entry]) => {
    const { executable = false } = ownMember(published, path) ?? {};
    return [path, { ...entry, executable }] as const;
  });
  const elsewhere = Object.entries(published).filter(([path]) => !fitsHere(path));
  return Object.fromEntries([...here, ...elsewhere]);
}
