import type { PlanProposal, PlanStepUpdate } from '../tools/questions.ts';
import type { AgentPlan } from './session-state.ts';

/** Stands on the screen while the model still writes. */
export const PLAN_IN_THE_MAKING: AgentPlan = { phase: 'drafting', title: 'Drafting a plan', steps: [] };

export function planInReview({ title, steps }: PlanProposal): AgentPlan {
  return { phase: 'review', title, steps: steps.map(({ title, detail }) => ({ title, detail, status: 'pending' })) };
}

/** The plan with the update, or the sentence that tells the model why it can't have it. */
export function updatePlan(
  plan: AgentPlan | null,
  { step, status, result, error }: PlanStepUpdate,
): AgentPlan | string {
  if (plan?.phase !== 'running') return 'there is no approved plan to update. Call present_plan first.';
  const { steps } = plan;
  const old = steps[step - 1];
  if (!old) return `the plan has ${steps.length} steps; step ${step} does not exist.`;
  const { title, detail } = old;
  return { ...plan, steps: steps.with(step - 1, { title, detail, status, result, error }) };
}
