/*
 * Draws the card for hosted generation in the AI setup: the benefits, a button to sign in or go
 * on, and how the attempt went. It keeps no state of its own. `settings` tells whether there is an
 * account and for which team, `form` tells whether a save or sign-in is under way, and a click is
 * passed on to `onConnect`.
 */
import { Check } from 'lucide-react';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { Badge, Card, Icon } from '../../kit/kit.ts';
import type { AiSettings } from '../ai-provider/provider-choice.ts';
import type { AiProviderForm } from '../ai-provider/use-ai-provider.ts';
import { FailureLine, Hint, SuccessLine } from '../fields/field.tsx';

/**
 * Each text is also the React key of its list item, so no two may be equal.
 */
const BENEFITS = [
  'Hosted AI generation — no API keys, models, or token billing to manage',
  'Cloud sync, publishing, and team collaboration',
];

interface HostedOptionProps {
  settings: AiSettings;
  form: AiProviderForm;
  /**
   * Serves both wordings of the button, so the handler itself has to tell a user with a session
   * from one who must still sign in.
   */
  onConnect: () => void;
}

export function HostedOption({ settings, form, onConnect }: HostedOptionProps) {
  // A signed-in user may have no team name; the line about the team is then left out.
  const { corvalenSignedIn: isSignedIn, corvalenTeamName: team } = settings;
  return (
    <Card surface="inverted" padding="default">
      <h2 className="onboarding__card-title">
        Corvalen hosted AI
        {isSignedIn && (
          <Badge variant="success" size="extra-small">
            Logged in
          </Badge>
        )}
      </h2>
      <ul className="onboarding__benefits">
        {BENEFITS.map((benefit) => (
          <li key={benefit}>
            <Icon icon={Check} size="small" tone="success" />
            {benefit}
          </li>
        ))}
      </ul>
      {isSignedIn && team && <Hint>Using hosted AI for {team}.</Hint>}
      <SignInButton
        disabled={form.isSaving}
        isWaiting={form.isSigningIn}
        waitingLabel="Opening browser…"
        onSignIn={onConnect}
      >
        {isSignedIn ? 'Use hosted AI' : 'Log in or create account'}
      </SignInButton>
      {!isSignedIn && <Hint>Opens your browser. New to Corvalen? You create your account there.</Hint>}
      <FailureLine>{form.error}</FailureLine>
      {form.isSaved && <SuccessLine>Hosted AI is connected.</SuccessLine>}
    </Card>
  );
}
