import './checks/error-notice.css';
import { useEffect, useState } from 'react';
import { isOwnServer } from '../../common/account/settings.ts';
import { signInToCorvalen } from '../account/sign-in.ts';
import { SignInButton } from '../account/sign-in-button.tsx';
import { useAttempt } from '../store/attempt.ts';
import { useStore } from '../store/store.ts';
import { openSettings } from '../workspace/page.ts';
import { refreshSettings, settings } from '../workspace/settings.ts';
import { classifyAgentError } from './checks/agent-error.ts';

export interface ErrorNoticeProps {
  /** What the run failed with, as it came. */
  raw: string;
  /** The agent is at work again, and the failure is what it works on. */
  fixing?: boolean;
  /** The run only waits, and asks again by itself at that time. */
  retryAt?: number | null;
}

/** Why a run failed, or doesn't get on, in plain words. */
export function ErrorNotice({ raw, fixing = false, retryAt = null }: ErrorNoticeProps) {
  const { headline, hint, isAboutProvider, needsLogin } = classifyAgentError(raw, useStore(settings, isOwnServer));
  const goesOn = fixing || retryAt !== null;
  return (
    <div className={`error-notice ${goesOn ? 'error-notice--fixing' : ''}`.trim()} role={goesOn ? 'status' : 'alert'}>
      <p className="error-notice__headline">{headline}</p>
      {fixing && <p className="error-notice__hint">The AI is fixing this automatically…</p>}
      {!fixing && retryAt !== null && <Countdown key={retryAt} until={retryAt} />}
      {!goesOn && (
        <>
          {needsLogin ? <Login hint={hint} /> : hint && <p className="error-notice__hint">{hint}</p>}
          {isAboutProvider && (
            <button type="button" className="error-notice__link" onClick={() => openSettings('provider')}>
              Open the provider’s settings
            </button>
          )}
          <details className="error-notice__details">
            <summary>Technical details</summary>
            <pre>{raw}</pre>
          </details>
        </>
      )}
    </div>
  );
}
ErrorNotice.displayName = 'ErrorNotice';

function Login({ hint }: { hint: string | undefined }) {
  const { isBusy, error, attempt } = useAttempt();
  const [isDone, setIsDone] = useState(false);
  // The services know of the end only since they were asked.
  useEffect(() => void refreshSettings(), []);
  const logIn = () =>
    attempt(async () => {
      await signInToCorvalen();
      await refreshSettings();
      setIsDone(true);
    });
  if (isDone) return <p className="error-notice__hint">You are logged in. Send your request again.</p>;
  return (
    <>
      <p className="error-notice__hint">{error ?? hint}</p>
      <div>
        <SignInButton size="small" isWaiting={isBusy} onSignIn={logIn}>
          Log in
        </SignInButton>
      </div>
    </>
  );
}

/** Read out once, not with every second. */
function Countdown({ until }: { until: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  const seconds = Math.max(0, Math.ceil((until - now) / 1000));
  return (
    <p className="error-notice__hint">
      The agent tries again by itself
      <span aria-hidden="true">{seconds > 0 ? ` in ${shortWait(seconds)}` : ' now'}</span>.
    </p>
  );
}

const shortWait = (seconds: number): string => (seconds > 90 ? `${Math.ceil(seconds / 60)} min` : `${seconds} s`);
