/** Sends all that was changed here to the branch that the files belong to, before anything goes on from there. */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { ownMember } from '../../common/values/records.ts';
import { isPushRefusal } from '../cloud/project-requests.ts';
import { isOfSystem } from '../files/expected-failure.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { openLibrary } from '../library/library.ts';
import { isSameAs } from '../library/unit-content.ts';
import { LeftOutError } from '../library/unit-place.ts';
import type { Copy } from './copy.ts';
import { syncComponents } from './sync-pass.ts';
import { flushTokens } from './token-sync.ts';
import { usableBase } from './units/unit-decision.ts';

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

/** Fails when the cloud can't be reached, and for a file that can't be read or written. */
export async function flushBranch(copy: Copy): Promise<FlushEnd> {
  copy.onProgress?.({ step: 'sending' });
  const { tokensWritten, unsent } = await flushTokens(copy);
  if (unsent && !isPushRefusal(unsent)) throw unsent;
  const result = await syncComponents(copy);
  const { id: platform } = await getActivePlatformContext(copy.projectRoot);
  const shared: Unsent[] = unsent ? [{ platform, kind: 'held-back' }] : [];
  return { tokensWritten, unsent: [...shared, ...(await unsentUnits(copy, result))], skipped: result.skipped };
}

async function unsentUnits(
  copy: Copy,
  { conflicts, heldBack = [], invalidSpecs = [], leftOut = [] }: ComponentSyncResult,
): Promise<Unsent[]> {
  const unsound = [...invalidSpecs];
  // Most of these are the cloud's own trouble, which keeps nothing here.
  for (const unit of leftOut) if (await isEditedHere(copy, unit)) unsound.push(unit);
  return [
    ...conflicts.map(({ name, platform }) => ({ name, platform, kind: 'conflict' as const })),
    ...heldBack.map((unit) => ({ ...unit, kind: 'held-back' as const })),
    ...unsound.map((unit) => ({ ...unit, kind: 'unsound' as const })),
  ];
}

async function isEditedHere(copy: Copy, { name, platform }: { name: string; platform: string }): Promise<boolean> {
  try {
    const { files } = await openLibrary(copy, platform);
    const here = files.look(name);
    const bases = Object.values(copy.index.slice().renderings).map((units) => usableBase(ownMember(units, name)));
    return here.size > 0 && !bases.some((base) => base && isSameAs(here, base.here ?? base.files));
  } catch (error) {
    // What can't be read is nobody else's either.
    if (error instanceof LeftOutError || isOfSystem(error)) return true;
    throw error;
  }
}
