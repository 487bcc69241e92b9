/** The platforms whose libraries a copy of a project has, each with its history in the cloud. */
import { isValidPlatformId } from '../../../common/platforms/platform-ids.ts';
import { UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName, SPEC_PREFIX } from '../../../common/sync/unit-names.ts';
import { type ComponentListing, listComponentsWithProject, makeComponentTransport } from '../../cloud/components.ts';
import { adoptPlatformAxis, describeRemotePlatforms } from '../../cloud/platforms.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from '../../layout/platform-context.ts';
import { type Library, openLibrary, projectDocsPlatform } from '../../library/library.ts';
import { followMovedFolders } from '../../library/moved-folders.ts';
import { declareDefaultPlatform, readDeclaredDefaultPlatform } from '../../platforms/platform-choices.ts';
import type { Copy } from '../copy.ts';
import { retryOnProjectChange } from '../state/project-guard.ts';
import { sparing } from './contents.ts';
import { type FittingTransport, fittingHere } from './files-elsewhere.ts';
import { withoutCarrier } from './shared-specs.ts';

/** One platform's library. The index is its own. */
export interface PlatformCopy extends Copy {
  platform: string;
  /** The history bears the platform's name, and isn't the one from before platforms had names. */
  isNamed: boolean;
  library: Library;
  /** Says where the library's files lie once its `platform.yml` has changed. */
  reopen(): Promise<Library>;
  transport: FittingTransport;
  /** Said of every version that is sent. */
  summary?: string | undefined;
}

export interface Platforms {
  /** The platforms with a library here first, then those that only the cloud has. */
  ids: string[];
  /** The history bears their names. */
  areNamed: boolean;
  docsPlatform: string | null;
  /** The cloud's lists that a pass has asked for. Each is long, and asked for once. */
  listings: Map<string, ComponentListing>;
}

async function findPlatforms(copy: Copy): Promise<Platforms> {
  const { projectRoot, config, onProject } = copy;
  copy.index.ensureFile();
  const local = await listSyncablePlatforms(projectRoot);
  // A folder that the active library can't have ends the pass; of others it is only named.
  await getActivePlatformContext(projectRoot);
  const remote = await describeRemotePlatforms(config);
  const ids = [...new Set([...local, ...remote.platforms.filter(isValidPlatformId)])];
  const first = ids[0] as string;
  const listing = await listComponentsWithProject({ ...config, platform: first });
  onProject(listing.projectId);
  const areNamed = listing.multiPlatform || ids.length > 1;
  if (areNamed) await nameHistory(copy, ids, listing.multiPlatform, remote.defaultPlatform);
  // What was listed of a history without names may be another platform's.
  const listings = new Map(listing.multiPlatform === areNamed ? [[first, listing]] : []);
  return { ids, areNamed, docsPlatform: await projectDocsPlatform(projectRoot), listings };
}

/** Does the same with each platform, which `open` opens. Answers how it has ended, by platform. */
export function withPlatforms<End>(
  copy: Copy,
  work: (open: () => Promise<PlatformCopy>, platform: string) => Promise<End>,
): Promise<{ platforms: Platforms; ends: Map<string, End> }> {
  return retryOnProjectChange(async () => {
    const platforms = await findPlatforms(copy);
    const ends = new Map<string, End>();
    // The first one by name settles what the specs say that all share.
    for (const platform of platforms.ids.toSorted()) {
      ends.set(platform, await work(() => openPlatform(copy, platform, platforms), platform));
    }
    return { platforms, ends };
  });
}

/** Fails with a `LeftOutError` while nobody can say where the platform's library lies. */
export async function openPlatform(
  copy: Copy,
  platform: string,
  platforms: Pick<Platforms, 'areNamed'> & Partial<Platforms>,
): Promise<PlatformCopy> {
  const { projectRoot, config, index, onProject } = copy;
  const { areNamed, docsPlatform, listings } = platforms;
  const isOwnSpec = docsPlatform === platform ? await findOwnSpecs(copy, platforms) : undefined;
  const isMeant = ({ name }: { name: string }) =>
    !name.startsWith(SPEC_PREFIX) || isOwnSpec?.(name.slice(SPEC_PREFIX.length)) === true;
  const open = () => openLibrary(copy, platform, docsPlatform, isOwnSpec);
  const places = await getPlatformContext(projectRoot, platform);
  const transport = makeComponentTransport({ ...config, platform }, onProject);
  // Whoever asks again wants to know what teammates have sent since.
  let known = listings?.get(platform);
  return {
    ...copy,
    index: index.scopedTo({ platform: areNamed ? platform : UNQUALIFIED_PLATFORM }),
    library: await open(),
    reopen: async () => {
      await followMovedFolders(projectRoot, places);
      return open();
    },
    transport: fittingHere({
      ...transport,
      download: sparing(projectRoot, transport.download),
      list: async () => {
        const listing = known ?? (await transport.list());
        known = undefined;
        return { ...listing, components: listing.components.filter(isMeant) };
      },
    }),
    platform,
    isNamed: areNamed,
  };
}

/** By what the cloud has: a folder may lack components that carry their specs along for everybody else. */
async function findOwnSpecs({ config, onProject }: Copy, { ids = [], listings }: Partial<Platforms>) {
  const carriers: string[] = [];
  for (const platform of ids) {
    const listing =
      listings?.get(platform) ?? (await makeComponentTransport({ ...config, platform }, onProject).list());
    listings?.set(platform, listing);
    const units = listing.components.filter(({ name, specSha }) => specSha !== null && !isInfrastructureSyncName(name));
    carriers.push(...units.map(({ name }) => name));
  }
  return withoutCarrier(carriers);
}

/**
 * A project's history bears the names of its platforms from its second library on: the cloud's, this copy's and
 * `corvalen.yml` change together, and what a crash or a teammate's machine has left is made up for.
 */
async function nameHistory(
  { projectRoot, config, index }: Copy,
  platforms: string[],
  isNamedInCloud: boolean,
  remoteDefault: string | null,
): Promise<void> {
  const declared = readDeclaredDefaultPlatform(projectRoot);
  const recorded = index.scopedTo({ platform: UNQUALIFIED_PLATFORM }).load().platform;
  let owner = remoteDefault ?? declared ?? recorded;
  if (!isNamedInCloud) {
    const asked = declared ?? recorded ?? (platforms[0] as string);
    // Another machine may have been first.
    owner = (await adoptPlatformAxis(config, asked)).defaultPlatform ?? asked;
  }
  const slices = Object.values(index.readFile()?.branches ?? {});
  const unnamed = slices.flatMap(({ renderings: { [UNQUALIFIED_PLATFORM]: bases } }) => (bases ? [bases] : []));
  if (!owner) return;
  // Without the bases from before, every unit would look as if both sides had created it.
  if (unnamed.length > 0) index.adoptPlatform(owner);
  const isNew = !isNamedInCloud || unnamed.some((bases) => Object.keys(bases).length > 0);
  if (isNew && declared === null) await declareDefaultPlatform(projectRoot, owner);
}
