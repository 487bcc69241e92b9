/*
 * Checks a feedback draft and sends it to the control plane. The draft comes as `unknown`, so its
 * fields are read one by one; the id, the message's length and the category are checked in that
 * order, and the first that fails gives the error. The account is looked up only after that, so a
 * faulty draft is reported even when nobody is signed in.
 */
import { release } from 'node:os';
import {
  FEEDBACK_MESSAGE_MAX,
  FEEDBACK_MESSAGE_MIN,
  type FeedbackDiagnostics,
  isSubmissionId,
} from '../../common/account/feedback.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { accountAccess, askControlPlane } from './control-plane.ts';

/**
 * Half the time that requests to the control plane get by default.
 */
const TIME_LIMIT_MS = 15_000;

export function feedbackDiagnostics(appVersion: string): FeedbackDiagnostics {
  return { os_version: release(), app_version: appVersion, platform: `${process.platform}-${process.arch}` };
}

/** Answers the report number that the control plane gave the feedback. */
export async function sendFeedback(draft: unknown, appVersion: string): Promise<{ ok: true; id: number }> {
  const given = fieldsOf(draft);
  const category = filledText(given.category)?.trim();
  // Trimmed before it is measured, so spaces around it don't help to reach the minimum. A missing
  // message becomes empty and fails the length check.
  const message = filledText(given.message)?.trim() ?? '';
  if (!isSubmissionId(given.submissionId)) throw new Error('Please reopen the feedback form.');
  if (message.length < FEEDBACK_MESSAGE_MIN || message.length > FEEDBACK_MESSAGE_MAX) {
    throw new Error(`Use between ${FEEDBACK_MESSAGE_MIN} and ${FEEDBACK_MESSAGE_MAX} characters.`);
  }
  if (!category) throw new Error('Choose what your feedback is about.');

  const access = await accountAccess('Sign in to Corvalen to send feedback.');
  const diagnostics = feedbackDiagnostics(appVersion);
  // Both choices count only when they are exactly `true`; a missing one means no. The app's
  // version and platform are sent either way, the system's release only with the diagnostics.
  const { id } = await askControlPlane(access, '/api/feedback', {
    body: {
      submission_id: given.submissionId,
      interview_opt_in: given.interviewOptIn === true,
      diagnostics: given.includeDiagnostics === true ? diagnostics : null,
      category,
      message,
      app_version: diagnostics.app_version,
      platform: diagnostics.platform,
      project_slug: filledText(given.projectSlug),
    },
    timeLimit: TIME_LIMIT_MS,
    reasons: ['error', 'message'],
    failure: 'Could not send your feedback. Please try again.',
  });
  // A success without a whole number from 1 up counts as unconfirmed. A retry with the same draft
  // carries the same submission id.
  if (!Number.isSafeInteger(id) || (id as number) < 1) {
    throw new Error('The server did not confirm a report reference. Retry with the same draft.');
  }
  return { ok: true, id: id as number };
}
