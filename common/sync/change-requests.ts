import type { MergeConflict } from './branches.ts';

/** Asks for a branch to be added to another one. */
export interface ChangeRequest {
  id: number | string;
  title: string;
  description: string;
  status: 'open' | 'approved' | 'changes_requested' | 'merged' | 'closed';
  source: string;
  target: string;
  /** The author's name. */
  author: string;
  /** As the server writes it. */
  createdAt: string;
  mergedAt: string | null;
}

/** What adding a change request would change. */
export interface ChangeRequestDiff {
  components: {
    name: string;
    platform: string;
    /** "added" for a unit that only the source has. */
    kind: string;
    sourceVersion: number;
    targetVersion: number;
  }[];
  tokenChanges: number;
}

interface Flushed {
  /** The platforms some of whose work stayed on this disk, in ascending order. The request doesn't cover it. */
  unflushed: string[];
}

export type OpenedChangeRequest = Flushed &
  ({ ok: true; changeRequest: ChangeRequest } | { ok: false; error: 'no_changes'; message: string });

export type MergeAttempt = Flushed & ({ ok: true } | { ok: false; conflicts: MergeConflict[] });
