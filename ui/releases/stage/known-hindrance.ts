import type { SyncObstacle } from '../../../common/sync/obstacles.ts';
import type { BackgroundSync } from '../../cloud/background-sync.ts';

const TOLD: readonly (SyncObstacle | null)[] = [
  'paused',
  'git-at-work',
  'not-in-cloud',
  'no-project',
  'session-ended',
  'broken-settings',
];

/** Why the cloud isn't used, where the sentence says what to do about it. Null for all that may pass by itself. */
export const knownHindrance = ({ error, obstacle }: BackgroundSync): string | null =>
  TOLD.includes(obstacle) ? error : null;

/** Of a project that is in no cloud it is known that nothing is there. */
export const isInNoCloud = ({ obstacle }: BackgroundSync): boolean => obstacle === 'not-in-cloud';
