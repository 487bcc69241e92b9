/** Brings the libraries of a project's platforms in step with the cloud. */
import { randomUUID } from 'node:crypto';
import { isValidPlatformId } from '../../common/platforms/platform-ids.ts';
import { type ComponentSyncResult, UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { PLATFORM_FILE_UNIT } from '../../common/sync/unit-names.ts';
import type { HttpClient } from '../account/control-plane.ts';
import { listComponentsWithProject, makeComponentTransport } from '../cloud/components.ts';
import { adoptPlatformAxis, describeRemotePlatforms } from '../cloud/platforms.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { getActivePlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { declareDefaultPlatform, readDeclaredDefaultPlatform } from '../platforms/platform-choices.ts';
import { openLibrary, projectDocsPlatform } from './renderings.ts';
import { makeProjectGuard, retryOnProjectChange } from './state/project-guard.ts';
import { ReplacedCopies } from './state/replaced-copies.ts';
import { openSyncIndex, type SyncIndex } from './sync-state.ts';
import { syncUnits, type UnitPassEnd } from './units/unit-pass.ts';
import { LeftOutError } from './units/unit-place.ts';

export interface PassOptions {
  http?: HttpClient | undefined;
  /** Said of every version that is sent. */
  summary?: string | undefined;
  now?: (() => number) | undefined;
}

type OnProject = (projectId?: string) => void;

/**
 * All platforms, on the configured branch or the one that the files belong to. What kept a single unit from being read or
 * written is the failure in the end; the others are in step by then.
 */
export async function syncComponents(
  projectRoot: string,
  config: TransportConfig,
  { http, summary, now }: PassOptions = {},
): Promise<ComponentSyncResult> {
  const opened = await openSyncIndex(projectRoot);
  const branch = config.branch ?? opened.currentBranch();
  const index = opened.scopedTo({ branch });
  // There has to be a file in which the guard can note which project answers.
  if (!index.readFile()) index.save(index.load(randomUUID));
  const onProject = makeProjectGuard(index);
  const copies = new ReplacedCopies(projectRoot, now);

  const { result, failures } = await retryOnProjectChange(async () => {
    const scope: PassScope = {
      projectRoot,
      config: { ...config, branch },
      http,
      index,
      onProject,
      copies,
      summary,
      now,
    };
    const platforms = await findPlatforms(scope);
    const ends = new Map<string, UnitPassEnd>();
    // The first one by name settles what the specs say that all share.
    for (const platform of platforms.ids.toSorted()) ends.set(platform, await syncPlatform(scope, platform, platforms));
    return merged(
      platforms.ids.map((platform) => ends.get(platform) as UnitPassEnd),
      platforms.ids,
    );
  });
  // The files that only this machine writes follow from the components.
  if (result.pulled.length > 0) await refreshConsumerGuidanceIfEnabled(projectRoot);
  if (failures.length > 0) throw new Error(failures.map(({ message }) => message).join('\n'));
  return { ...result, ...(copies.folder !== null && { replacedIn: copies.folder }) };
}

interface PassScope {
  projectRoot: string;
  config: TransportConfig;
  http: HttpClient | undefined;
  index: SyncIndex;
  onProject: OnProject;
  copies: ReplacedCopies;
  summary: string | undefined;
  now: (() => number) | undefined;
}

interface Platforms {
  /** Those with a library here first, then those that only the cloud has. */
  ids: string[];
  isAdopted: boolean;
  docsPlatform: string | null;
}

async function findPlatforms(scope: PassScope): Promise<Platforms> {
  const { projectRoot, config, http } = scope;
  const local = await listSyncablePlatforms(projectRoot);
  // A folder that the active library can't have ends the pass; of others it is only named.
  await getActivePlatformContext(projectRoot);
  const remote = await describeRemotePlatforms(config, http);
  const ids = [...new Set([...local, ...remote.platforms.filter(isValidPlatformId)])];
  const isAdopted = await requireAdoption(scope, ids, remote.defaultPlatform);
  return { ids, isAdopted, docsPlatform: await projectDocsPlatform(projectRoot) };
}

/**
 * A project's history bears the names of its platforms from its second library on. Answers whether it does by now: the
 * cloud's, this copy's and `corvalen.yml` change together, and what a crash or a teammate's machine has left is made up for.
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
  let owner = remoteDefault ?? declared ?? recorded ?? platforms[0];
  if (!listing.multiPlatform) {
    if (platforms.length < 2) return false;
    const asked = declared ?? recorded ?? (platforms[0] as string);
    // Another machine may have been first.
    owner = (await adoptPlatformAxis(config, asked, http)).defaultPlatform ?? asked;
  }
  adoptHere(index, owner);
  if (owner && declared === null) await declareDefaultPlatform(projectRoot, owner);
  return true;
}

/** Without the bases from before, every unit would look as if both sides had created it. */
export function adoptHere(index: SyncIndex, owner: string | undefined): void {
  const slices = Object.values(index.readFile()?.branches ?? {});
  if (owner && slices.some(({ renderings }) => UNQUALIFIED_PLATFORM in renderings)) index.adoptPlatform(owner);
}

async function syncPlatform(
  { projectRoot, config, http, index, onProject, copies, summary, now }: PassScope,
  platform: string,
  { isAdopted, docsPlatform }: Platforms,
): Promise<UnitPassEnd> {
  const open = () => openLibrary(projectRoot, platform, docsPlatform);
  try {
    return await syncUnits({
      index: index.scopedTo({ platform: isAdopted ? platform : UNQUALIFIED_PLATFORM }),
      library: await open(),
      reopen: open,
      transport: makeComponentTransport({ ...config, platform }, onProject, http),
      newNodeId: randomUUID,
      platform,
      isQualified: isAdopted,
      summary,
      copies,
      now,
    });
  } catch (error) {
    if (!(error instanceof LeftOutError)) throw error;
    const leftOut = [{ name: PLATFORM_FILE_UNIT, platform, message: error.message }];
    return { result: { pushed: [], pulled: [], conflicts: [], unchanged: [], leftOut }, failures: [] };
  }
}

function merged(ends: UnitPassEnd[], platforms: string[]): UnitPassEnd {
  const results = ends.map(({ result }) => result);
  const invalidSpecs = results.flatMap((result) => result.invalidSpecs ?? []);
  const leftOut = results.flatMap((result) => result.leftOut ?? []);
  const skipped = results.find((result) => result.skipped)?.skipped;
  return {
    result: {
      pushed: results.flatMap(({ pushed }) => pushed),
      pulled: results.flatMap(({ pulled }) => pulled),
      conflicts: results.flatMap(({ conflicts }) => conflicts),
      unchanged: results.flatMap(({ unchanged }) => unchanged),
      ...(invalidSpecs.length > 0 && { invalidSpecs }),
      ...(leftOut.length > 0 && { leftOut }),
      ...(skipped && { skipped }),
      platforms,
    },
    failures: ends.flatMap(({ failures }) => failures),
  };
}
