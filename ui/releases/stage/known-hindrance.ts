import type { BackgroundSync } from '../../cloud/background-sync.ts';

/** Why the cloud isn't used, where the sentence says what to do about it. Null for all that may pass by itself. */
export const knownHindrance = ({ error, obstacle }: BackgroundSync): string | null =>
  obstacle === null || obstacle === 'unreachable' ? null : error;

/** Of a project that is in no cloud it is known that nothing is there. */
export const isInNoCloud = ({ obstacle }: BackgroundSync): boolean => obstacle === 'not-in-cloud';
