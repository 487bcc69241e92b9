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
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { type CloudContext, inCloudProject } from './in-cloud-project.ts';
import { serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use branches.';

export const registerBranchHandlers = () =>
  serve(branches, {
    listBranches: inCloudProject(SIGNED_OUT, ({ projectRoot, config }) => listBranches(projectRoot, config)),
    createBranch: moving(({ projectRoot, config }, { name }) => createBranch(projectRoot, config, name)),
    switchBranch: moving(({ projectRoot, config }, { name }) => switchBranch(projectRoot, config, name)),
    getBranchUpdateStatus: inCloudProject(SIGNED_OUT, ({ projectRoot, config }) =>
      getBranchUpdateStatus(projectRoot, config),
    ),
    updateBranchFromBase: moving(({ projectRoot, config }) => updateBranchFromBase(projectRoot, config)),
    closeBranch: inCloudProject(SIGNED_OUT, async ({ projectRoot, config }, { name }) => ({
      branch: await closeBranch(projectRoot, config, name),
    })),
  });

/** Whatever comes with another branch may name commands that nobody here has seen. */
function moving<Arguments extends unknown[], Reply>(
  work: (cloud: CloudContext, ...call: Arguments) => Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return inCloudProject(
    SIGNED_OUT,
    inSyncTurn(async (cloud: CloudContext, ...call: Arguments) => {
      const reply = await work(cloud, ...call);
      // A question to the user, for which nobody else has to wait.
      void askAboutProject(cloud.projectRoot);
      return reply;
    }),
  );
}
