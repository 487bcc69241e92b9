/**
 * The components of units as the library lists them. The cloud counts what travels as one: a folder that sorts components,
 * such as "atoms", and one that holds only what they share.
 */
import { posix } from 'node:path';
import type { ComponentChange, ReleasedUnits, ReleaseManifest } from '../../common/releases/releases.ts';
import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { isInfrastructureSyncName, RECIPE_PREFIX } from '../../common/sync/unit-names.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { listComponentsWithProject } from '../cloud/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { sharesFolder } from '../components/component-paths.ts';
import { componentsAmong, type LibraryComponent } from '../components/library-components.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';

/** Units by platform. */
export type Renderings = NonNullable<ReleaseManifest['renderings']>;

/** Where a component lies, on any platform, and what its files are. */
interface Held {
  units: Set<string>;
  /** More than one where several have its name. */
  folders: Set<string>;
  files: string;
}

export interface Holdings {
  units: Set<string>;
  components: Map<string, Held>;
}

/** What a branch holds in the cloud, on the platforms that are here. */
export async function unitsOn(projectRoot: string, config: TransportConfig & { branch: string }): Promise<Renderings> {
  const platforms = (await listSyncablePlatforms(projectRoot)).map(async (platform) => {
    const { components, multiPlatform } = await listComponentsWithProject({ ...config, platform });
    const units = Object.fromEntries(components.map(({ name, manifest }) => [name, { manifest }]));
    return [multiPlatform ? platform : UNQUALIFIED_PLATFORM, units] as const;
  });
  return Object.fromEntries(await Promise.all(platforms));
}

export async function holdingsOf(projectRoot: string, renderings: Renderings): Promise<Holdings> {
  const found = new Map<string, Held>();
  const local = await listSyncablePlatforms(projectRoot);
  const { id: active } = await getActivePlatformContext(projectRoot);
  for (const [key, units] of Object.entries(renderings)) {
    const platform = key === UNQUALIFIED_PLATFORM ? active : key;
    const { conventions } = await getPlatformContext(projectRoot, platform);
    // Nobody here knows how the library of another platform is laid out.
    const isKnown = local.includes(platform);
    for (const [unit, files] of filesOf(units)) {
      const paths = [...files.keys()];
      const whole = { name: unit, folder: unit, files: paths };
      const held = isKnown && !sharesFolder(conventions) ? componentsAmong(conventions, paths) : [whole];
      for (const { name, folder, files: own } of held.filter(isListed)) {
        const { units: others = [], folders = [], files: known = '' } = found.get(name) ?? {};
        const texts = own.map((path) => `${posix.basename(path)} ${files.get(path)}\n`).sort();
        const places = { units: new Set([...others, unit]), folders: new Set([...folders, folder]) };
        found.set(name, { ...places, files: known + texts.join('') });
      }
    }
  }
  return { units: new Set(Object.values(renderings).flatMap((units) => Object.keys(units))), components: found };
}

const isListed = ({ isPart = false }: Partial<LibraryComponent>) => !isPart;

/** Null for a unit that is a component itself, or that neither side has. */
export function changesWithin(unit: string, before: Holdings, now: Holdings): ComponentChange[] | null {
  const held = new Set([...namesIn(before, unit), ...namesIn(now, unit)]);
  const isComponent = held.has(unit) && held.size === 1;
  if (isComponent || !(before.units.has(unit) || now.units.has(unit))) return null;
  return [...held].flatMap((name) => changeOf(name, before.components.get(name), now.components.get(name)) ?? []);
}

const namesIn = ({ components }: Holdings, unit: string) =>
  [...components].flatMap(([name, { units }]) => (units.has(unit) ? name : []));

function changeOf(name: string, before: Held | undefined, now: Held | undefined): ComponentChange | null {
  if (before?.files === now?.files) return null;
  return { name, kind: before === undefined ? 'added' : now === undefined ? 'removed' : 'changed' };
}

function filesOf(units: ReleasedUnits): [unit: string, files: Map<string, unknown>][] {
  const components = Object.entries(units).filter(
    ([name]) => !isInfrastructureSyncName(name) && !name.startsWith(RECIPE_PREFIX),
  );
  return components.map(([name, unit]) => [
    name,
    new Map(Object.entries(fieldsOf(fieldsOf(unit).manifest)).map(([key, sha]) => [`${name}/${key}`, sha])),
  ]);
}
