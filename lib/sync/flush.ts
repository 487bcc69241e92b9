/** Sends all that was changed here to the branch that the files belong to, before anything goes on from there. */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { ownMember } from '../../common/values/records.ts';
import { isPushRefusal, type TransportConfig } from '../cloud/project-requests.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { openLibrary } from './renderings.ts';
import type { BranchSlice } from './state/sync-file.ts';
import { syncComponents } from './sync-pass.ts';
import { openSyncIndex } from './sync-state.ts';
import { flushTokens, type TokenSyncOptions } from './token-sync.ts';
import { isSameAs } from './units/unit-content.ts';
import { usableBase } from './units/unit-decision.ts';
import { LeftOutError } from './units/unit-place.ts';

/** What only this disk has still. */
export interface Unsent {
  /** Left out for the tokens and the project's settings. */
  name?: string;
  platform: string;
  /** `held-back` where the branch takes no changes from here. */
  kind: 'conflict' | 'held-back' | 'unsound';
  /** What has to be put right. */
  message?: string;
}

export interface FlushEnd {
  tokensWritten: number;
  unsent: Unsent[];
  /** The history from before platforms had names belongs to another than the active one, of which nothing was sent. */
  skipped?: { platform: string; indexedPlatform: string } | undefined;
}

export interface FlushOptions extends TokenSyncOptions {
  /** Hears as soon as the stylesheets are out of date. */
  onTokens?: (() => void) | undefined;
}

/** Fails when the cloud can't be reached, and for a file that can't be read or written. */
export async function flushBranch(
  projectRoot: string,
  config: TransportConfig & { branch: string },
  { onTokens = () => {}, ...options }: FlushOptions = {},
): Promise<FlushEnd> {
  const { tokensWritten, layoutChanged, unsent } = await flushTokens(projectRoot, config, options);
  if (tokensWritten > 0 || layoutChanged) onTokens();
  if (unsent && !isPushRefusal(unsent)) throw unsent;
  const result = await syncComponents(projectRoot, config, options);
  const { id: platform } = await getActivePlatformContext(projectRoot);
  const shared: Unsent[] = unsent ? [{ platform, kind: 'held-back' }] : [];
  return {
    tokensWritten,
    unsent: [...shared, ...(await unsentUnits(projectRoot, config.branch, result))],
    skipped: result.skipped,
  };
}

async function unsentUnits(
  projectRoot: string,
  branch: string,
  { conflicts, heldBack = [], invalidSpecs = [], leftOut = [] }: ComponentSyncResult,
): Promise<Unsent[]> {
  const slice = ownMember((await openSyncIndex(projectRoot)).readFile()?.branches, branch);
  const unsound = [...invalidSpecs];
  // Most of these are the cloud's own trouble, which keeps nothing here.
  for (const unit of leftOut) if (await isEditedHere(projectRoot, slice, unit)) unsound.push(unit);
  return [
    ...conflicts.map(({ name, platform }) => ({ name, platform, kind: 'conflict' as const })),
    ...heldBack.map((unit) => ({ ...unit, kind: 'held-back' as const })),
    ...unsound.map((unit) => ({ ...unit, kind: 'unsound' as const })),
  ];
}

async function isEditedHere(
  projectRoot: string,
  slice: BranchSlice | undefined,
  { name, platform }: { name: string; platform: string },
): Promise<boolean> {
  try {
    const { files } = await openLibrary(projectRoot, platform);
    const here = files.look(name);
    const bases = Object.values(slice?.renderings ?? {}).map((units) => usableBase(ownMember(units, name)));
    return here.size > 0 && !bases.some((base) => base && isSameAs(here, base.here ?? base.files));
  } catch (error) {
    if (error instanceof LeftOutError) return true;
    throw error;
  }
}
