import { Button, type ButtonProps } from '../kit/kit.ts';

export interface SignInButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** The user is expected to approve in the browser. */
  isWaiting: boolean;
  waitingLabel?: string;
  onSignIn: () => unknown;
}

/** The browser's page may be closed without an answer, of which nobody tells us. So another one can be opened at once. */
export function SignInButton({
  isWaiting,
  waitingLabel = 'Waiting for approval…',
  onSignIn,
  disabled,
  children,
  ...rest
}: SignInButtonProps) {
  return (
    <>
      <Button {...rest} disabled={disabled || isWaiting} onClick={onSignIn}>
        {isWaiting ? waitingLabel : children}
      </Button>{' '}
      {isWaiting && (
        <Button {...rest} variant={rest.variant ?? 'secondary'} disabled={disabled} onClick={onSignIn}>
          Open the browser again
        </Button>
      )}
    </>
  );
}
