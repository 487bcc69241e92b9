/**
 * Where a pass, a checkout or a decision takes place: the project's copy, its branch, and the platforms with a library.
 */
import { randomUUID } from 'node:crypto';
import { isValidPlatformId } from '../../../common/platforms/platform-ids.ts';
import { UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import type { HttpClient } from '../../account/control-plane.ts';
import { listComponentsWithProject, makeComponentTransport } from '../../cloud/components.ts';
import { adoptPlatformAxis, describeRemotePlatforms } from '../../cloud/platforms.ts';
import type { TransportConfig } from '../../cloud/project-requests.ts';
import { getActivePlatformContext, getPlatformContext, listSyncablePlatforms } from '../../layout/platform-context.ts';
import { declareDefaultPlatform, readDeclaredDefaultPlatform } from '../../platforms/platform-choices.ts';
import { openLibrary, projectDocsPlatform } from '../renderings.ts';
import { makeProjectGuard } from '../state/project-guard.ts';
import { ReplacedCopies } from '../state/replaced-copies.ts';
import { openSyncIndex, type SyncIndex } from '../sync-state.ts';
import { followMovedFolders } from './moved-folders.ts';
import type { UnitPassOptions } from './pass-options.ts';

export interface PassOptions {
  http?: HttpClient | undefined;
  /** Said of every version that is sent. */
  summary?: string | undefined;
  now?: (() => number) | undefined;
  /** Where an undertaking that also replaces other files keeps its copies. */
  copies?: ReplacedCopies | undefined;
}

export interface PassScope extends PassOptions {
  projectRoot: string;
  config: TransportConfig;
  /** The state of the configured branch, or of the one that the files belong to. */
  index: SyncIndex;
  onProject: (projectId?: string) => void;
  copies: ReplacedCopies;
}

export interface Platforms {
  /** The platforms with a library here first, then those that only the cloud has. */
  ids: string[];
  /** The history bears their names. */
  isAdopted: boolean;
  docsPlatform: string | null;
}

export async function openPassScope(
  projectRoot: string,
  config: TransportConfig,
  options: PassOptions = {},
): Promise<PassScope> {
  const opened = await openSyncIndex(projectRoot);
  const branch = config.branch ?? opened.currentBranch();
  const index = opened.scopedTo({ branch });
  // There has to be a file in which the guard can note which project answers.
  if (!index.readFile()) index.save(index.load(randomUUID));
  return {
    ...options,
    projectRoot,
    config: { ...config, branch },
    index,
    onProject: makeProjectGuard(index),
    copies: options.copies ?? new ReplacedCopies(projectRoot, options.now),
  };
}

export async function findPlatforms(scope: PassScope): Promise<Platforms> {
  const { projectRoot, config, http } = scope;
  const local = await listSyncablePlatforms(projectRoot);
  // A folder that the active library can't have ends the pass; of others it is only named.
  await getActivePlatformContext(projectRoot);
  const remote = await describeRemotePlatforms(config, http);
  const ids = [...new Set([...local, ...remote.platforms.filter(isValidPlatformId)])];
  const isAdopted = await requireAdoption(scope, ids, remote.defaultPlatform);
  return { ids, isAdopted, docsPlatform: await projectDocsPlatform(projectRoot) };
}

/** Fails with a `LeftOutError` while nobody can say where the platform's library lies. */
export async function unitOptions(
  { projectRoot, config, http, index, onProject, copies, summary, now }: PassScope,
  platform: string,
  { isAdopted, docsPlatform }: Pick<Platforms, 'isAdopted'> & Partial<Platforms>,
): Promise<UnitPassOptions> {
  const open = () => openLibrary(projectRoot, platform, docsPlatform);
  const places = await getPlatformContext(projectRoot, platform);
  return {
    index: index.scopedTo({ platform: isAdopted ? platform : UNQUALIFIED_PLATFORM }),
    library: await open(),
    reopen: async () => {
      await followMovedFolders(projectRoot, places);
      return open();
    },
    transport: makeComponentTransport({ ...config, platform }, onProject, http),
    newNodeId: randomUUID,
    platform,
    isQualified: isAdopted,
    summary,
    copies,
    now,
  };
}

/**
 * A project's history bears the names of its platforms from its second library on. Answers whether it does by now: the
 * cloud's, this copy's and `corvalen.yml` change together, and what a crash or a teammate's machine has left is made up
 * for.
 */
async function requireAdoption(
  { projectRoot, config, http, index, onProject }: PassScope,
  platforms: string[],
  remoteDefault: string | null,
): Promise<boolean> {
  const listing = await listComponentsWithProject(config, http);
  onProject(listing.projectId);
  const declared = readDeclaredDefaultPlatform(projectRoot);
  const recorded = index.scopedTo({ platform: UNQUALIFIED_PLATFORM }).load(randomUUID).platform;
  let owner = remoteDefault ?? declared ?? recorded;
  if (!listing.multiPlatform) {
    if (platforms.length < 2) return false;
    const asked = declared ?? recorded ?? (platforms[0] as string);
    // Another machine may have been first.
    owner = (await adoptPlatformAxis(config, asked, http)).defaultPlatform ?? asked;
  }
  const slices = Object.values(index.readFile()?.branches ?? {});
  const unnamed = slices.flatMap(({ renderings: { [UNQUALIFIED_PLATFORM]: bases } }) => (bases ? [bases] : []));
  if (!owner) return true;
  // Without the bases from before, every unit would look as if both sides had created it.
  if (unnamed.length > 0) index.adoptPlatform(owner);
  const isNew = !listing.multiPlatform || unnamed.some((bases) => Object.keys(bases).length > 0);
  if (isNew && declared === null) await declareDefaultPlatform(projectRoot, owner);
  return true;
}
