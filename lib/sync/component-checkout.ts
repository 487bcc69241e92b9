/** Puts the libraries of a branch onto the disk. */
import type { TransportConfig } from '../cloud/project-requests.ts';
import { projectDocsPlatform } from './renderings.ts';
import { retryOnProjectChange } from './state/project-guard.ts';
import { findPlatforms, openPassScope, type PassOptions, unitOptions } from './units/pass-scope.ts';
import { fetchUnits, type LandedUnits } from './units/unit-checkout.ts';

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
    return { landed: Object.fromEntries(landed), replacedIn: scope.copies.folder };
  };
}
