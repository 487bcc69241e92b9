import { branches } from '../common/contract/branches.ts';
import {
  closeBranch,
  createBranch,
  getBranchUpdateStatus,
  listBranches,
  switchBranch,
  updateBranchFromBase,
} from '../lib/branches/branches.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import type { Copy } from '../lib/sync/copy.ts';
import { withCopy, withCopyInTurn } from './in-cloud-project.ts';
import { serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use branches.';

export const registerBranchHandlers = () =>
  serve(branches, {
    listBranches: withCopy(SIGNED_OUT, listBranches),
    createBranch: moving((copy, { name }) => createBranch(copy, name)),
    switchBranch: moving((copy, { name }) => switchBranch(copy, name)),
    getBranchUpdateStatus: withCopy(SIGNED_OUT, getBranchUpdateStatus),
    updateBranchFromBase: moving(updateBranchFromBase),
    closeBranch: withCopy(SIGNED_OUT, async (copy, { name }) => ({ branch: await closeBranch(copy, name) })),
  });

/** Whatever comes with another branch may name commands that nobody here has seen. */
function moving<Arguments extends unknown[], Reply>(
  work: (copy: Copy, ...call: Arguments) => Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return withCopyInTurn(SIGNED_OUT, async (copy: Copy, ...call: Arguments) => {
    const reply = await work(copy, ...call);
    // A question to the user, for which nobody else has to wait.
    void askAboutProject(copy.projectRoot);
    return reply;
  });
}
