import type { ComponentSyncResult } from '../../common/sync/components.ts';
import type { SyncObstacle } from '../../common/sync/obstacles.ts';
import type { SnapshotPublication } from '../../common/sync/snapshots.ts';
import type { TokenSyncReply } from '../../common/sync/token-operations.ts';

export interface SyncSummary {
  tokens: TokenSyncReply;
  components: ComponentSyncResult;
  /** Left out when there was something to settle first. */
  snapshot?: SnapshotPublication;
  /** Why the project's snapshot couldn't be published, which holds up nothing else. */
  snapshotFailure?: string;
}

/** What is known from the last passes. */
export interface Standing {
  /** Why the last pass failed. */
  error: string | null;
  /** What stood in its way, if that is known. */
  obstacle: SyncObstacle | null;
  /** What the last pass did that went through. */
  lastSummary: SyncSummary | null;
}
