/** Puts the libraries of a branch onto the disk. */
import type { TransportConfig } from '../cloud/project-requests.ts';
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
  const platforms = await findPlatforms(scope);
  const writes: [platform: string, write: () => Promise<LandedUnits>][] = [];
  // The first one by name settles what the specs say that all share.
  for (const platform of platforms.ids.toSorted()) {
    writes.push([platform, await fetchUnits(await unitOptions(scope, platform, platforms))]);
  }
  return async () => {
    const landed: [string, LandedUnits][] = [];
    for (const [platform, write] of writes) landed.push([platform, await write()]);
    return { landed: Object.fromEntries(landed), replacedIn: scope.copies.folder };
  };
}
