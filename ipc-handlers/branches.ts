/*
 * Serves the branches contract, with a different way in depending on what a call does. Listing,
 * the update status and closing open a copy and run at once; creating, switching and updating go
 * through `moving`, which waits for the sync turn and reports progress to the window. Joining
 * takes its turn too, but opens the copy itself, once the turn has come.
 */
import { branches } from '../common/contract/branches.ts';
import type { CopyProgress } from '../common/sync/branches.ts';
import {
  closeBranch,
  createBranch,
  getBranchUpdateStatus,
  joinBranch,
  listBranches,
  switchBranch,
  updateBranchFromBase,
} from '../lib/branches/branches.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { type Copy, openCopy } from '../lib/sync/copy.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { withCopy, withCopyInTurn } from './in-cloud-project.ts';
import { type Desktop, inProject, serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use branches.';

export const registerBranchHandlers = ({ window }: Desktop) => {
  const tell = (progress: CopyProgress) => window.send('copy-progress', progress);
  return serve(branches, {
    listBranches: withCopy(SIGNED_OUT, listBranches),
    createBranch: moving(tell, (copy, { name }) => createBranch(copy, name)),
    switchBranch: moving(tell, (copy, { name, leavesUnsent }) => switchBranch(copy, name, { leavesUnsent })),
    joinBranch: inProject(inSyncTurn(async (projectRoot) => joinBranch(await openCopy(projectRoot)))),
    getBranchUpdateStatus: withCopy(SIGNED_OUT, getBranchUpdateStatus),
    updateBranchFromBase: moving(tell, updateBranchFromBase),
    closeBranch: withCopy(SIGNED_OUT, async (copy, { name }) => ({ branch: await closeBranch(copy, name) })),
  });
};

/**
 * At most about ten messages a second for one step.
 */
const TELLING_MS = 100;

/** Whatever comes with another branch may name commands that nobody here has seen. */
function moving<Arguments extends unknown[], Reply>(
  tell: (progress: CopyProgress) => void,
  work: (copy: Copy, ...call: Arguments) => Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return withCopyInTurn(SIGNED_OUT, async (copy: Copy, ...call: Arguments) => {
    // The copy is spread, not changed, and each call gets a limiter of its own, so one move's
    // timing doesn't silence the next one's first message.
    const reply = await work({ ...copy, onProgress: nowAndThen(tell) }, ...call);
    // A question to the user, for which nobody else has to wait.
    void askAboutProject(copy.projectRoot);
    return reply;
  });
}

/** Thousands of files would be as many messages. */
function nowAndThen(tell: (progress: CopyProgress) => void): (progress: CopyProgress) => void {
  let last = { step: '', at: 0 };
  return (progress) => {
    const now = Date.now();
    // A new step is told at once, a repeated one after 100 ms: the same step at 0, 40 and 120 ms
    // is told, dropped and told. A step's last progress may therefore be dropped.
    if (progress.step === last.step && now - last.at < TELLING_MS) return;
    last = { step: progress.step, at: now };
    tell(progress);
  };
}
