import type {
  BranchList,
  BranchRecord,
  BranchUpdateResult,
  CreateOutcome,
  SwitchOutcome,
  UpdateOutcome,
} from '../sync/branches.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, optional, record } from './shapes.ts';

const desktopOnly = outside.fails('Branches are only available in the desktop app.');
const named = record({ name: filled });

export const branches = family({
  listBranches: operation<BranchList>(desktopOnly),
  /** Moves the files on disk to the new branch, or takes their changes along where the current one takes none. */
  createBranch: operation<CreateOutcome>(desktopOnly).taking(named),
  switchBranch: operation<SwitchOutcome>(desktopOnly).taking(
    record({
      name: filled,
      /** What was changed on a branch that was only looked at isn't sent anywhere. Copies stay. */
      leavesUnsent: optional(flag),
    }),
  ),
  /** From now on the current branch, which was only looked at, gets what is changed here. */
  joinBranch: operation<{ ok: true }>(desktopOnly),
  /** What `updateBranchFromBase` would bring to the current branch. */
  getBranchUpdateStatus: operation<BranchUpdateResult>(desktopOnly),
  updateBranchFromBase: operation<UpdateOutcome>(desktopOnly),
  /** Any but the current one. */
  closeBranch: operation<{ branch: BranchRecord }>(desktopOnly).taking(named),
});
