import type { ConflictVersion } from '../../../common/contract/sync.ts';
import type { ComponentConflict } from '../../../common/sync/components.ts';
import { unitLabel } from '../../../common/sync/unit-names.ts';

/** "rebase" has the agent combine both versions. */
export type ConflictChoice = 'theirs' | 'mine' | 'rebase';

export const conflictKey = ({ platform, name }: Pick<ComponentConflict, 'platform' | 'name'>) => `${platform}\0${name}`;

/** What a designer calls what both have changed. */
export const conflictLabel = ({ name, folder }: ComponentConflict) => (folder ? `${name}/${folder}` : unitLabel(name));

export function theirVersion({ name, platform, conflict }: ComponentConflict): ConflictVersion {
  const { currentVersion: version, currentManifest: manifest, currentSpecSha: specSha } = conflict;
  return { name, platform, version, manifest, specSha };
}

/** What is reported again stands in its old place. A conflict that isn't reported any more stays until it is decided. */
export function mergeConflicts(
  listed: readonly ComponentConflict[],
  reported: readonly ComponentConflict[],
): ComponentConflict[] {
  const byKey = new Map([...listed, ...reported].map((conflict) => [conflictKey(conflict), conflict]));
  return [...byKey.values()];
}
