/** Brings the libraries of a project's platforms in step with the cloud. */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { PLATFORM_FILE_UNIT } from '../../common/sync/unit-names.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { LeftOutError } from '../library/unit-place.ts';
import type { Copy } from './copy.ts';
import { besideGit } from './restored-files.ts';
import { retryOnProjectChange } from './state/project-guard.ts';
import { findPlatforms, openPlatform, type Platforms } from './units/platform-copy.ts';
import { emptyResult, syncUnits } from './units/unit-pass.ts';

/** All platforms, on the copy's branch. A unit that can't be read or written is left out and named. */
export function syncComponents(copy: Copy): Promise<ComponentSyncResult> {
  return besideGit(copy, () => syncPlatforms(copy));
}

async function syncPlatforms(copy: Copy): Promise<ComponentSyncResult> {
  const result = await retryOnProjectChange(async () => {
    const platforms = await findPlatforms(copy);
    const ends = new Map<string, ComponentSyncResult>();
    // The first one by name settles what the specs say that all share.
    for (const platform of platforms.ids.toSorted()) ends.set(platform, await syncPlatform(copy, platform, platforms));
    return merged(
      platforms.ids.map((platform) => ends.get(platform) as ComponentSyncResult),
      platforms.ids,
    );
  });
  // The files that only this machine writes follow from the components.
  if (result.pulled.length > 0) await refreshConsumerGuidanceIfEnabled(copy.projectRoot);
  const { folder } = copy.replaced;
  return { ...result, ...(folder !== null && { replacedIn: folder }) };
}

async function syncPlatform(copy: Copy, platform: string, platforms: Platforms): Promise<ComponentSyncResult> {
  try {
    return await syncUnits(await openPlatform(copy, platform, platforms));
  } catch (error) {
    if (!(error instanceof LeftOutError)) throw error;
    const leftOut = [{ name: PLATFORM_FILE_UNIT, platform, message: error.message }];
    return { ...emptyResult(), leftOut };
  }
}

function merged(results: ComponentSyncResult[], platforms: string[]): ComponentSyncResult {
  const invalidSpecs = results.flatMap((result) => result.invalidSpecs ?? []);
  const leftOut = results.flatMap((result) => result.leftOut ?? []);
  const leftBehind = results.flatMap((result) => result.leftBehind ?? []);
  const damaged = results.flatMap((result) => result.damaged ?? []);
  const heldBack = results.flatMap((result) => result.heldBack ?? []);
  const skipped = results.find((result) => result.skipped)?.skipped;
  return {
    pushed: results.flatMap(({ pushed }) => pushed),
    pulled: results.flatMap(({ pulled }) => pulled),
    conflicts: results.flatMap(({ conflicts }) => conflicts),
    unchanged: results.flatMap(({ unchanged }) => unchanged),
    ...(invalidSpecs.length > 0 && { invalidSpecs }),
    ...(leftOut.length > 0 && { leftOut }),
    ...(leftBehind.length > 0 && { leftBehind }),
    ...(damaged.length > 0 && { damaged }),
    ...(heldBack.length > 0 && { heldBack }),
    ...(skipped && { skipped }),
    platforms,
  };
}
