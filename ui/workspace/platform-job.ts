import { createPlatform } from '../bridge/platforms.ts';
import { createStore } from '../store/store.ts';
import { type FollowedJob, followJob, isUnderWay } from './followed-job.ts';
import { showNotice } from './notice.ts';
import { loadPlatforms } from './platforms.ts';

/** The last job stays, with how it ended, until the page loads again. */
export const platformJob = createStore<{ job: FollowedJob | null }>({ job: null });

export const isSettingUp = ({ job }: { job: FollowedJob | null }): boolean => isUnderWay(job);

let stopFollowing = () => {};

/** Resolves when the job has started. */
export async function setUpPlatform(platformId: string, customElementPrefix?: string): Promise<void> {
  const { jobId } = await createPlatform(platformId, customElementPrefix);
  stopFollowing();
  stopFollowing = followJob(jobId, platformId, (job) => {
    platformJob.set({ job });
    if (job.events.at(-1)?.type !== 'status' || isUnderWay(job)) return;
    void loadPlatforms();
    // The log that holds them may be out of sight.
    const warnings = job.events.flatMap((event) =>
      event.type === 'log' && event.message.startsWith('Warning: ') ? [event.message] : [],
    );
    if (warnings.length > 0) showNotice(warnings.join(' '), 'The library is set up, but not whole');
  });
}
