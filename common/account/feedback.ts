/** Product feedback: what the interface collects, and the limits that both halves hold it to. */

export const FEEDBACK_CATEGORIES = [
  { value: 'bug', label: 'Something is broken' },
  { value: 'idea', label: 'Feature idea' },
  { value: 'praise', label: 'Praise' },
  { value: 'other', label: 'Something else' },
] as const;
export type FeedbackCategory = (typeof FEEDBACK_CATEGORIES)[number]['value'];

export const FEEDBACK_MESSAGE_MIN = 10;
export const FEEDBACK_MESSAGE_MAX = 5000;

export interface Feedback {
  /** Stands for one exact content, so that the control plane recognises a repeated send. */
  submissionId: string;
  category: FeedbackCategory;
  message: string;
  /** The project that the feedback is about. */
  projectSlug: string | null;
  interviewOptIn: boolean;
  includeDiagnostics: boolean;
}

/** What "system details" holds, named as the control plane names it. */
export interface FeedbackDiagnostics {
  os_version: string;
  app_version: string;
  /** Operating system and processor, "darwin-arm64". */
  platform: string;
}

export function isSubmissionId(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f-]{36}$/i.test(value);
}
