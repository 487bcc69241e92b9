import type { FileOfAgent } from '../../../common/project/project-scripts.ts';

/** What the agent asks the designer in the middle of a run, as the model words it, and what the designer answers. */

export interface QuestionnaireRequest {
  title: string;
  description?: string;
  sections: { heading?: string; fields: QuestionnaireField[] }[];
}

export interface QuestionnaireField {
  /** Unique in the questionnaire; the key of its answer. */
  id: string;
  type: 'text' | 'single_select' | 'multi_select' | 'boolean';
  /** The question. */
  label: string;
  description?: string;
  /** The choices of the two kinds that select. */
  options?: { value: string; label: string }[];
  default?: QuestionnaireValue;
}

/** A list for "multi_select", true or false for "boolean", else a text. */
export type QuestionnaireValue = string | string[] | boolean;

export type QuestionnaireAnswer =
  { status: 'submitted'; answers: Record<string, QuestionnaireValue> } | { status: 'skipped' };

export interface PlanProposal {
  title: string;
  steps: { title: string; detail: string }[];
}

export interface PlanReviewResult {
  status: 'approved' | 'approved_with_comment' | 'cancelled';
  /** Only with "approved_with_comment", and never blank. */
  comment?: string;
  /** Only with an approval. */
  image?: { media_type: string; data: string };
}

/** How far the agent is with its plan. The model may send anything, so the plan on screen may refuse it. */
export interface PlanStepUpdate {
  /** From 1. */
  step: number;
  status: 'running' | 'completed' | 'error';
  /** One line on what came out of it. */
  result?: string;
  error?: string;
}

export interface ScriptPermissionRequest {
  command: string;
  args: string[];
  /** Relative to the project root. */
  cwd?: string;
  /** What the studio itself says of it. */
  summary?: string;
  /** The model's own words. */
  reason?: string;
  /** What the agent has written of all that runs. */
  files?: readonly FileOfAgent[];
}

export interface ScriptPermission {
  status: 'allowed' | 'denied';
}
