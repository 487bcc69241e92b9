import { compactName } from '../../../common/components/component-names.ts';
import { isInfrastructureSyncName, RECIPE_PREFIX, SPEC_PREFIX } from '../../../common/sync/unit-names.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { Library } from '../../library/library.ts';
import type { SyncFile } from '../state/sync-file.ts';
import type { SyncIndex } from '../sync-state.ts';
import type { SharedSpec } from './unit-decision.ts';

/** What this copy has agreed on with the cloud about the specs of all other platforms' components. */
export function sharedSpecs(index: SyncIndex, file: SyncFile | undefined): (unitName: string) => SharedSpec {
  const { renderings } = index.slice(file);
  const found = new Map<string, { platform: string; specSha: string }[]>();
  /** What was agreed on about those that go along with no component. */
  const own = new Map<string, string[]>();
  for (const platform of Object.keys(renderings).sort()) {
    for (const [name, base] of Object.entries(renderings[platform] ?? {})) {
      if (name.startsWith(SPEC_PREFIX))
        own.set(keyOf(name.slice(SPEC_PREFIX.length)), Object.values(base?.files ?? {}));
      if (platform === index.platform || typeof base?.specSha !== 'string') continue;
      const key = keyOf(name);
      found.set(key, [...(found.get(key) ?? []), { platform, specSha: base.specSha }]);
    }
  }
  return (unitName) => {
    const others = found.get(keyOf(unitName)) ?? [];
    const [first] = others;
    // From then on it goes along with this one.
    const isSettled = typeof ownMember(renderings[index.platform], unitName)?.specSha === 'string';
    return {
      leading: first && first.platform < index.platform ? first.specSha : undefined,
      agreed: [...others.map(({ specSha }) => specSha), ...((!isSettled && own.get(keyOf(unitName))) || [])],
    };
  };
}

/** Tells by a component's name whether its spec goes along with none of these units. */
export function withoutCarrier(carriers: Iterable<string>): (component: string) => boolean {
  const keys = new Set([...carriers].map(keyOf));
  return (component) => !keys.has(keyOf(component));
}

/** The units, less the specs that go along with one of them: it may be yet to be sent, or spelled otherwise. */
export async function withoutCarried(names: string[], { specs }: Library): Promise<string[]> {
  if (!names.some((name) => name.startsWith(SPEC_PREFIX))) return names;
  const components = names.filter((name) => !isInfrastructureSyncName(name));
  const carried = new Set(await Promise.all(components.map(async (name) => (await specs.look(name))?.file)));
  const isCarried = async (name: string) =>
    name.startsWith(SPEC_PREFIX) && carried.has((await specs.look(name.slice(SPEC_PREFIX.length)))?.file);
  const areCarried = await Promise.all(names.map(isCarried));
  return names.filter((_, index) => !areCarried[index]);
}

/** Each platform has its own way to spell a component. */
function keyOf(unitName: string): string {
  return `${unitName.startsWith(RECIPE_PREFIX)} ${compactName(unitName)}`;
}
