/**
 * Moves the files on disk between the cloud's branches. They always belong to one of them: what was changed is in the
 * cloud before another takes its place, or goes along to a new one. Whoever calls this has the sync's turn.
 */
import {
  type BranchList,
  type BranchRecord,
  type CreateOutcome,
  DEFAULT_BRANCH,
  type SwitchOutcome,
  type UpdateOutcome,
} from '../../common/sync/branches.ts';
import { TransportError } from '../account/control-plane.ts';
import * as cloud from '../cloud/branches.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { checkOutBranch, finishCheckout, isCheckoutUnfinished } from '../sync/checkout.ts';
import { type FlushEnd, type FlushOptions, flushBranch } from '../sync/flush.ts';
import { requireOwnFiles } from '../sync/restored-files.ts';
import { openSyncIndex } from '../sync/sync-state.ts';
import { type Connection, undertake } from '../sync/undertaking.ts';
import { refusalFor } from './unsent-work.ts';

/** Where the files on disk are, and how the cloud is asked from there. */
interface Place {
  projectRoot: string;
  config: TransportConfig;
  shared: FlushOptions;
  /** That the files belong to. */
  current: string;
  /** The cloud may not have it any more. */
  record: BranchRecord | undefined;
}

export async function listBranches(projectRoot: string, config: TransportConfig): Promise<BranchList> {
  return { branches: await cloud.listBranches(config), current: await currentBranch(projectRoot) };
}

export function switchBranch(
  projectRoot: string,
  config: TransportConfig,
  name: string,
  connection?: Connection,
): Promise<SwitchOutcome> {
  return undertake(projectRoot, connection, async (shared): Promise<SwitchOutcome> => {
    let isFormerGone = false;
    // Files of two branches belong to none, and there is nothing to send from them.
    if (!(await isCheckoutUnfinished(projectRoot))) {
      if ((await currentBranch(projectRoot)) === name) return { ok: true };
      const left = await leave(await findPlace(projectRoot, config, shared));
      if (left.reason !== null) return { ok: false, reason: left.reason };
      isFormerGone = left.isGone;
    }
    await checkOutBranch(projectRoot, { ...config, branch: name }, shared, { isFormerGone });
    return { ok: true };
  });
}

/** Cuts a branch from "main" and moves to it. Nothing is cut while something keeps the files on their branch. */
export function createBranch(
  projectRoot: string,
  config: TransportConfig,
  name: string,
  connection?: Connection,
): Promise<CreateOutcome> {
  return undertake(projectRoot, connection, async (shared): Promise<CreateOutcome> => {
    await finishCheckout(projectRoot, config, connection);
    const place = await findPlace(projectRoot, config, shared);
    const { current, record } = place;
    let goesAlong = takesWorkAlong(record);
    if (!goesAlong) {
      const flushed = await flushUnlessGone(place);
      // The new branch begins with what "main" has by now. What that didn't take goes along, as does what is saved from here on.
      goesAlong = flushed === null || current === DEFAULT_BRANCH;
      const reason = goesAlong ? null : refusalToLeave(flushed, current);
      if (reason !== null) throw new Error(reason);
    }
    if (goesAlong) await requireOwnFiles(projectRoot);
    const branch = await cloud.createBranch(config, name, DEFAULT_BRANCH, shared.http);
    const target = { ...config, branch: branch.name };
    if (!goesAlong) {
      const { reason } = await leave(place);
      if (reason !== null) return { branch, ok: false, reason };
      await checkOutBranch(projectRoot, target, shared);
      return { branch, ok: true };
    }
    (await openSyncIndex(projectRoot)).forkBranch(branch.name, current);
    const reason = refusalFor(await flushBranch(projectRoot, target, shared), {
      conflicts: 'Resolve the pending sync conflicts on the new branch.',
      heldBack: `Branch '${branch.name}' takes no changes from here.`,
      action: 'sharing the new branch',
    });
    return reason === null ? { branch, ok: true } : { branch, ok: false, reason };
  });
}

/** Brings the current branch what "main" has got since it was cut. Units that both have changed stay, and are named. */
export function updateBranchFromBase(
  projectRoot: string,
  config: TransportConfig,
  connection?: Connection,
): Promise<UpdateOutcome> {
  return undertake(projectRoot, connection, async (shared): Promise<UpdateOutcome> => {
    await finishCheckout(projectRoot, config, connection);
    const branch = await currentBranch(projectRoot);
    const own = { ...config, branch };
    // The cloud goes by what the branch holds there.
    const before = await flushBranch(projectRoot, own, shared);
    const reason = refusalFor(before, {
      conflicts: 'Resolve the pending sync conflicts before getting the latest changes.',
      heldBack: `Branch '${branch}' only accepts changes through an approved change request.`,
      action: 'getting the latest changes',
    });
    if (reason !== null) return { ok: false, reason };
    const update = await cloud.updateBranchFromBase(config, branch, shared.http);
    const after = await flushBranch(projectRoot, own, shared);
    return { ok: true, tokensWritten: before.tokensWritten + after.tokensWritten, ...update };
  });
}

export async function getBranchUpdateStatus(projectRoot: string, config: TransportConfig) {
  return cloud.getBranchUpdateStatus(config, await currentBranch(projectRoot));
}

export async function closeBranch(projectRoot: string, config: TransportConfig, name: string): Promise<BranchRecord> {
  if (name === (await currentBranch(projectRoot))) throw new Error('Switch to another branch before closing this one.');
  return cloud.closeBranch(config, name);
}

async function currentBranch(projectRoot: string): Promise<string> {
  return (await openSyncIndex(projectRoot)).currentBranch();
}

async function findPlace(projectRoot: string, config: TransportConfig, shared: FlushOptions): Promise<Place> {
  const current = await currentBranch(projectRoot);
  const branches = await cloud.listBranches(config, shared.http);
  return { projectRoot, config, shared, current, record: branches.find(({ name }) => name === current) };
}

/** Whether the files stay as they are for a new branch, since the current one won't have them, or not without a review. */
function takesWorkAlong(record: BranchRecord | undefined): boolean {
  return record !== undefined && (record.status !== 'open' || !record.acceptsDirectPushes || record.requiresReview);
}

/** Sends what was changed here. Without a reason to stay, the files may give way to another branch's. */
async function leave(place: Place): Promise<{ reason: string | null; isGone: boolean }> {
  const { current, record } = place;
  // It takes nothing any more. Copies stay of what only this disk has.
  if (record && record.status !== 'open') return { reason: null, isGone: false };
  const flushed = await flushUnlessGone(place);
  return { reason: refusalToLeave(flushed, current), isGone: flushed === null };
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
async function flushUnlessGone({ projectRoot, config, shared, current, record }: Place): Promise<FlushEnd | null> {
  try {
    return await flushBranch(projectRoot, { ...config, branch: current }, shared);
  } catch (error) {
    if (!record && error instanceof TransportError && error.status === 404) return null;
    throw error;
  }
}
