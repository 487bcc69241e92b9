/*
 * Holds the state of the feedback dialog and joins it to storage, the bridge and usage events.
 * Each edit is saved at once; sending clears the stored draft only after the report is accepted,
 * so a failure leaves it for a retry. Sending and gathering diagnostics are separate attempts, and
 * an error from sending is shown first.
 */
import { useEffect, useState } from 'react';
import {
  FEEDBACK_MESSAGE_MAX,
  FEEDBACK_MESSAGE_MIN,
  type FeedbackDiagnostics,
} from '../../../common/account/feedback.ts';
import { getFeedbackDiagnostics, sendFeedback } from '../../bridge/feedback.ts';
import { trackUsageEvent } from '../../bridge/usage-events.ts';
import { useAttempt } from '../../store/attempt.ts';
import {
  clearFeedbackDraft,
  type FeedbackDraft,
  newFeedbackDraft,
  readFeedbackDraft,
  saveFeedbackDraft,
} from './feedback-draft.ts';

/** One piece of feedback, from the stored draft to the report number that the control plane gives it. */
export function useFeedback(projectSlug: string | null) {
  // A stored draft wins and keeps its own projectSlug; the argument is only used for a new one.
  const [draft, setDraft] = useState(
    () => readFeedbackDraft(localStorage, Date.now()) ?? newFeedbackDraft(projectSlug),
  );
  const [isStored, setIsStored] = useState(true);
  const sending = useAttempt();
  const gathering = useAttempt();
  const [diagnostics, setDiagnostics] = useState<FeedbackDiagnostics | null>(null);
  const [reportNumber, setReportNumber] = useState<number | null>(null);

  useEffect(() => trackUsageEvent('feedback_opened', { workflow: 'feedback' }), []);

  const change = (part: Partial<FeedbackDraft>) => {
    // Every edit gets a new submissionId, so a retry of an unchanged draft repeats the id and a
    // changed one does not.
    const next = { ...draft, ...part, submissionId: crypto.randomUUID(), updatedAt: Date.now() };
    setDraft(next);
    setIsStored(saveFeedbackDraft(localStorage, next));
  };

  const includeDiagnostics = async (included: boolean) => {
    // Changed first, so the box stays ticked even if the details fail to load.
    change({ includeDiagnostics: included });
    if (!included) return;
    await gathering.attempt(
      async () => setDiagnostics(await getFeedbackDiagnostics()),
      () => 'Could not load diagnostics. You can still send feedback without them.',
    );
  };

  const message = draft.message.trim();
  const isSending = sending.isBusy;
  // The minimum counts the trimmed text, which is what gets sent, the maximum the text as typed.
  const canSend = !isSending && message.length >= FEEDBACK_MESSAGE_MIN && draft.message.length <= FEEDBACK_MESSAGE_MAX;

  const send = async () => {
    gathering.clearError();
    setIsStored(saveFeedbackDraft(localStorage, draft));
    const isSent = await sending.attempt(async () => {
      const { id } = await sendFeedback({ ...draft, message });
      clearFeedbackDraft(localStorage);
      setReportNumber(id);
    });
    trackUsageEvent(isSent ? 'feedback_submitted' : 'feedback_failed', { workflow: 'feedback' });
  };

  const discard = () => clearFeedbackDraft(localStorage);

  return {
    draft,
    isStored,
    isSending,
    error: sending.error ?? gathering.error,
    diagnostics,
    reportNumber,
    canSend,
    change,
    includeDiagnostics,
    send,
    discard,
  };
}
