import './platform-job-log.css';
import type { FollowedJob } from '../workspace/followed-job.ts';
import { JobLog } from './job-log.tsx';

export function PlatformJobLog({ job: { platformId, status, events } }: { job: FollowedJob }) {
  return (
    <section className="platform-job" aria-label="Platform setup">
      <header className="platform-job__header">
        <h2 className="platform-job__title">Platform setup: {platformId}</h2>
        <span className={`platform-job__status platform-job__status--${status}`}>{status}</span>
      </header>
      <JobLog events={events} waiting="Waiting for output..." />
    </section>
  );
}
