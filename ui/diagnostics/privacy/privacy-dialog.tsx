/*
 * Shows the two diagnostics choices, usage and error reports, with what each one means. It keeps
 * no state of its own: a press goes out through `onChange`, and the checkbox follows once new
 * `preferences` come in. Notes on delivery, waiting uploads and a failed save stand below, read
 * from the same props.
 */
import './privacy-dialog.css';
import type { DiagnosticsChoice, DiagnosticsPreferences } from '../../../common/account/product-metrics-types.ts';
import { Alert, Checkbox, ModalDialog } from '../../kit/kit.ts';
import { PRIVACY_POLICY_URL } from '../../terms/terms-version.ts';

/**
 * `useDiagnostics` answers null preferences until they are loaded, so whoever renders this has to
 * wait for them.
 */
interface PrivacyDialogProps {
  preferences: DiagnosticsPreferences;
  error: string | null;
  /**
   * Gets just the choice that was pressed, such as `{ usageEnabled: false }`. `save` lays it over
   * the latest wanted choice, so two quick presses don't undo each other.
   */
  onChange: (change: Partial<DiagnosticsChoice>) => void;
  onClose: () => void;
}

export function PrivacyDialog({ preferences, error, onChange, onClose }: PrivacyDialogProps) {
  // `error` and `isUnsaved` can both hold after a failed save. The error then wins, so the two
  // alerts don't stand together.
  const { usageEnabled, errorsEnabled, crashReportingConfigured, uploadError, isUnsaved } = preferences;
  return (
    <ModalDialog title="Privacy & diagnostics" width={480} onClose={onClose}>
      <div className="privacy-dialog">
        <Checkbox
          size="small"
          className="modal-field"
          checked={usageEnabled}
          onChange={(event) => onChange({ usageEnabled: event.target.checked })}
        >
          Share feature usage
        </Checkbox>
        <p className="modal-hint">
          Feature names, outcomes, timings, version, and platform help us find setup problems. A random installation ID
          links sessions; signed-in events are attributed to your account and team. Turning this off clears unsent
          events and resets the installation ID.
        </p>
        <Checkbox
          size="small"
          className="modal-field"
          checked={errorsEnabled}
          onChange={(event) => onChange({ errorsEnabled: event.target.checked })}
        >
          Share scrubbed error reports
        </Checkbox>
        <p className="modal-hint">
          Error types and application stack locations go to Sentry. Error messages, local paths, prompts, requests, and
          attachments are removed. Native memory dumps and session replay are disabled.
        </p>
        {!crashReportingConfigured && (
          <p className="modal-hint">
            Error delivery is not configured in this build. You can still send feedback or contact support.
          </p>
        )}
        {uploadError && (
          <p className="modal-hint">
            Usage uploads are waiting for a connection. Up to 500 events are retried for seven days.
          </p>
        )}
        <a href={PRIVACY_POLICY_URL} target="_blank" rel="noopener noreferrer">
          Privacy policy
        </a>
        {error && <Alert variant="error">{error}</Alert>}
        {isUnsaved && !error && (
          <Alert variant="warning">
            Your choice holds, but it isn't saved yet. Corvalen keeps trying for as long as it runs.
          </Alert>
        )}
      </div>
    </ModalDialog>
  );
}
