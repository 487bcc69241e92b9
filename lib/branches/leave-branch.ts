/** What happens to the work on a branch before the files of another one take its place. */
import type { BranchRecord, Refusal } from '../../common/sync/branches.ts';
import { isMissing } from '../account/control-plane.ts';
import * as cloud from '../cloud/branches.ts';
import type { Copy } from '../sync/copy.ts';
import { type FlushEnd, flushBranch } from '../sync/flush.ts';
import { standingOf } from '../sync/standing.ts';
import { unsentNames } from '../sync/unsent-names.ts';
import { refusalFor, unsentText } from './unsent-work.ts';

/** Undefined for a branch that the cloud doesn't have any more. */
export async function findRecord({ config }: Copy): Promise<BranchRecord | undefined> {
  return (await cloud.listBranches(config)).find(({ name }) => name === config.branch);
}

/** Whether the files stay as they are for a new branch, since the current one won't have them, or not without a review. */
export function takesWorkAlong(copy: Copy, record: BranchRecord | undefined): boolean {
  if (record === undefined) return false;
  return record.status !== 'open' || !record.acceptsDirectPushes || record.requiresReview || isVisited(copy);
}

const isVisited = (copy: Copy): boolean => standingOf(copy, copy.config.branch) === 'visited';

/** Sends what was changed here. Without a refusal, the files may give way to another branch's. */
export async function leave(
  copy: Copy,
  record: BranchRecord | undefined,
  { leavesUnsent = false } = {},
): Promise<{ ok: true; isGone: boolean } | Refusal> {
  // A branch that was added or closed takes no changes. What only this disk has is kept.
  if (record && record.status !== 'open') return { ok: true, isGone: false };
  if (record && isVisited(copy)) {
    const unsent = leavesUnsent ? [] : await unsentNames(copy);
    if (unsent.length > 0) return { ok: false, reason: unsentText(unsent, record.name), unsent };
    copy.index.forgetUnsent();
    return { ok: true, isGone: false };
  }
  const flushed = await flushUnlessGone(copy, record);
  const reason = refusalToLeave(flushed, copy.config.branch);
  return reason === null ? { ok: true, isGone: flushed === null } : { ok: false, reason };
}

export function refusalToLeave(flushed: FlushEnd | null, branch: string): string | null {
  return (
    flushed &&
    refusalFor(flushed, {
      conflicts: 'Resolve the pending sync conflicts before switching copies.',
      heldBack: `“${branch}” only takes changes that were reviewed. “Start new work” takes yours along.`,
      action: 'switching copies',
    })
  );
}

/** Null for a branch that the cloud doesn't have, as after the project was created again. */
export async function flushUnlessGone(copy: Copy, record: BranchRecord | undefined): Promise<FlushEnd | null> {
  try {
    return await flushBranch(copy);
  } catch (error) {
    if (!record && isMissing(error)) return null;
    throw error;
  }
}
