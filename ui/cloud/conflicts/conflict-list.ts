import type { ComponentConflict } from '../../../common/sync/components.ts';

/** "rebase" has the agent combine both versions. */
export type ConflictChoice = 'theirs' | 'mine' | 'rebase';

export const conflictKey = ({ platform, name }: Pick<ComponentConflict, 'platform' | 'name'>) => `${platform}\0${name}`;

/** What is reported again stands in its old place. A conflict that isn't reported any more stays until it is decided. */
export function mergeConflicts(
  listed: readonly ComponentConflict[],
  reported: readonly ComponentConflict[],
): ComponentConflict[] {
  const byKey = new Map([...listed, ...reported].map((conflict) => [conflictKey(conflict), conflict]));
  return [...byKey.values()];
}
