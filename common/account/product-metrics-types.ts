/** The usage events that may be recorded. Any other name is ignored. */
export const NAMES = [
  'first_launch',
  'app_opened',
  'app_crashed',
  'signup_started',
  'signup_completed',
  'signup_failed',
  'signin_started',
  'signin_completed',
  'signin_failed',
  'project_started',
  'project_created',
  'project_imported',
  'project_failed',
  'generation_started',
  'generation_completed',
  'generation_failed',
  'generation_cancelled',
  'preview_succeeded',
  'preview_failed',
  'meaningful_activity',
  'update_available',
  'update_downloaded',
  'update_installed',
  'update_failed',
  'feedback_opened',
  'feedback_submitted',
  'feedback_failed',
  'feedback_prompt_dismissed',
] as const;
export type ProductEventName = (typeof NAMES)[number];

export const WORKFLOWS = [
  'component',
  'tokens',
  'project',
  'import',
  'signin',
  'signup',
  'preview',
  'update',
  'feedback',
] as const;
export type Workflow = (typeof WORKFLOWS)[number];

export interface DiagnosticsChoice {
  /** Usage events are recorded and uploaded. */
  usageEnabled: boolean;
  /** Error reports may be sent. */
  errorsEnabled: boolean;
}

export interface DiagnosticsPreferences extends DiagnosticsChoice {
  /** The user has answered the question. */
  chosen: boolean;
  /** This build knows where error reports go. */
  crashReportingConfigured: boolean;
  uploadError: boolean;
  /** The choice holds, but a later start would not know of it yet. */
  isUnsaved: boolean;
  /** Events that wait for their upload. */
  queued: number;
}
