/*
 * Offers a new sign-in once the session has ended, either as an alert above the page or in place
 * of it. Both forms get their button and error from `useSignIn`, which signs in, refreshes the
 * settings and then checks the cloud.
 */
import { LogIn } from 'lucide-react';
import { signInToCorvalen } from '../../account/sign-in.ts';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { checkNow } from '../../cloud/background-sync.ts';
import { Alert, EmptyState } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { refreshSettings } from '../../workspace/settings.ts';

/** Above what the page still knows. */
export function SignInAgain({ reason }: { reason: string }) {
  // An error of the attempt takes the place of `reason`, so the alert shows one text at a time.
  const { error, button } = useSignIn();
  return (
    <Alert variant="warning" announce={false} action={button}>
      {error ?? reason}
    </Alert>
  );
}

/** In place of the page's stages, of which nothing is known before. */
export function SignInFirst() {
  const { error, button } = useSignIn();
  return (
    <div className="releases-page__start">
      <EmptyState
        icon={LogIn}
        headingLevel="h1"
        title="Your Corvalen session has ended"
        description="Sign in again to see your copies, what waits for review and what is published. Until then your work stays on this computer."
        actions={button}
      />
      {error !== null && <Alert variant="error">{error}</Alert>}
    </div>
  );
}

function useSignIn() {
  const { isBusy, error, attempt } = useAttempt();
  const signIn = () =>
    attempt(async () => {
      // Each step waits for the one before. If signing in rejects, neither the settings nor the
      // sync are touched.
      await signInToCorvalen();
      await refreshSettings();
      await checkNow();
    });
  const button = (
    <SignInButton size="small" isWaiting={isBusy} onSignIn={signIn}>
      Sign in again
    </SignInButton>
  );
  return { error, button };
}
