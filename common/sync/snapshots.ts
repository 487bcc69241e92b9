/** The whole of a project's files, from which a new copy or a build in the cloud starts. */

/** What nobody has asked for may answer as the last time, where it would find nothing new. */
export interface Background {
  isBackground?: boolean;
}

export interface SnapshotEntry {
  /** SHA-256 in lower-case hex. */
  sha: string;
  /** In bytes. */
  size: number;
  executable: boolean;
}

/** By paths in the project, with "/" on every system. */
export type SnapshotManifest = Record<string, SnapshotEntry>;

export type SnapshotPublication =
  /** "unsettled" while the copy holds what "main" doesn't have: nobody has looked at it yet. */
  | { published: false; reason: 'no_project' | 'not_main' | 'unsettled' }
  | ({ published: false; reason: 'unchanged'; files: number } & LeftOutFiles)
  | ({ published: true; files: number; updatedAt: string | null } & LeftOutFiles);

interface LeftOutFiles {
  /** Their paths. Others go on with the versions that were published last. */
  tooLarge?: string[];
}
