/** What of this copy a new version won't hold: a version is cut from what the cloud has on the shared branch. */
import { DEFAULT_BRANCH } from '../../../common/sync/branches.ts';
import type { Reason } from '../../../common/sync/reasons.ts';

/** How a pass has ended that was to bring everything into the cloud. */
export interface SyncOutcome {
  /** The branch that is open. */
  branch: string;
  /** Why not everything is there. */
  reasons: Reason[];
}

/** In sentences; none when the version will hold all. */
export function leftOutOf({ branch, reasons }: SyncOutcome): string[] {
  const elsewhere = `You are on “${branch}”. What you changed there isn’t part of the version until it is added to the shared copy.`;
  return [...(branch === DEFAULT_BRANCH ? [] : [elsewhere]), ...reasons.map(({ message }) => message)];
}
