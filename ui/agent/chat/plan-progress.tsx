/*
 * Sums up a plan in a single button line and a progress bar. Both are worked out from the step
 * statuses on each render; nothing is stored.
 */
import './plan-progress.css';
import { ProgressBar } from '../../kit/kit.ts';
import type { AgentPlan } from '../session/session-state.ts';

export interface PlanProgressProps {
  plan: AgentPlan;
  onView: () => void;
}

/** How far the agent is with the plan that was approved, in one line that opens it. */
export function PlanProgress({ plan: { title, steps }, onView }: PlanProgressProps) {
  const completed = steps.filter(({ status }) => status === 'completed').length;
  const hasFailed = steps.some(({ status }) => status === 'error');
  const running = steps.findIndex(({ status }) => status === 'running');
  // A running step comes first, else the first one not completed. With 5 steps, two completed and
  // the third failed, nothing runs: the line says step 3 of 5, the bar 2 of 5 in the error tone.
  const current = running === -1 ? steps.findIndex(({ status }) => status !== 'completed') : running;
  const isDone = current === -1;
  const step = isDone
    ? `All ${steps.length} steps done`
    : `Step ${current + 1} of ${steps.length}: ${steps[current]?.title}`;
  return (
    <section className="plan-progress" aria-label="Plan progress">
      <button type="button" className="plan-progress__step" title={`${title}: view the plan`} onClick={onView}>
        {step}
      </button>
      <ProgressBar
        className="plan-progress__bar"
        size="small"
        completed={completed}
        total={steps.length}
        label={`Plan progress: ${title}`}
        tone={hasFailed ? 'error' : isDone ? 'success' : 'neutral'}
      />
    </section>
  );
}
PlanProgress.displayName = 'PlanProgress';
