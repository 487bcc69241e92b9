/**
 * Versions of the units that travel whole, such as a component or a recipe, as both halves tell of them. A unit's line
 * of versions belongs to one branch and one platform's library.
 */

/** The key of the history from before platforms had names. */
export const UNQUALIFIED_PLATFORM = '';

/** The SHA-256 of each file's bytes in lower-case hex, by its path in the unit with "/" on every system. */
export type Manifest = Record<string, string>;

/** The version that the cloud holds while someone writes on top of an older one. */
export interface ServerHead {
  currentVersion: number;
  currentManifest: Manifest;
  currentSpecSha: string | null;
}

export type PushOutcome =
  | {
      ok: true;
      version: number;
      /** "major", "minor" or "patch"; null where the server gives none. */
      bump: string | null;
    }
  | { ok: false; conflict: ServerHead };

/** Of a library's own files, `kept` names those that both branches have changed, and that stayed as this copy has them. */
export type MergedPush = PushOutcome & { kept?: string[]; folder?: string };

export type RevertOutcome = { ok: true; version: number; revertedFrom: number } | { ok: false; conflict: ServerHead };

/** What the project's cloud copy holds on the current branch. */
export interface RemotePlatforms {
  platforms: string[];
  /** The project's history bears the names of its platforms. */
  multiPlatform: boolean;
  defaultPlatform: string | null;
}

export interface ComponentHistoryEntry {
  version: number;
  parentVersion: number;
  summary: string | null;
  specSha: string | null;
  bump: string | null;
  author: string | null;
  /** As the server writes it. */
  createdAt: string;
}

export interface ComponentDetail {
  name: string;
  /** The version of the branch's head. */
  version: number;
  manifest: Manifest;
  specSha: string | null;
  /** The newest first. */
  history: ComponentHistoryEntry[];
}

export interface ComponentVersionDetail extends ComponentHistoryEntry {
  name: string;
  manifest: Manifest;
  /** The branch's head at the time of the request. */
  headVersion: number;
}

/** Both sides changed a unit since they last agreed. */
export interface ComponentConflict {
  name: string;
  /** The version that this copy's is based on; 0 without one. */
  base: number;
  conflict: ServerHead;
  platform: string;
  /** For what a library needs around its components: the files that it is about. All others are joined. None for a component. */
  contested?: string[];
  /** In a folder that sorts components, where the one lies to which all these files belong. */
  folder?: string;
}

/** What a file holds, as it crosses the bridge: its text, or all else as a `data:` address, which a page can show. */
export type FileContent = string | { address: string };

/** By the keys of the files. */
export type UnitContents = Record<string, FileContent>;

export type FileSide = 'theirs' | 'mine';

/** Whose file stays, by its key. */
export type FileChoice = Readonly<Record<string, FileSide>>;

/** A file in two versions of a unit; null where one doesn't have it. */
export interface ComparedFile {
  name: string;
  theirs: FileContent | null;
  mine: FileContent | null;
  /** Null for a file that is the same in both, or was joined: both then hold the joined text. */
  changedBy: FileSide | 'both' | null;
}

/** What two people have made of a unit. */
export interface BothVersions {
  files: ComparedFile[];
  /** The folder of what only this copy had, as a path in the project; null for none. */
  replacedIn: string | null;
}

export interface ComponentSyncResult {
  pushed: { name: string; version: number; bump: string | null; platform: string }[];
  pulled: { name: string; version: number }[];
  conflicts: ComponentConflict[];
  unchanged: string[];
  /** Left out where there are none. */
  invalidSpecs?: { name: string; platform: string; message: string }[];
  /** What can't be synced as it is, here or in the cloud, and why. Left out where there is nothing. */
  leftOut?: { name: string; platform: string; message: string }[];
  /** Files that can't travel, though the rest of their units does, with their paths in the project. Left out where there are none. */
  leftBehind?: { name: string; platform: string; message: string; file?: string }[];
  /** Pictures and the like of which nobody has sent more than a remainder. Left out where there are none. */
  damaged?: { name: string; platform: string; message: string }[];
  /** Files that a power cut had emptied, and that were taken from the cloud again, by their paths in the project. */
  refilled?: string[];
  /** What was changed here on a branch that doesn't take it, as a protected one: it waits for a new branch. */
  heldBack?: { name: string; platform: string }[];
  /** The folder of what was replaced though the cloud didn't have it, as a path in the project. */
  replacedIn?: string;
  /** The history from before platforms had names belongs to another platform than the one that was to be synced. */
  skipped?: { platform: string; indexedPlatform: string };
  /** The platforms whose libraries were synced, in this order. */
  platforms?: string[];
}
