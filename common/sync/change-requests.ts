import type { MergeConflict, TextKind } from './branches.ts';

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
  /** The tokens among them that the target has changed later, so that its value stays. */
  overruledTokens?: string[];
  texts: TextDifference[];
}

/** A text that the source has changed. */
export interface TextDifference {
  kind: TextKind;
  /** What the target says otherwise by now. All other changes fit beside each other. */
  clashes: TextClash[];
  /** Names the two texts as they were compared. */
  seen: string;
}

export interface TextClash {
  /** Empty for the whole text. */
  place: string;
  source: string;
  target: string;
}

interface Flushed {
  /** The platforms some of whose work stayed on this disk, in ascending order. The request doesn't cover it. */
  unflushed: string[];
}

export type OpenedChangeRequest = Flushed &
  ({ ok: true; changeRequest: ChangeRequest } | { ok: false; error: 'no_changes'; message: string });

export type MergeAttempt = Flushed & {
  /** The folder of texts that have given way, as a path in the project. */
  replacedIn?: string;
  /** The tokens that the target had changed later, so that its value stays. */
  overruledTokens?: string[];
} & (
    | { ok: true }
    | {
        ok: false;
        conflicts: MergeConflict[];
        /** Nothing was added, since nobody has chosen between these. */
        texts?: TextDifference[];
      }
  );
