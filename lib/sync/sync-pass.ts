/** Brings the libraries of a project's platforms in step with the cloud. */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { PLATFORM_FILE_UNIT } from '../../common/sync/unit-names.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { LeftOutError } from '../library/unit-place.ts';
import type { Copy } from './copy.ts';
import { besideGit } from './restored-files.ts';
import { type PlatformCopy, withPlatforms } from './units/platform-copy.ts';
import { emptyResult } from './units/single-unit.ts';
import { syncUnits } from './units/unit-pass.ts';

/** All platforms, on the copy's branch. A unit that can't be read or written is left out and named. */
export function syncComponents(copy: Copy): Promise<ComponentSyncResult> {
  return besideGit(copy, () => syncPlatforms(copy));
}

async function syncPlatforms(copy: Copy): Promise<ComponentSyncResult> {
  const { platforms, ends } = await withPlatforms(copy, syncPlatform);
  const result = merged(ends, platforms.ids);
  // The files that only this machine writes follow from the components.
  if (result.pulled.length > 0) await refreshConsumerGuidanceIfEnabled(copy.projectRoot);
  const { folder } = copy.replaced;
  return { ...result, ...(folder !== null && { replacedIn: folder }) };
}

async function syncPlatform(open: () => Promise<PlatformCopy>, platform: string): Promise<ComponentSyncResult> {
  try {
    return await syncUnits(await open());
  } catch (error) {
    if (!(error instanceof LeftOutError)) throw error;
    const leftOut = [{ name: PLATFORM_FILE_UNIT, platform, message: error.message }];
    return { ...emptyResult(), leftOut };
  }
}

/** Left out of a result where there are none. */
const TROUBLES = ['invalidSpecs', 'leftOut', 'leftBehind', 'damaged', 'heldBack'] as const;

function merged(ends: ReadonlyMap<string, ComponentSyncResult>, platforms: string[]): ComponentSyncResult {
  const results = platforms.flatMap((platform) => ends.get(platform) ?? []);
  const troubles = TROUBLES.map((kind) => [kind, results.flatMap((result) => result[kind] ?? [])] as const);
  const skipped = results.find((result) => result.skipped)?.skipped;
  return {
    pushed: results.flatMap(({ pushed }) => pushed),
    pulled: results.flatMap(({ pulled }) => pulled),
    conflicts: results.flatMap(({ conflicts }) => conflicts),
    unchanged: results.flatMap(({ unchanged }) => unchanged),
    ...Object.fromEntries(troubles.filter(([, units]) => units.length > 0)),
    ...(skipped && { skipped }),
    platforms,
  };
}
