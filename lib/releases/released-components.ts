/** The components of releases as the library lists them, where the cloud counts what travels as one. */
import type { ComponentChange, Release, ReleaseManifest, ReleaseSuggestion } from '../../common/releases/releases.ts';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { getRelease, type ReleaseContent } from '../cloud/releases.ts';
import { listSyncablePlatforms } from '../layout/platform-context.ts';
import { changesWithin, holdingsOf, type Renderings, unitsOn } from '../sync/unit-components.ts';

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
  return isEmpty ? components : (await holdingsOf(projectRoot, renderings)).components.size;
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
    unitsOn(projectRoot, { ...config, branch: DEFAULT_BRANCH }),
    listSyncablePlatforms(projectRoot),
  ]);
  const isHere = ([platform]: [string, unknown]) => platform === UNQUALIFIED_PLATFORM || local.includes(platform);
  const renderings = released ? Object.entries(renderingsOf(released.release.manifest)) : [];
  const before: Renderings = Object.fromEntries(renderings.filter(isHere));
  const [former, present] = [await holdingsOf(projectRoot, before), await holdingsOf(projectRoot, now)];

  const components = new Map<string, ComponentChange>();
  const shared: string[] = [];
  let changelog = suggestion.suggestedChangelog;
  for (const unit of diff.components) {
    const changes = changesWithin(unit.name, former, present) ?? [unit];
    for (const change of changes) components.set(change.name, change);
    if (changes.length === 0) shared.push(unit.name);
    if (!changes.includes(unit)) changelog = renamedIn(changelog, unit, changes);
  }
  const named = { ...diff, components: [...components.values()], ...(shared.length > 0 && { shared }) };
  return { ...suggestion, suggestedChangelog: changelog, diff: named };
}

/** In the place of the line that begins with the unit's name, one for each component. */
function renamedIn(changelog: string, unit: ComponentChange, changes: readonly ComponentChange[]): string {
  const before = changelog.split('\n');
  const lines = before.flatMap((line) => {
    const [, mark = '', name, rest = ''] = /^(\W*)([\w.-]+)(.*)$/.exec(line) ?? [];
    if (name !== unit.name) return [line];
    const named = changes.map((change) => mark + change.name + rest.replace(unit.kind, change.kind));
    // Two folders may each hold a component of that name, and one that is called like its folder has this line already.
    return named.filter((one) => one === line || !before.includes(one));
  });
  return lines.join('\n');
}

const renderingsOf = ({ renderings, components }: ReleaseManifest): Renderings =>
  renderings ?? { [UNQUALIFIED_PLATFORM]: components };
