import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { PlatformJobEvent, PlatformJobStatus } from '../../common/platforms/platform-job.ts';
import { onPlatformJobEvent } from '../bridge/platforms.ts';

/** A set-up job as a screen follows it. */
export interface FollowedJob {
  id: string;
  platformId: string;
  status: PlatformJobStatus;
  /** In the order in which they came. */
  events: PlatformJobEvent[];
  error: string | null;
}

export const isUnderWay = (job: FollowedJob | null): boolean => job?.status === 'queued' || job?.status === 'running';

/**
 * Reports how the job stands, now and after each of its events, until it has ended. Call it as soon as the operation
 * that started the job has answered: earlier events are lost.
 */
export function followJob(id: string, platformId: string, report: (job: FollowedJob) => void): Unsubscribe {
  let job: FollowedJob = { id, platformId, status: 'running', events: [], error: null };
  const stop = onPlatformJobEvent(id, (event) => {
    job = withEvent(job, event);
    // The reason comes after the news that the job has failed.
    if (job.status === 'success' || (job.status === 'failed' && job.error !== null)) stop();
    report(job);
  });
  report(job);
  return stop;
}

function withEvent(job: FollowedJob, event: PlatformJobEvent): FollowedJob {
  return {
    ...job,
    events: [...job.events, event],
    status: event.type === 'status' ? event.status : job.status,
    error: event.type === 'error' ? event.message : job.error,
  };
}
