/** Whose a branch is, for whoever works in this folder. */
import type { BranchStanding } from '../../common/sync/branches.ts';
import type { LocalCopy } from './copy.ts';
import { branchNotes, noteOnBranch } from './state/sync-notes.ts';

export function standingOf({ index }: LocalCopy, branch: string): BranchStanding | undefined {
  return branchNotes(index.scopedTo({ branch })).standing;
}

export function noteStanding({ index }: LocalCopy, branch: string, standing: BranchStanding): void {
  noteOnBranch(index.scopedTo({ branch }), { standing });
}

/** Of all branches of which it is noted. */
export function standings({ index }: LocalCopy): Record<string, BranchStanding> {
  const notes = Object.entries(index.readFile()?.notes ?? {});
  return Object.fromEntries(notes.flatMap(([branch, { standing }]) => (standing ? [[branch, standing]] : [])));
}
