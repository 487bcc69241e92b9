import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import type { Copy } from '../sync/copy.ts';
import { changesWithin, holdingsOf, type Renderings, unitsOn } from '../sync/unit-components.ts';

/** What a branch holds in the cloud. Null where that can't be had: only names and numbers depend on it. */
export const holdingsOn = ({ projectRoot, config }: Copy, branch: string): Promise<Renderings | null> =>
  unitsOn(projectRoot, { ...config, branch }).catch(() => null);

/**
 * Names the components that another branch brings, in the place of the folders that sort them. These have no versions of
 * their own, so that `unversioned` stands there.
 */
export async function byComponent<Unit extends { name: string; platform: string }>(
  { projectRoot }: Copy,
  units: readonly Unit[],
  unversioned: Partial<Unit>,
  before: Renderings | null,
  now: Renderings | null,
): Promise<Unit[]> {
  if (!before || !now) return [...units];
  const named = [...Map.groupBy(units, ({ platform }) => platform)].map(async ([platform, changed]) => {
    const [former, present] = await Promise.all(
      [before, now].map((held) => {
        const key = held[platform] ? platform : UNQUALIFIED_PLATFORM;
        return holdingsOf(projectRoot, { [key]: held[key] ?? {} }).catch(() => null);
      }),
    );
    const brought = changed.flatMap((unit) => {
      const changes = (former && present && changesWithin(unit.name, former, present)) ?? [];
      // What only the branch before has is not taken away.
      const others = changes.filter(({ kind }) => kind !== 'removed');
      return others.length > 0 ? others.map(({ name, kind }) => ({ ...unit, ...unversioned, name, kind })) : [unit];
    });
    // One that has moved lies in two of them.
    return [...new Map(brought.map((unit) => [unit.name, unit])).values()];
  });
  return (await Promise.all(named)).flat();
}
