/*
 * Shows in the settings page whether the user is signed in to Corvalen, and offers the step to the
 * other state. The session, its end and the team come from the shared settings store, while the
 * actions, their error and the provider in use come from `ai`. The hint joins both sources, as the
 * account and the provider are chosen independently.
 */
import { CircleUserRound } from 'lucide-react';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { Button, Card } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { settings } from '../../workspace/settings.ts';
import { hasSession, isHosted } from '../ai-provider/provider-choice.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import type { SectionProps, SettingsSection } from './settings-section.ts';

/**
 * `AccountSection` can be named before it is declared because function declarations are hoisted.
 */
export const account: SettingsSection = {
  id: 'account',
  label: 'Account',
  description: 'Your Corvalen account and team. Cloud sync and collaboration use it whichever AI provider you choose.',
  icon: CircleUserRound,
  Body: AccountSection,
};

function AccountSection({ ai }: SectionProps) {
  const isSignedIn = useStore(settings, hasSession);
  // Matters only without a session: it makes the badge say "Session ended" instead of "Signed
  // out".
  const hasEnded = useStore(settings, (now) => now.corvalenSessionEnded);
  const team = useStore(settings, (now) => now.corvalenTeamName);
  // Hosted is tested first, so the provider's entry counts only for an own key. There an entry
  // with an error gives "can’t run on" its name and points to the AI Provider section. The
  // sentence is shown only to a signed-in user.
  const generation = isHosted(ai.choice.provider)
    ? 'Generation runs on Corvalen hosted AI.'
    : ai.entry.error
      ? `Generation can’t run on ${ai.entry.name}: see AI Provider.`
      : `Generation runs on ${ai.entry.name} with your own key.`;
  return (
    <Card surface="inverted" padding="compact" className="settings-page__account">
      <Field
        label="Corvalen account"
        state={
          isSignedIn
            ? { variant: 'success', text: 'Signed in' }
            : { variant: 'warning', text: hasEnded ? 'Session ended' : 'Signed out' }
        }
        action={
          isSignedIn ? (
            <Button variant="secondary" size="small" disabled={ai.isSaving} onClick={ai.signOut}>
              Log out
            </Button>
          ) : (
            <SignInButton size="small" disabled={ai.isSaving} isWaiting={ai.isSigningIn} onSignIn={() => ai.signIn()}>
              Log in
            </SignInButton>
          )
        }
      >
        <Hint>
          {isSignedIn
            ? `Signed in to ${team || 'Corvalen'}. ${generation}`
            : 'Sign in for cloud sync, releases, and team collaboration. You can keep generating with your own API key.'}
        </Hint>
      </Field>
      <FailureLine>{ai.error}</FailureLine>
    </Card>
  );
}
