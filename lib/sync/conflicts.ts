/** What the user, or the agent in their name, decides about single units that both sides have changed. */
import { randomUUID } from 'node:crypto';
import { type Manifest, type PushOutcome, UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { listComponentsWithProject, makeComponentTransport } from '../cloud/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { openLibrary } from './renderings.ts';
import { ReplacedCopies } from './state/replaced-copies.ts';
import type { PassOptions } from './sync-pass.ts';
import { openSyncIndex } from './sync-state.ts';
import type { UnitPassOptions } from './units/pass-options.ts';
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
  const options = await unitOptions(projectRoot, config, platform, connection);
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
  const options = { ...(await unitOptions(projectRoot, config, platform, connection)), summary };
  return withUnit(options, name, undefined, (exchange, unit) => exchange.pushMerged(unit, lineageParent));
}

async function unitOptions(
  projectRoot: string,
  config: TransportConfig,
  platform: string,
  { http, now }: Connection = {},
): Promise<UnitPassOptions> {
  const opened = await openSyncIndex(projectRoot);
  const branch = config.branch ?? opened.currentBranch();
  // A conflict from before the history had platforms lies there still, though it names one.
  const { multiPlatform } = await listComponentsWithProject({ ...config, branch }, http);
  return {
    index: opened.scopedTo({ branch, platform: multiPlatform ? platform : UNQUALIFIED_PLATFORM }),
    library: await openLibrary(projectRoot, platform),
    transport: makeComponentTransport({ ...config, branch, platform }, undefined, http),
    newNodeId: randomUUID,
    platform,
    isQualified: multiPlatform,
    copies: new ReplacedCopies(projectRoot, now),
  };
}
