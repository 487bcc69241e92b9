import type {
  BranchList,
  BranchRecord,
  BranchUpdateResult,
  CreateOutcome,
  SwitchOutcome,
  UpdateOutcome,
} from '../sync/branches.ts';
import { family, operation, outside } from './operation.ts';
import { filled, record } from './shapes.ts';

const desktopOnly = outside.fails('Branches are only available in the desktop app.');
const named = record({ name: filled });

export const branches = family({
  listBranches: operation<void, BranchList>(desktopOnly),
  /** Moves the files on disk to the new branch, or takes their changes along where the current one takes none. */
  createBranch: operation<{ name: string }, CreateOutcome>(desktopOnly, named),
  switchBranch: operation<{ name: string }, SwitchOutcome>(desktopOnly, named),
  /** What `updateBranchFromBase` would bring to the current branch. */
  getBranchUpdateStatus: operation<void, BranchUpdateResult>(desktopOnly),
  updateBranchFromBase: operation<void, UpdateOutcome>(desktopOnly),
  /** Any but the current one. */
  closeBranch: operation<{ name: string }, { branch: BranchRecord }>(desktopOnly, named),
});
