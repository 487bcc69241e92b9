import './checks/error-notice.css';
import { classifyAgentError } from './checks/agent-error.ts';

export interface ErrorNoticeProps {
  /** What the run failed with, as it came. */
  raw: string;
  /** The agent is at work again, and the failure is what it works on. */
  fixing?: boolean;
  /** The run only waits, and asks again by itself. */
  waiting?: boolean;
}

/** Why a run failed, or doesn't get on, in plain words. */
export function ErrorNotice({ raw, fixing = false, waiting = false }: ErrorNoticeProps) {
  const { headline, hint } = classifyAgentError(raw);
  const goesOn = fixing ? 'The AI is fixing this automatically…' : waiting && 'The agent tries again by itself.';
  const shownHint = goesOn || hint;
  return (
    <div className={`error-notice ${goesOn ? 'error-notice--fixing' : ''}`.trim()} role={goesOn ? 'status' : 'alert'}>
      <p className="error-notice__headline">{headline}</p>
      {shownHint && <p className="error-notice__hint">{shownHint}</p>}
      {!goesOn && (
        <details className="error-notice__details">
          <summary>Technical details</summary>
          <pre>{raw}</pre>
        </details>
      )}
    </div>
  );
}
ErrorNotice.displayName = 'ErrorNotice';
