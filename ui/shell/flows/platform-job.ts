import type { PlatformJobEvent, PlatformJobStatus } from '../../../common/platform-job.ts';
import { createPlatform, onPlatformJobEvent } from '../../bridge/platforms.ts';
import { createStore } from '../../store/store.ts';
import { loadPlatforms } from './platforms.ts';

/** A set-up job as the studio follows it. */
export interface FollowedJob {
  id: string;
  platformId: string;
  status: PlatformJobStatus;
  /** In the order in which they came. */
  events: PlatformJobEvent[];
  error: string | null;
}

/** The last job stays, with how it ended, until the page loads again. */
export const platformJob = createStore<{ job: FollowedJob | null }>({ job: null });

export const isSettingUp = ({ job }: { job: FollowedJob | null }): boolean =>
  job?.status === 'queued' || job?.status === 'running';

let stopFollowing = () => {};

/** Resolves when the job has started. */
export async function setUpPlatform(platformId: string, customElementPrefix?: string): Promise<void> {
  const { jobId } = await createPlatform(platformId, customElementPrefix);
  stopFollowing();
  platformJob.set({ job: { id: jobId, platformId, status: 'running', events: [], error: null } });
  stopFollowing = onPlatformJobEvent(jobId, (event) => {
    const { job } = platformJob.get();
    if (job?.id !== jobId) return;
    const now = withEvent(job, event);
    platformJob.set({ job: now });
    if (event.type === 'status' && !isSettingUp({ job: now })) void loadPlatforms();
    // The reason comes after the news that the job has failed.
    if (now.status === 'success' || (now.status === 'failed' && now.error !== null)) stopFollowing();
  });
}

function withEvent(job: FollowedJob, event: PlatformJobEvent): FollowedJob {
  return {
    ...job,
    events: [...job.events, event],
    status: event.type === 'status' ? event.status : job.status,
    error: event.type === 'error' ? event.message : job.error,
  };
}
