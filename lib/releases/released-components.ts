/**
 * The components of releases as the library lists them. The cloud counts what travels as one: a folder that sorts
 * components, such as "atoms", and one that holds only what they share.
 */
import { posix } from 'node:path';
import type {
  ComponentChange,
  Release,
  ReleasedUnits,
  ReleaseManifest,
  ReleaseSuggestion,
} from '../../common/releases/releases.ts';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { isInfrastructureSyncName, RECIPE_PREFIX } from '../../common/sync/unit-names.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { listComponentsWithProject } from '../cloud/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { getRelease, type ReleaseContent } from '../cloud/releases.ts';
import { componentsOfFolder } from '../components/component-listing.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';

type Renderings = NonNullable<ReleaseManifest['renderings']>;

/** Where a component of a release lies, on any platform, and what its files are. */
interface Released {
  units: Set<string>;
  files: string;
}

/** Each version is a long answer of the cloud's. */
const MOST_COUNTED = 10;
const AT_ONCE = 5;
/** A version never changes. */
const counts = new Map<string, number>();

/** With the numbers of the newest ones. The cloud's own of the others stand where it has counted these in the same way. */
export async function countNewest(
  projectRoot: string,
  config: TransportConfig,
  releases: Release[],
): Promise<Release[]> {
  const newest = await inParallel(AT_ONCE, releases.slice(0, MOST_COUNTED), async (release) => {
    const key = `${config.projectKey}/${release.version}`;
    const look = async () => countComponents(projectRoot, (await getRelease(config, release.version)).release);
    const components = counts.get(key) ?? (await look().catch(() => null));
    if (components !== null) counts.set(key, components);
    return { ...release, components };
  });
  const isSame = newest.every(({ components }, index) => components === releases[index]?.components);
  const older = releases.slice(MOST_COUNTED);
  return [...newest, ...(isSame ? older : older.map((release) => ({ ...release, components: null })))];
}

/** Some of the cloud's records hold no more than the number. */
export async function countComponents(
  projectRoot: string,
  { manifest, components }: Pick<ReleaseContent, 'manifest' | 'components'>,
): Promise<number | null> {
  const renderings = renderingsOf(manifest);
  const isEmpty = Object.values(renderings).every((units) => Object.keys(units).length === 0);
  return isEmpty ? components : (await releasedComponents(projectRoot, renderings)).size;
}

/** Names the components in the place of the folders that hold them. */
export async function suggestByComponent(
  projectRoot: string,
  config: TransportConfig,
  suggestion: ReleaseSuggestion,
): Promise<ReleaseSuggestion> {
  const { diff, previousVersion } = suggestion;
  if (diff.components.length === 0) return suggestion;
  const [released, now, local] = await Promise.all([
    previousVersion === null ? null : getRelease(config, previousVersion),
    publishedNow(projectRoot, config),
    listSyncablePlatforms(projectRoot),
  ]);
  const isHere = ([platform]: [string, unknown]) => platform === UNQUALIFIED_PLATFORM || local.includes(platform);
  const renderings = released ? Object.entries(renderingsOf(released.release.manifest)) : [];
  const before: Renderings = Object.fromEntries(renderings.filter(isHere));
  const [former, present] = [await releasedComponents(projectRoot, before), await releasedComponents(projectRoot, now)];
  const known = new Set([before, now].flatMap((one) => Object.values(one).flatMap((units) => Object.keys(units))));

  const components = new Map<string, ComponentChange>();
  const shared: string[] = [];
  let changelog = suggestion.suggestedChangelog;
  for (const unit of diff.components) {
    const held = new Set([...namesIn(former, unit.name), ...namesIn(present, unit.name)]);
    const isComponent = held.has(unit.name) && held.size === 1;
    const changes =
      isComponent || !known.has(unit.name)
        ? [unit]
        : [...held].flatMap((name) => changeOf(name, former.get(name), present.get(name)) ?? []);
    for (const change of changes) components.set(change.name, change);
    if (changes.length === 0) shared.push(unit.name);
    if (!changes.includes(unit)) changelog = renamedIn(changelog, unit, changes);
  }
  const named = { ...diff, components: [...components.values()], ...(shared.length > 0 && { shared }) };
  return { ...suggestion, suggestedChangelog: changelog, diff: named };
}

/** In the place of the line that begins with the unit's name, one for each component. */
function renamedIn(changelog: string, unit: ComponentChange, changes: readonly ComponentChange[]): string {
  const lines = changelog.split('\n').flatMap((line) => {
    const [, mark = '', name, rest = ''] = /^(\W*)([\w.-]+)(.*)$/.exec(line) ?? [];
    if (name !== unit.name) return [line];
    return changes.map((change) => mark + change.name + rest.replace(unit.kind, change.kind));
  });
  return lines.join('\n');
}

const namesIn = (components: ReadonlyMap<string, Released>, unit: string) =>
  [...components].flatMap(([name, { units }]) => (units.has(unit) ? name : []));

function changeOf(name: string, before: Released | undefined, now: Released | undefined): ComponentChange | null {
  if (before?.files === now?.files) return null;
  return { name, kind: before === undefined ? 'added' : now === undefined ? 'removed' : 'changed' };
}

const renderingsOf = ({ renderings, components }: ReleaseManifest): Renderings =>
  renderings ?? { [UNQUALIFIED_PLATFORM]: components };

/** What a version would hold that is cut now. */
async function publishedNow(projectRoot: string, config: TransportConfig): Promise<Renderings> {
  const shared = { ...config, branch: DEFAULT_BRANCH };
  const platforms = (await listSyncablePlatforms(projectRoot)).map(async (platform) => {
    const { components, multiPlatform } = await listComponentsWithProject({ ...shared, platform });
    const units = Object.fromEntries(components.map(({ name, manifest }) => [name, { manifest }]));
    return [multiPlatform ? platform : UNQUALIFIED_PLATFORM, units] as const;
  });
  return Object.fromEntries(await Promise.all(platforms));
}

async function releasedComponents(projectRoot: string, renderings: Renderings): Promise<Map<string, Released>> {
  const found = new Map<string, Released>();
  const local = await listSyncablePlatforms(projectRoot);
  const { id: active } = await getActivePlatformContext(projectRoot);
  for (const [key, units] of Object.entries(renderings)) {
    const platform = key === UNQUALIFIED_PLATFORM ? active : key;
    const { conventions } = await getPlatformContext(projectRoot, platform);
    for (const [unit, files] of filesOf(units)) {
      const paths = [...files.keys()];
      // Nobody here knows how the library of another platform is laid out.
      const isKnown = local.includes(platform);
      for (const [name, own] of isKnown ? componentsOfFolder(conventions, unit, paths) : [[unit, paths] as const]) {
        const { units: others = [], files: known = '' } = found.get(name) ?? {};
        const texts = own.map((path) => `${posix.basename(path)} ${files.get(path)}\n`).sort();
        found.set(name, { units: new Set([...others, unit]), files: known + texts.join('') });
      }
    }
  }
  return found;
}

function filesOf(units: ReleasedUnits): [unit: string, files: Map<string, unknown>][] {
  const components = Object.entries(units).filter(
    ([name]) => !isInfrastructureSyncName(name) && !name.startsWith(RECIPE_PREFIX),
  );
  return components.map(([name, unit]) => [name, new Map(Object.entries(fieldsOf(fieldsOf(unit).manifest)))]);
}
