/** Puts the libraries of a branch onto the disk. */
import { isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { openLibrary, projectDocsPlatform } from './renderings.ts';
import { retryOnProjectChange } from './state/project-guard.ts';
import { findPlatforms, openPassScope, type PassOptions, type PassScope, unitOptions } from './units/pass-scope.ts';
import { fetchUnits, type LandedUnits } from './units/unit-checkout.ts';
import { agreedContents } from './units/unit-memory.ts';

export interface ComponentCheckout {
  /** By platform. */
  landed: Record<string, LandedUnits>;
  /** Where the copies lie of what no version in the cloud holds, as a path in the project. */
  replacedIn: string | null;
}

/**
 * Asks the network for all that the configured branch has, and answers a function that writes it, for behind the project's
 * closed gate. Nothing is sent.
 */
export async function fetchComponentCheckout(
  projectRoot: string,
  config: TransportConfig & { branch: string },
  options?: PassOptions,
): Promise<() => Promise<ComponentCheckout>> {
  const scope = await openPassScope(projectRoot, config, options);
  const { platforms, writes } = await retryOnProjectChange(async () => {
    const platforms = await findPlatforms(scope);
    const writes = new Map<string, Awaited<ReturnType<typeof fetchUnits>>>();
    // The first one by name settles what the specs say that all share.
    for (const platform of platforms.ids.toSorted()) {
      writes.set(platform, await fetchUnits(await unitOptions(scope, platform, platforms)));
    }
    return { platforms, writes };
  });
  return async () => {
    const landed: [string, LandedUnits][] = [];
    // The branch's settings may say otherwise than those of the one before.
    const docsPlatform = await projectDocsPlatform(projectRoot);
    for (const [platform, write] of writes) {
      const { library } = await unitOptions(scope, platform, { ...platforms, docsPlatform });
      landed.push([platform, await write(library)]);
    }
    await removeOtherSpecs(
      scope,
      landed.map(([, units]) => units),
    );
    return { landed: Object.fromEntries(landed), replacedIn: scope.copies.folder };
  };
}

/**
 * All platforms share the specs, so that one goes only when the branch has it for none. A spec whose component was never in
 * the cloud is no branch's, and stays.
 */
async function removeOtherSpecs({ projectRoot, index, copies }: PassScope, landed: LandedUnits[]): Promise<void> {
  const { id } = await getActivePlatformContext(projectRoot);
  const { specs } = await openLibrary(projectRoot, id);
  const fileOf = async (name: string) => (await specs.look(name))?.file;
  const specified = new Set(landed.flatMap((units) => units.specified));
  const kept = new Set(await Promise.all([...specified].map(fileOf)));
  const synced = Object.values(index.readFile()?.branches ?? {}).flatMap(({ renderings }) =>
    Object.values(renderings).flatMap(Object.keys),
  );
  const agreed = agreedContents(index);
  for (const name of new Set([...synced, ...landed.flatMap((units) => units.removed)])) {
    const file = specified.has(name) || isInfrastructureSyncName(name) ? undefined : await fileOf(name);
    if (file === undefined || kept.has(file)) continue;
    await specs.remove(name, { copies, isInCloud: (sha) => agreed.has(sha) });
  }
}
