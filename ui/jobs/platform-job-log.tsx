/*
 * Draws a job as a native details block, with the platform and status in its summary and the
 * events handed on to JobLog. It keeps no state of its own.
 */
import './platform-job-log.css';
import type { FollowedJob } from '../workspace/followed-job.ts';
import { JobLog } from './job-log.tsx';

/** Folds up once all went well, since it stays above the conversation. */
export function PlatformJobLog({ job: { platformId, status, events } }: { job: FollowedJob }) {
  // React touches `open` only when its value changes, so a block unfolded by hand after a success
  // stays open when drawn again.
  return (
    <section aria-label="Platform setup">
      <details className="platform-job" open={status !== 'success'}>
        <summary className="platform-job__header">
          <h2 className="platform-job__title">Platform setup: {platformId}</h2>
          <span className={`platform-job__status platform-job__status--${status}`}>{status}</span>
        </summary>
        <JobLog events={events} waiting="Waiting for output..." />
      </details>
    </section>
  );
}
