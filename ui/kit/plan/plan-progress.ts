import type { PlanStepProps } from './plan-step.tsx';

export type PlanState = 'ready' | 'generating' | 'running';

type Step = Pick<PlanStepProps, 'title' | 'status'>;

/** How much of a plan is done, in per cent; what the host says counts before the steps do. */
export function planProgress(steps: Step[], given: number | undefined): number {
  const completed = steps.filter((step) => step.status === 'completed').length;
  const percent = given ?? (steps.length > 0 ? (completed / steps.length) * 100 : 0);
  return Math.min(100, Math.max(0, percent));
}

/** What a screen reader hears of the plan's state. */
export function planStatusText(state: PlanState, progress: number, steps: Step[]): string {
  if (state === 'generating') return 'Plan is being generated.';
  if (state === 'ready') return 'Plan is ready for review.';
  const running = firstTitle(steps, 'running');
  return `${Math.round(progress)} percent complete.${running ? ` Running: ${running}.` : ''}`;
}

export function planFailureText(steps: Step[]): string {
  const failed = firstTitle(steps, 'error');
  return failed ? `${failed} failed.` : '';
}

/** Titles may be any content; only a text can be read out inside a sentence. */
function firstTitle(steps: Step[], status: Step['status']): string | undefined {
  const title = steps.find((step) => step.status === status)?.title;
  return typeof title === 'string' ? title : undefined;
}
