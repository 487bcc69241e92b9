/*
 * Puts the buttons for help and privacy in the status bar, asks at most one of two questions
 * beside them and shows the dialog that is open. The preferences from `useDiagnostics` steer it:
 * while `chosen` is false the question is about consent, and once it is true the one about the
 * first preview may follow. Answers and changes in the privacy dialog both go through the same
 * `save`. Without preferences only the feedback button and its dialog remain.
 */
import './beta-help-controls.css';
import { type ReactNode, useEffect, useState } from 'react';
import { trackUsageEvent } from '../bridge/usage-events.ts';
import { Alert, Button, type ButtonProps } from '../kit/kit.ts';
import { lazily } from '../store/lazily.tsx';
import { useStore } from '../store/store.ts';
import { tour } from '../workspace/tour.ts';
import { onceNobodyTypes } from '../workspace/typing.ts';
import { useFeedbackPrompt } from './feedback-prompt/use-feedback-prompt.ts';
import { PrivacyDialog } from './privacy/privacy-dialog.tsx';
import { useDiagnostics } from './privacy/use-diagnostics.ts';

/**
 * The import stands inside the function, so the dialog's module is requested when it is needed and
 * not together with the status bar.
 */
const FeedbackDialog = lazily(async () => (await import('../account/feedback-dialog.tsx')).FeedbackDialog);

/** For the status bar: feedback and privacy, and the two questions that the application asks by itself. */
export function BetaHelpControls() {
  const [openDialog, setOpenDialog] = useState<'feedback' | 'privacy' | null>(null);
  const { preferences, error, load, save } = useDiagnostics();
  const prompt = useFeedbackPrompt();
  // One thing at a time: whoever is new here is shown around first.
  const isBusyElsewhere = useStore(tour, (now) => now.isOpen || !now.isSeen);
  // The comparison with false matters: preferences that aren't there give undefined, and
  // `!preferences?.chosen` would ask before the stored answer is known.
  const asksForConsent = useOnceNobodyTypes(preferences?.chosen === false && !isBusyElsewhere);
  // Needs a saved answer to the first question, so the two can't show together. Whoever has the
  // feedback dialog open already isn't asked for feedback.
  const asksHowItFelt = useOnceNobodyTypes(
    preferences?.chosen === true && prompt.isTriggered && openDialog !== 'feedback' && !isBusyElsewhere,
  );
  // Loads on opening and on closing alike. The dialog doesn't wait for it: it opens with the
  // preferences at hand and gets the new ones as props.
  const showPrivacy = (isOpen: boolean) => {
    setOpenDialog(isOpen ? 'privacy' : null);
    void load();
  };

  return (
    <div className="beta-help-controls">
      <StatusBarButton onClick={() => setOpenDialog('feedback')}>Help & feedback</StatusBarButton>
      {preferences && <StatusBarButton onClick={() => showPrivacy(true)}>Privacy</StatusBarButton>}

      {asksForConsent && (
        <Question
          label="Optional beta diagnostics"
          text="Help improve the beta by sharing feature usage and scrubbed error reports. No prompts, source code, screenshots, or session recordings. Optional; change this in Privacy any time."
          yes={['Share usage & errors', () => save({ usageEnabled: true, errorsEnabled: true })]}
          no={['No thanks', () => save({ usageEnabled: false, errorsEnabled: false })]}
        >
          {error && <Alert variant="error">{error}</Alert>}
        </Question>
      )}
      {asksHowItFelt && (
        <Question
          label="Share your beta experience"
          text="Your first preview is ready. How did getting here feel?"
          yes={[
            'Share feedback',
            () => {
              // Both answers mark the prompt as answered, or it would still be due after the
              // dialog is closed.
              prompt.answer();
              setOpenDialog('feedback');
            },
          ]}
          no={[
            'Dismiss',
            () => {
              prompt.answer();
              trackUsageEvent('feedback_prompt_dismissed');
            },
          ]}
        />
      )}

      {openDialog === 'feedback' && <FeedbackDialog onClose={() => setOpenDialog(null)} />}
      {openDialog === 'privacy' && preferences && (
        <PrivacyDialog preferences={preferences} error={error} onChange={save} onClose={() => showPrivacy(false)} />
      )}
    </div>
  );
}
BetaHelpControls.displayName = 'BetaHelpControls';

/** A question that is asked stays, or it would come and go with every word that is written. */
function useOnceNobodyTypes(isDue: boolean): boolean {
  const [isAsked, setAsked] = useState(false);
  useEffect(() => {
    if (!isDue) return;
    // The callback may come after the question has ceased to be due. The flag then makes it do
    // nothing, as the wait itself isn't cancelled.
    let isWaiting = true;
    onceNobodyTypes(() => isWaiting && setAsked(true));
    return () => {
      isWaiting = false;
      // Forgets the earlier go-ahead, so a question that becomes due again waits for a pause in
      // typing again.
      setAsked(false);
    };
  }, [isDue]);
  // The effect's cleanup runs only after a render. Checking `isDue` here as well hides the
  // question in the very render in which it stops being due.
  return isDue && isAsked;
}

function StatusBarButton(props: ButtonProps) {
  // The caller's props are spread first, so the look set here wins over anything passed in.
  return <Button {...props} variant="secondary" inverted size="small" className="app-status-bar__action" />;
}

type Answer = [label: string, choose: () => void];

interface QuestionProps {
  label: string;
  text: string;
  yes: Answer;
  no: Answer;
  /**
   * Stands below the answers; the consent question uses it for the error of a failed save, which
   * leaves the buttons there for another try.
   */
  children?: ReactNode;
}

function Question({ label, text, yes, no, children }: QuestionProps) {
  return (
    <aside className="beta-consent" aria-label={label}>
      <p>{text}</p>
      <div className="beta-consent__answers">
        <Button size="small" onClick={yes[1]}>
          {yes[0]}
        </Button>
        <Button size="small" variant="secondary" onClick={no[1]}>
          {no[0]}
        </Button>
      </div>
      {children}
    </aside>
  );
}
