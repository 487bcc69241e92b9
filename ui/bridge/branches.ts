/*
 * Offers the branch operations as client functions, and the progress of a copy as a subscription.
 */
import { branches } from '../../common/contract/branches.ts';
import type { Listener, Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { CopyProgress } from '../../common/sync/branches.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';

const named = (name: string) => ({ name });

export const listBranches = client(branches.listBranches);
export const createBranch = client(branches.createBranch, named);
/**
 * The flag is sent only when it is true; otherwise the record has no such key.
 */
export const switchBranch = client(branches.switchBranch, (name: string, leavesUnsent: boolean) => ({
  name,
  ...(leavesUnsent && { leavesUnsent }),
}));
export const joinBranch = client(branches.joinBranch);
export const getBranchUpdateStatus = client(branches.getBranchUpdateStatus);
export const updateBranchFromBase = client(branches.updateBranchFromBase);
export const closeBranch = client(branches.closeBranch, named);

export function onCopyProgress(listener: Listener<CopyProgress>): Unsubscribe {
  // Outside the desktop shell nothing is reported, but callers still get a function they can call
  // to stop.
  return isDesktopShell() ? getBridge().onStream('copy-progress', listener) : () => {};
}
