import './checks/error-notice.css';
import { classifyAgentError } from './checks/agent-error.ts';

export interface ErrorNoticeProps {
  /** What the run failed with, as it came. */
  raw: string;
  /** The agent is at work again, and the failure is what it works on. */
  fixing?: boolean;
}

/** Why a run failed, in plain words. */
export function ErrorNotice({ raw, fixing = false }: ErrorNoticeProps) {
  const { headline, hint } = classifyAgentError(raw);
  const shownHint = fixing ? 'The AI is fixing this automatically…' : hint;
  return (
    <div className={`error-notice ${fixing ? 'error-notice--fixing' : ''}`.trim()} role="alert">
      <p className="error-notice__headline">{headline}</p>
      {shownHint && <p className="error-notice__hint">{shownHint}</p>}
      {!fixing && (
        <details className="error-notice__details">
          <summary>Technical details</summary>
          <pre>{raw}</pre>
        </details>
      )}
    </div>
  );
}
ErrorNotice.displayName = 'ErrorNotice';
