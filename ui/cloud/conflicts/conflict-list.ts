import type { ConflictVersion } from '../../../common/contract/sync.ts';
import type { ComponentConflict } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';

/** "rebase" has the agent combine both versions. */
export type ConflictChoice = 'theirs' | 'mine' | 'rebase';

export const conflictKey = ({ platform, name }: Pick<ComponentConflict, 'platform' | 'name'>) => `${platform}\0${name}`;

export function theirVersion({ name, platform, conflict }: ComponentConflict): ConflictVersion {
  const { currentVersion: version, currentManifest: manifest, currentSpecSha: specSha } = conflict;
  return { name, platform, version, manifest, specSha };
}

/** Where components are sorted into folders, the one that both have changed. Null for other files, and for several. */
export function contestedFolder({ name, contested = [] }: ComponentConflict): string | null {
  const folders = new Set(contested.map((file) => file.slice(0, Math.max(file.lastIndexOf('/'), 0))));
  const [folder] = folders;
  return folder && folders.size === 1 && !isInfrastructureSyncName(name) ? `${name}/${folder}` : null;
}

/** What is reported again stands in its old place. A conflict that isn't reported any more stays until it is decided. */
export function mergeConflicts(
  listed: readonly ComponentConflict[],
  reported: readonly ComponentConflict[],
): ComponentConflict[] {
  const byKey = new Map([...listed, ...reported].map((conflict) => [conflictKey(conflict), conflict]));
  return [...byKey.values()];
}
