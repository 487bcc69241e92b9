/** What the user, or the agent in their name, decides about single units that both sides have changed. */
import type { Manifest, PushOutcome } from '../../common/sync/components.ts';
import { listComponentsWithProject } from '../cloud/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import type { UnitPassOptions } from './units/pass-options.ts';
import { openPassScope, type PassOptions, unitOptions } from './units/pass-scope.ts';
import { fetchComponentFiles } from './units/unit-clash.ts';
import { withUnit } from './units/unit-pass.ts';

export { fetchComponentFiles };

export interface Resolution {
  name: string;
  /** The cloud's version that is decided about. */
  version: number;
  manifest: Manifest;
  resolution: 'theirs' | 'mine';
  /** The conflict's, whichever is active by now. */
  platform: string;
  specSha?: string | null | undefined;
}

type Connection = Omit<PassOptions, 'summary'>;

/**
 * "theirs" puts the cloud's version in place of the files here, of which copies stay; the answer names their folder. "mine"
 * lets the next pass send the files here as the version after it.
 */
export async function resolveComponentConflict(
  projectRoot: string,
  config: TransportConfig,
  { name, version, manifest, resolution, platform, specSha = null }: Resolution,
  connection?: Connection,
): Promise<{ replacedIn: string | null }> {
  const options = await optionsFor(projectRoot, config, platform, connection);
  await withUnit(options, name, { version, manifest, specSha }, async (exchange, unit) => {
    if (resolution === 'theirs') await exchange.replaceBy(unit);
    else await exchange.keepOver(unit);
  });
  return { replacedIn: options.copies.folder };
}

/** Sends a unit after it was merged with `lineageParent`, a version of the branch that this one was cut from. */
export async function pushRebasedComponent(
  projectRoot: string,
  config: TransportConfig,
  {
    name,
    platform,
    lineageParent,
    summary,
  }: { name: string; platform: string; lineageParent: number; summary?: string },
  connection?: Connection,
): Promise<PushOutcome> {
  const options = { ...(await optionsFor(projectRoot, config, platform, connection)), summary };
  return withUnit(options, name, undefined, (exchange, unit) => exchange.pushMerged(unit, lineageParent));
}

async function optionsFor(
  projectRoot: string,
  config: TransportConfig,
  platform: string,
  connection?: Connection,
): Promise<UnitPassOptions> {
  const scope = await openPassScope(projectRoot, config, connection);
  // A conflict from before the history had platforms lies there still, though it names one.
  const { multiPlatform } = await listComponentsWithProject(scope.config, scope.http);
  return unitOptions(scope, platform, { isAdopted: multiPlatform });
}
