/** Why a project can't be synced, where the studio goes by it. It is the `code` of a sync's failure. */
export const SYNC_OBSTACLES = [
  /** Git has put older files on the disk. */
  'paused',
  /** A merge or the like isn't finished. */
  'git-at-work',
  /** The folder belongs to no project of the team's, which is no mistake. */
  'not-in-cloud',
  /** The folder names a project that the team doesn't have. */
  'no-project',
  'session-ended',
  /** `corvalen.yml` doesn't parse, as with the marks of a merge in it. */
  'broken-settings',
  'unreachable',
] as const;
export type SyncObstacle = (typeof SYNC_OBSTACLES)[number];
