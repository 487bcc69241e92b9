import { signInToCorvalen } from '../../account/sign-in.ts';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { backgroundSync, checkNow } from '../../cloud/background-sync.ts';
import { Alert } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { refreshSettings } from '../../workspace/settings.ts';

/** What only the designer can clear out of the sync's way, and how. */
export function SyncHindrance() {
  const { error, obstacle } = useStore(backgroundSync, (now) => now);
  if (error === null) return null;
  if (obstacle === 'session-ended') return <SignInAgain reason={error} />;
  if (obstacle !== 'paused' && obstacle !== 'git-at-work' && obstacle !== 'broken-settings') return null;
  return (
    <Alert variant="warning" announce={false}>
      {error}
    </Alert>
  );
}

function SignInAgain({ reason }: { reason: string }) {
  const { isBusy, error, attempt } = useAttempt();
  const signIn = () =>
    attempt(async () => {
      await signInToCorvalen();
      await refreshSettings();
      await checkNow();
    });
  return (
    <Alert
      variant="warning"
      announce={false}
      action={
        <SignInButton size="small" isWaiting={isBusy} onSignIn={signIn}>
          Sign in again
        </SignInButton>
      }
    >
      {error ?? reason}
    </Alert>
  );
}
