/** Puts the libraries of a branch onto the disk. */
import { isInfrastructureSyncName, SPEC_PREFIX } from '../../common/sync/unit-names.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { openLibrary, projectDocsPlatform } from '../library/library.ts';
import type { Copy } from './copy.ts';
import { openPlatform, withPlatforms } from './units/platform-copy.ts';
import { fetchUnits, type LandedUnits } from './units/unit-checkout.ts';
import { agreedContents } from './units/unit-memory.ts';

/**
 * Asks the network for all that the copy's branch has, and answers a function that writes it, for behind the project's
 * closed gate. Nothing is sent. That one answers by platform what has become of the units.
 */
export async function fetchComponentCheckout(copy: Copy): Promise<() => Promise<Record<string, LandedUnits>>> {
  const { platforms, ends: writes } = await withPlatforms(copy, async (open) => fetchUnits(await open()));
  return async () => {
    const landed: Record<string, LandedUnits> = {};
    // The branch's settings may say otherwise than those of the one before.
    const docsPlatform = await projectDocsPlatform(copy.projectRoot);
    for (const [platform, write] of writes) {
      const { library } = await openPlatform(copy, platform, { ...platforms, docsPlatform });
      landed[platform] = await write(library);
    }
    await removeOtherSpecs(copy, Object.values(landed));
    return landed;
  };
}

/**
 * All platforms share the specs, so that one goes only when the branch has it for none. A spec whose component was never in
 * the cloud is no branch's, and stays.
 */
async function removeOtherSpecs(copy: Copy, landed: LandedUnits[]): Promise<void> {
  const { projectRoot, index } = copy;
  const { id } = await getActivePlatformContext(projectRoot);
  const { specs } = await openLibrary(copy, id);
  const fileOf = async (name: string) => (await specs.look(name))?.file;
  const specified = new Set(landed.flatMap((units) => units.specified));
  const own = landed.flatMap(({ onBranch }) => onBranch.filter((name) => name.startsWith(SPEC_PREFIX)));
  const kept = new Set(
    await Promise.all([...specified, ...own.map((name) => name.slice(SPEC_PREFIX.length))].map(fileOf)),
  );
  const synced = Object.values(index.readFile()?.branches ?? {}).flatMap(({ renderings }) =>
    Object.values(renderings).flatMap(Object.keys),
  );
  const agreed = agreedContents(index);
  for (const name of new Set([...synced, ...landed.flatMap((units) => units.removed)])) {
    const file = specified.has(name) || isInfrastructureSyncName(name) ? undefined : await fileOf(name);
    if (file === undefined || kept.has(file)) continue;
    await specs.remove(name, { isInCloud: (sha) => agreed.has(sha) });
  }
}
