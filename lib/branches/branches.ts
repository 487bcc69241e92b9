/**
 * Moves the files on disk between the cloud's branches. They always belong to one of them: what was changed is in the
 * cloud before another takes its place, or goes along to a new one. Whoever calls this has the sync's turn.
 */
import {
  type BranchList,
  type BranchRecord,
  type BranchUpdateResult,
  type CreateOutcome,
  DEFAULT_BRANCH,
  type SwitchOutcome,
  type TextNews,
  type UpdateOutcome,
} from '../../common/sync/branches.ts';
import { TransportError } from '../account/control-plane.ts';
import * as cloud from '../cloud/branches.ts';
import {
  type ComparedText,
  compareTexts,
  isChangedOnMain,
  joinWithMain,
  readOrigin,
  takeTextsAlong,
} from '../sync/branch-texts.ts';
import { checkOutBranch, finishCheckout, unfinishedCheckout } from '../sync/checkout.ts';
import { type Copy, onBranch } from '../sync/copy.ts';
import { type FlushEnd, flushBranch } from '../sync/flush.ts';
import { requireOwnFiles } from '../sync/restored-files.ts';
import { undertake } from '../sync/undertaking.ts';
import { refusalFor } from './unsent-work.ts';

export async function listBranches({ config, http, index }: Copy): Promise<BranchList> {
  return { branches: await cloud.listBranches(config, http), current: index.currentBranch() };
}

export function switchBranch(copy: Copy, name: string): Promise<SwitchOutcome> {
  return undertake(copy, async (): Promise<SwitchOutcome> => {
    let isFormerGone = false;
    // Files of two branches belong to none, and there is nothing to send from them.
    if (unfinishedCheckout(copy) === undefined) {
      if (copy.config.branch === name) return { ok: true };
      const left = await leave(copy, await findRecord(copy));
      if (left.reason !== null) return { ok: false, reason: left.reason };
      isFormerGone = left.isGone;
    }
    await checkOutBranch(onBranch(copy, name), { isFormerGone });
    return { ok: true };
  });
}

/** Cuts a branch from "main" and moves to it. Nothing is cut while something keeps the files on their branch. */
export function createBranch(copy: Copy, name: string): Promise<CreateOutcome> {
  return undertake(copy, async (): Promise<CreateOutcome> => {
    await finishCheckout(copy);
    const { config, http, index } = copy;
    const record = await findRecord(copy);
    let goesAlong = takesWorkAlong(record);
    if (!goesAlong) {
      const flushed = await flushUnlessGone(copy, record);
      // The new branch begins with what "main" has by now. What that didn't take goes along, as does what is saved from here on.
      goesAlong = flushed === null || config.branch === DEFAULT_BRANCH;
      const reason = goesAlong ? null : refusalToLeave(flushed, config.branch);
      if (reason !== null) throw new Error(reason);
    }
    if (goesAlong) await requireOwnFiles(copy);
    const branch = await cloud.createBranch(config, name, DEFAULT_BRANCH, http);
    const target = onBranch(copy, branch.name);
    if (!goesAlong) {
      const noteOrigin = await readOrigin(target);
      const { reason } = await leave(copy, record);
      if (reason !== null) return { branch, ok: false, reason };
      noteOrigin();
      await checkOutBranch(target);
      return { branch, ok: true };
    }
    const landTexts = await takeTextsAlong(copy, branch.name);
    index.forkBranch(branch.name, config.branch);
    await landTexts();
    const reason = refusalFor(await flushBranch(target), {
      conflicts: 'Resolve the pending sync conflicts on the new branch.',
      heldBack: `Branch '${branch.name}' takes no changes from here.`,
      action: 'sharing the new branch',
    });
    return reason === null ? { branch, ok: true } : { branch, ok: false, reason };
  });
}

/** Brings the current branch what "main" has got since it was cut. Units that both have changed stay, and are named. */
export function updateBranchFromBase(copy: Copy): Promise<UpdateOutcome> {
  return undertake(copy, async (): Promise<UpdateOutcome> => {
    await finishCheckout(copy);
    const { branch } = copy.config;
    // The cloud goes by what the branch holds there.
    const before = await flushBranch(copy);
    const reason = refusalFor(before, {
      conflicts: 'Resolve the pending sync conflicts before getting the latest changes.',
      heldBack: `Branch '${branch}' only accepts changes through an approved change request.`,
      action: 'getting the latest changes',
    });
    if (reason !== null) return { ok: false, reason };
    const texts = await compareTexts(copy, branch);
    const update = await joinWithMain(copy, branch, texts, [], () =>
      cloud.updateBranchFromBase(copy.config, branch, copy.http),
    );
    const after = await flushBranch(copy);
    const tokensWritten = before.tokensWritten + after.tokensWritten;
    return { ok: true, tokensWritten, ...update, texts: newsOf(texts) };
  });
}

export async function getBranchUpdateStatus(copy: Copy): Promise<BranchUpdateResult> {
  const { config, http } = copy;
  const [update, texts] = await Promise.all([
    cloud.getBranchUpdateStatus(config, config.branch, http),
    compareTexts(copy, config.branch),
  ]);
  return { ...update, texts: newsOf(texts) };
}

const newsOf = (texts: ComparedText[]): TextNews[] =>
  texts.filter(isChangedOnMain).map(({ kind, clashes }) => ({ kind, isContested: clashes.length > 0 }));

export async function closeBranch({ config, http }: Copy, name: string): Promise<BranchRecord> {
  if (name === config.branch) throw new Error('Switch to another branch before closing this one.');
  return cloud.closeBranch(config, name, http);
}

/** Undefined for a branch that the cloud doesn't have any more. */
async function findRecord({ config, http }: Copy): Promise<BranchRecord | undefined> {
  return (await cloud.listBranches(config, http)).find(({ name }) => name === config.branch);
}

/** Whether the files stay as they are for a new branch, since the current one won't have them, or not without a review. */
function takesWorkAlong(record: BranchRecord | undefined): boolean {
  return record !== undefined && (record.status !== 'open' || !record.acceptsDirectPushes || record.requiresReview);
}

/** Sends what was changed here. Without a reason to stay, the files may give way to another branch's. */
async function leave(
  copy: Copy,
  record: BranchRecord | undefined,
): Promise<{ reason: string | null; isGone: boolean }> {
  // It takes nothing any more. Copies stay of what only this disk has.
  if (record && record.status !== 'open') return { reason: null, isGone: false };
  const flushed = await flushUnlessGone(copy, record);
  return { reason: refusalToLeave(flushed, copy.config.branch), isGone: flushed === null };
}

function refusalToLeave(flushed: FlushEnd | null, branch: string): string | null {
  return (
    flushed &&
    refusalFor(flushed, {
      conflicts: 'Resolve the pending sync conflicts before switching branches.',
      heldBack: `Branch '${branch}' only accepts changes through an approved change request. Create a new branch to move your local changes into review.`,
      action: 'switching branches',
    })
  );
}

/** Null for a branch that the cloud doesn't have, as after the project was created again. */
async function flushUnlessGone(copy: Copy, record: BranchRecord | undefined): Promise<FlushEnd | null> {
  try {
    return await flushBranch(copy);
  } catch (error) {
    if (!record && error instanceof TransportError && error.status === 404) return null;
    throw error;
  }
}
