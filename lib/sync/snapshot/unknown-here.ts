import { fitsWindows } from '../../../common/project/file-names.ts';
import type { SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { ownMember } from '../../../common/values/records.ts';

/** Whether this system can have a file at a path of the project, with "/". */
export const fitsHere = (path: string, platform = process.platform): boolean =>
  platform !== 'win32' || fitsWindows(path);

/**
 * A manifest of what lies here, with what this system can't tell of the project as the cloud has it: on Windows no file is
 * executable, and some names of a Mac can't be there.
 */
export function withUnknownHere(
  manifest: SnapshotManifest,
  published: SnapshotManifest,
  platform = process.platform,
): SnapshotManifest {
  if (platform !== 'win32') return manifest;
  const here = Object.entries(manifest).map(([path, entry]) => {
    const { executable = false } = ownMember(published, path) ?? {};
    return [path, { ...entry, executable }] as const;
  });
  const elsewhere = Object.entries(published).filter(([path]) => !fitsHere(path, platform));
  return Object.fromEntries([...here, ...elsewhere]);
}
