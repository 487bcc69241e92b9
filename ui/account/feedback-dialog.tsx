/*
 * Collects a piece of feedback in a modal form and, once the report is accepted, swaps the form
 * for a thank-you modal with the reference number. The state lives in useFeedback, which
 * FeedbackDialog calls once; the form gets the hook's whole result as a prop and writes its edits
 * back through it, so footer and fields work on one draft. Closing keeps a saved draft for the
 * next opening, whereas discarding removes it. While a report is being sent, the fields, the
 * discard button and dismissal are disabled.
 */
import './feedback-dialog.css';
import { useId, useRef } from 'react';
import { FEEDBACK_CATEGORIES, FEEDBACK_MESSAGE_MAX, type FeedbackCategory } from '../../common/account/feedback.ts';
import { Alert, Button, Checkbox, Label, Modal, Select, TextArea } from '../kit/kit.ts';
import { useFeedback } from './feedback/use-feedback.ts';
import { SUPPORT_EMAIL, SUPPORT_PAGE_URL } from './support.ts';

export interface FeedbackDialogProps {
  /** The project that the feedback is about. */
  projectSlug?: string | null | undefined;
  /**
   * Must take the dialog off the screen, as it has no open state of its own. It serves dismissal,
   * discarding and the Close button after sending alike.
   */
  onClose: () => void;
}

/** Open for as long as it is rendered. */
export function FeedbackDialog({ projectSlug, onClose }: FeedbackDialogProps) {
  // Turns undefined into null because the draft is kept as JSON, which drops undefined properties:
  // read back, such a draft would lack projectSlug and fail the validity check, which accepts only
  // null or a string.
  const feedback = useFeedback(projectSlug ?? null);
  const { isSending, canSend, reportNumber, send, discard } = feedback;
  const messageField = useRef<HTMLTextAreaElement>(null);

  // Tested against null, so any number counts as sent. The return stands after the hooks, which
  // React needs called in the same order on each render.
  if (reportNumber !== null) return <Thanks reportNumber={reportNumber} onClose={onClose} />;
  return (
    <Modal
      open
      onOpenChange={onClose}
      size="small"
      className="feedback-dialog"
      title="Send feedback"
      dismissible={!isSending}
      initialFocusRef={messageField}
      footer={
        <>
          <Button
            variant="secondary"
            size="small"
            disabled={isSending}
            onClick={() => {
              // Only the stored copy is removed; the text stays in the hook's state until closing
              // unmounts the dialog. Without the close, the next edit would store it again.
              discard();
              onClose();
            }}
          >
            Discard draft
          </Button>
          <Button size="small" loading={isSending} disabled={!canSend} onClick={send}>
            {isSending ? 'Sending…' : 'Send feedback'}
          </Button>
        </>
      }
    >
      <FeedbackForm feedback={feedback} messageField={messageField} />
    </Modal>
  );
}
FeedbackDialog.displayName = 'FeedbackDialog';

interface FeedbackFormProps {
  feedback: ReturnType<typeof useFeedback>;
  /**
   * Created by the dialog and attached here, since the modal needs it for the first focus while
   * the text area belongs to the form.
   */
  messageField: React.RefObject<HTMLTextAreaElement | null>;
}

/**
 * The counter shows the untrimmed length but sending needs the minimum after trimming, so ten
 * spaces read as 10 characters and leave the send button disabled. The hint spells out the minimum
 * of 10 and the 24 hours as plain text, apart from the constants behind them.
 */
function FeedbackForm({ feedback, messageField }: FeedbackFormProps) {
  // Diagnostics start as null and are loaded only when the box is ticked, so a restored draft with
  // the box already ticked shows the general sentence instead of the values.
  const { draft, isStored, isSending, error, diagnostics, change, includeDiagnostics } = feedback;
  const id = useId();
  return (
    <div className="feedback-dialog__form">
      {error && <Alert variant="error">{error} Your draft is still here. Retry or email support below.</Alert>}
      {!isStored && (
        <Alert variant="warning">This device cannot save the draft. Copy your message before closing.</Alert>
      )}
      <div className="feedback-dialog__field">
        <Label size="small" htmlFor={`${id}-category`}>
          What’s this about?
        </Label>
        <Select
          id={`${id}-category`}
          size="compact"
          disabled={isSending}
          value={draft.category}
          onChange={(event) => change({ category: event.target.value as FeedbackCategory })}
        >
          {FEEDBACK_CATEGORIES.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </div>
      <div className="feedback-dialog__field">
        <Label size="small" htmlFor={`${id}-message`}>
          Tell us more
        </Label>
        <TextArea
          id={`${id}-message`}
          ref={messageField}
          size="small"
          rows={6}
          maxLength={FEEDBACK_MESSAGE_MAX}
          disabled={isSending}
          placeholder="What were you doing, and what did you expect to happen?"
          aria-describedby={`${id}-limits`}
          value={draft.message}
          onChange={(event) => change({ message: event.target.value })}
        />
        <p className="feedback-dialog__hint" id={`${id}-limits`}>
          {draft.message.length}/{FEEDBACK_MESSAGE_MAX} characters · Minimum 10. Drafts stay on this device for 24
          hours.
        </p>
      </div>
      <p className="feedback-dialog__hint">
        Your app version, platform and {draft.projectSlug ? `project (${draft.projectSlug})` : 'account'} are attached.
        Don’t include passwords, API keys, or private source code.
      </p>
      <div className="feedback-dialog__choices">
        <Checkbox
          size="small"
          disabled={isSending}
          checked={draft.includeDiagnostics}
          onChange={(event) => includeDiagnostics(event.target.checked)}
        >
          Include system details (OS version only; no files or logs)
        </Checkbox>
        {draft.includeDiagnostics && (
          <p className="feedback-dialog__hint feedback-dialog__hint--nested">
            {diagnostics
              ? Object.entries(diagnostics)
                  .map(([key, value]) => `${key}: ${value}`)
                  .join(' · ')
              : 'System details will include the OS version, app version, and platform.'}
          </p>
        )}
        <Checkbox
          size="small"
          disabled={isSending}
          checked={draft.interviewOptIn}
          onChange={(event) => change({ interviewOptIn: event.target.checked })}
        >
          I’m open to an email invitation for a beta interview.
        </Checkbox>
      </div>
      <p className="feedback-dialog__hint">
        Can’t sign in or send this report?{' '}
        <a href={`mailto:${SUPPORT_EMAIL}?subject=${encodeURIComponent('Corvalen beta feedback')}`}>
          Email {SUPPORT_EMAIL}
        </a>{' '}
        or{' '}
        <a href={SUPPORT_PAGE_URL} target="_blank" rel="noopener noreferrer">
          open Help in your browser
        </a>
        . Copy your message into the email.
      </p>
    </div>
  );
}

function Thanks({ reportNumber, onClose }: { reportNumber: number; onClose: () => void }) {
  // The message field is gone by now, so the first focus goes to the Close button.
  const close = useRef<HTMLButtonElement>(null);
  return (
    <Modal
      open
      onOpenChange={onClose}
      size="small"
      className="feedback-dialog"
      title="Thanks — feedback sent"
      initialFocusRef={close}
      footer={
        <Button ref={close} size="small" onClick={onClose}>
          Close
        </Button>
      }
    >
      <p className="feedback-dialog__thanks">
        Your reference is <strong>#{reportNumber}</strong>. If we need more detail, we’ll email your account address.
        You can follow up at {SUPPORT_EMAIL} with this reference.
      </p>
    </Modal>
  );
}
