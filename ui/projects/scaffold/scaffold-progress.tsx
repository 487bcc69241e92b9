/*
 * Draws the state of a project creation job: a progress bar, the list of stages, the job's log
 * and, at its end, a way onward. On each render the job and a clock reading go to
 * scaffoldProgress, which works out the percentage and the state of each stage. The clock is the
 * one piece of state held here, and it moves the bar between two job events. The job's status then
 * picks the ending: Continue reloads the window after a success, Back hands over to onBack after a
 * failure.
 */
import './scaffold-progress.css';
import { ArrowRight, Check, Circle, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { JobLog } from '../../jobs/job-log.tsx';
import { npmTrouble } from '../../jobs/npm-trouble.ts';
import { Alert, Button, Heading, Icon, Logo, ProgressBar, Spinner } from '../../kit/kit.ts';
import { type FollowedJob, isUnderWay } from '../../workspace/followed-job.ts';
import { type Stage, scaffoldProgress } from './scaffold-stages.ts';

export interface ScaffoldProgressProps {
  job: FollowedJob;
  directory: string;
  onBack: () => void;
}

/**
 * Queued and running share a tone, so the bar changes colour when the job has ended and not
 * before.
 */
const TONES = { queued: 'neutral', running: 'neutral', success: 'success', failed: 'error' } as const;

/** A project as it comes into being, with what its tools say. */
export function ScaffoldProgress({ job, directory, onBack }: ScaffoldProgressProps) {
  const { status, error, events } = job;
  // The clock re-renders this component every second, and without that the bar would stand still
  // during a long step that sends no events. Once isUnderWay turns false the reading freezes, so
  // the bar of a failed job stays where it was.
  const { percent, stages } = scaffoldProgress(job, useNow(isUnderWay(job)));
  return (
    <div className="scaffold">
      <Logo surface="dark" />
      <header className="scaffold__header">
        <Heading level="h1" size="section">
          Setting up your project
        </Heading>
        <span className={`scaffold__status scaffold__status--${status}`} role="status">
          {status}
          <span className="visually-hidden">{stages.find(({ state }) => state === 'running')?.title}</span>
        </span>
        <p className="scaffold__directory">{directory}</p>
      </header>
      <ProgressBar label="Project setup" value={percent} tone={TONES[status]} />
      <div className="scaffold__work">
        <ol className="scaffold__stages">
          {stages.map((stage) => (
            <li key={stage.title} className={`scaffold__stage scaffold__stage--${stage.state}`}>
              <StageSign state={stage.state} />
              {stage.title}
            </li>
          ))}
        </ol>
        <JobLog events={events} waiting="Starting..." />
      </div>
      {status === 'failed' && error && (
        <Alert variant="error" heading={npmTrouble(events)}>
          {error}
        </Alert>
      )}
      {status === 'success' && (
        <div className="scaffold__end">
          <Button autoFocus trailingIcon={<Icon icon={ArrowRight} />} onClick={() => window.location.reload()}>
            Continue
          </Button>
        </div>
      )}
      {status === 'failed' && (
        <div className="scaffold__end">
          <Button variant="secondary" autoFocus onClick={onBack}>
            Back
          </Button>
          Your choices are kept for the next try.
        </div>
      )}
    </div>
  );
}

/**
 * The labels read as a prefix to the title that follows, as in "Done: Packages". A pending stage
 * falls through to the unlabelled circle. The spinner stays silent because the hidden text in the
 * status line already names the running stage.
 */
function StageSign({ state }: Pick<Stage, 'state'>) {
  if (state === 'running') return <Spinner size="small" announce={false} />;
  if (state === 'done') return <Icon icon={Check} size="small" tone="success" aria-label="Done:" />;
  if (state === 'failed') return <Icon icon={X} size="small" tone="error" aria-label="Failed:" />;
  return <Icon icon={Circle} size="small" />;
}

/** The time, read every second while it matters. */
function useNow(isTicking: boolean): number {
  // Date.now is passed uncalled, so React reads the clock once, for the first render.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isTicking) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Runs when ticking stops and when the component goes away; without it the interval would go
    // on setting state.
    return () => clearInterval(timer);
  }, [isTicking]);
  return now;
}
