/*
 * Shows the account part of the welcome screen: the signed-in name beside a team picker, or a line
 * with a log-in button, and below either one the error of a failed sign-in. Signing in runs as an
 * attempt, which supplies the waiting state and the error. The signed-in branch follows the props
 * alone, so it appears once the caller passes new ones.
 */
import { signInToCorvalen } from '../../account/sign-in.ts';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { Alert } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { TeamPicker } from './team-picker.tsx';
import type { WelcomeScreenProps } from './welcome-props.ts';

export interface AccountRowProps extends WelcomeScreenProps {
  isBusy: boolean;
}

export function AccountRow(props: AccountRowProps) {
  const { corvalenSignedIn = false, corvalenAccountLabel: label, onCorvalenSignedIn, isBusy } = props;
  const { error, isBusy: isSigningIn, attempt } = useAttempt();
  const signIn = () =>
    attempt(
      async () => {
        // The caller is told only after this has resolved, as it then reads the settings again; a
        // rejection skips the callback and becomes the error shown.
        await signInToCorvalen();
        await onCorvalenSignedIn();
      },
      (message) => message || 'Corvalen sign-in failed.',
    );
  return (
    <>
      {corvalenSignedIn ? (
        <div className="welcome__account">
          <span>Signed in {label ? `as ${label}` : 'to Corvalen'}</span>
          <TeamPicker disabled={isBusy} onSwitched={teamSwitch(props)} />
        </div>
      ) : (
        <p className="welcome__account">
          Have a Corvalen account?{' '}
          <SignInButton
            className="welcome__log-in"
            variant="ghost"
            size="small"
            isWaiting={isSigningIn}
            waitingLabel="Opening browser…"
            onSignIn={signIn}
          >
            Log in
          </SignInButton>{' '}
          to pick up your team's cloud projects.
        </p>
      )}
      {error && (
        <Alert variant="error" className="welcome__message">
          {error}
        </Alert>
      )}
    </>
  );
}

/** The studio behind the screen, if there is one, starts again under the new team. */
export const teamSwitch =
  ({ onClose, onTeamSwitched }: Pick<WelcomeScreenProps, 'onClose' | 'onTeamSwitched'>) =>
  async () => {
    // With a project behind the screen the page reloads and the callback is not called.
    if (onClose) window.location.reload();
    else await onTeamSwitched();
  };
