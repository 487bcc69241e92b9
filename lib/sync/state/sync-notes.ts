/**
 * What is noted in a project's sync state before it is done, so that the next pass can tell a crash from an edit. A
 * note stands until it is taken back by `undefined`.
 */
import { ownMember } from '../../../common/values/records.ts';
import type { SyncIndex } from '../sync-state.ts';
import type { BranchNotes, CopyNotes, UnitNote } from './sync-file.ts';

type Change<Notes> = { [Note in keyof Notes]?: Notes[Note] | undefined };

/** The notes about the index's branch. */
export function branchNotes(index: SyncIndex, file = index.readFile()): BranchNotes {
  return ownMember(file?.notes, index.branch) ?? {};
}

export function noteOnBranch(index: SyncIndex, change: Change<BranchNotes>): void {
  const file = index.ensureFile();
  const { branch } = index;
  const notes = { ...ownMember(file.notes, branch), ...change } as BranchNotes;
  index.writeFile({ ...file, notes: { ...file.notes, [branch]: notes } });
}

/** The notes about the units of the index's branch and platform, by their names. */
export function unitNotes(index: SyncIndex, file = index.readFile()): Record<string, UnitNote> {
  return ownMember(branchNotes(index, file).units, index.platform) ?? {};
}

export function noteUnits(index: SyncIndex, change: Record<string, UnitNote | undefined>): void {
  const own = { ...unitNotes(index), ...change } as Record<string, UnitNote>;
  noteOnBranch(index, { units: { ...branchNotes(index).units, [index.platform]: own } });
}

/** The notes about the files on disk, whichever branch they belong to. */
export function copyNotes(index: SyncIndex): CopyNotes {
  return index.readFile()?.copy ?? {};
}

export function noteOnCopy(index: SyncIndex, change: Change<CopyNotes>): void {
  const file = index.ensureFile();
  index.writeFile({ ...file, copy: { ...file.copy, ...change } as CopyNotes });
}
