import './plan-progress.css';
import { Button, ProgressBar } from '../../kit/kit.ts';
import type { AgentPlan } from '../session/session-state.ts';

export interface PlanProgressProps {
  plan: AgentPlan;
  onView: () => void;
}

/** How far the agent is with the plan that was approved. */
export function PlanProgress({ plan: { title, steps }, onView }: PlanProgressProps) {
  const completed = steps.filter(({ status }) => status === 'completed').length;
  const hasFailed = steps.some(({ status }) => status === 'error');
  const running = steps.findIndex(({ status }) => status === 'running');
  const current = running === -1 ? steps.findIndex(({ status }) => status !== 'completed') : running;
  const isDone = current === -1;
  return (
    <section className="plan-progress" aria-label="Plan progress">
      <div className="plan-progress__summary">
        <p className="plan-progress__title">{title}</p>
        <p className="plan-progress__step">
          {isDone
            ? `All ${steps.length} steps done`
            : `Step ${current + 1} of ${steps.length}: ${steps[current]?.title}`}
        </p>
      </div>
      <Button variant="tertiary" size="small" onClick={onView}>
        View plan
      </Button>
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
