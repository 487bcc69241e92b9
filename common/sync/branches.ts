import type { Manifest } from './components.ts';

/** Every cloud project has it, and every other branch is cut from it. */
export const DEFAULT_BRANCH = 'main';

export interface BranchRecord {
  name: string;
  /** Merged and closed ones take no more changes. */
  status: 'open' | 'merged' | 'closed';
  protected: boolean;
  /** Changes belong onto a branch of their own, even while this one still takes them directly. */
  requiresReview: boolean;
  acceptsDirectPushes: boolean;
  base: string | null;
  /** As the server writes it. */
  createdAt: string;
}

export interface BranchList {
  branches: BranchRecord[];
  /** The branch that the files on disk belong to. The list may lack it. */
  current: string;
  /** Of the branches that were on this disk, as far as it was noted. */
  standings: Record<string, BranchStanding>;
}

/**
 * What a branch is to whoever works here: started here or on their behalf, somebody else's that they change too, or
 * somebody else's that they only look at. That one is sent nothing.
 */
export type BranchStanding = 'own' | 'joined' | 'visited';

/** A unit that both branches have changed. */
export interface MergeConflict {
  name: string;
  /** Empty for the history from before platforms had names. */
  platform: string;
  sourceVersion: number;
  targetVersion: number;
  targetManifest: Manifest;
  targetSpecSha: string | null;
  /** Its files stand for themselves, as a library's own do: they are joined one by one, and nobody has to combine them. */
  isLoose?: boolean;
}

/** Said of a version that was made from one of the other branch, too: histories tell that nowhere else. */
export const mergedSummary = ({ targetVersion }: Pick<MergeConflict, 'targetVersion'>): string =>
  `Rebased onto target v${targetVersion}`;
export const mergedVersion = (summary: string | null): number | null =>
  Number(/^Rebased onto target v(\d+)$/.exec(summary ?? '')?.[1]) || null;

/** What the branch that this one was cut from has, and this one hasn't. */
export interface BranchUpdateResult {
  base: string;
  components: { name: string; platform: string; fromVersion: number; toVersion: number }[];
  /** How many changes of tokens. */
  tokens: number;
  conflicts: MergeConflict[];
  /** `corvalen.yml` and the guidance, where they have changed there. */
  texts: TextNews[];
}

/** `corvalen.yml`, and the system guidance: in this order, since the first says which tokens there are. */
export const TEXT_KINDS = ['config', 'guidance'] as const;
export type TextKind = (typeof TEXT_KINDS)[number];

export interface TextNews {
  kind: TextKind;
  /** Both say otherwise in the same place. Each keeps its own until somebody chooses. */
  isContested: boolean;
}

/** What is being done with the files on disk while another branch takes their place. */
export type CopyProgress = { step: 'sending' | 'placing' } | { step: 'fetching'; done: number; total: number };

/** The folder of what was replaced though no version in the cloud held it, as a path in the project. */
interface Replaced {
  replacedIn?: string;
}

/** Nothing on disk was replaced. */
export interface Refusal {
  ok: false;
  reason: string;
  /** What was changed on a branch that was only looked at, by name. It may be left behind, and is then kept. */
  unsent?: string[];
}

export type SwitchOutcome = ({ ok: true; standing?: BranchStanding | undefined } & Replaced) | Refusal;

/** With a branch it exists, also after a refusal. Without one, the cloud takes no such name, but would take the proposal. */
export type CreateOutcome = ({ branch: BranchRecord } & SwitchOutcome) | (Refusal & { branch: null; proposal: string });

export type UpdateOutcome =
  | ({
      ok: true;
      tokensWritten: number;
      /** Tokens that were changed here, and have given way to a later change of the base. */
      overruledTokens?: string[];
    } & BranchUpdateResult &
      Replaced)
  | Refusal;
