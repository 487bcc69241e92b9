/*
 * Lets the user choose an AI provider and fill in what that provider needs. The draft lives in the
 * form object passed in as a prop, while the settings store supplies what is already saved, such
 * as the account session. The chosen provider decides which fields appear, and they all edit the
 * same draft until it is saved.
 */
import { Sparkles } from 'lucide-react';
import { isPluginProvider } from '../../../common/account/settings.ts';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { Button, Card } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { settings } from '../../workspace/settings.ts';
import { ModelField } from '../ai-provider/model-field.tsx';
import { ApiKeyField, BaseUrlField } from '../ai-provider/own-key-fields.tsx';
import { type AiSettings, hasSession, isHosted, usesOwnKey } from '../ai-provider/provider-choice.ts';
import { ProviderField } from '../ai-provider/provider-field.tsx';
import { ownKeyOf } from '../ai-provider/provider-forms.ts';
import { FailureLine, Field, Hint, SuccessLine } from '../fields/field.tsx';
import type { SectionProps, SettingsSection } from './settings-section.ts';

export const provider: SettingsSection = {
  id: 'provider',
  label: 'AI Provider',
  description: 'Choose the model that powers Corvalen — hosted with your account, or your own key.',
  icon: Sparkles,
  Body: ProviderSection,
};

function ProviderSection({ ai }: SectionProps) {
  const stored = useStore(settings, (now) => now);
  const { provider } = ai.choice;
  // The button is disabled during a save, but Enter in the key field also lands here, so the check
  // stops a second save from starting.
  const save = () => {
    if (!ai.isSaving) void ai.save();
  };
  // Hosted AI gets the account field and no model list. Other providers get the model list, with
  // an address, key or plugin field where they call for one. The success line needs both a
  // finished save and a key that was not refused, so a saved but refused key does not read as a
  // success.
  return (
    <Card surface="inverted" padding="compact">
      <ProviderField settings={stored} ai={ai} />
      {ownKeyOf(provider)?.hasAddress && <BaseUrlField form={ai} />}
      {isHosted(provider) && <HostedField settings={stored} ai={ai} />}
      {usesOwnKey(provider) && <ApiKeyField form={ai} onEnter={save} />}
      {!isHosted(provider) && (
        <ModelField
          form={ai}
          unchosen="Select a model..."
          unready={
            isPluginProvider(provider)
              ? 'Enable and configure this plugin to load models'
              : `Save ${ai.needsKey ? 'an API key' : 'the address'} to load available models`
          }
        />
      )}
      {isPluginProvider(provider) && <PluginField isReady={ai.isReady} />}
      <div className="settings-page__actions">
        <Button size="small" variant={ai.isChanged ? 'primary' : 'secondary'} disabled={ai.isSaving} onClick={save}>
          {ai.isSaving ? 'Saving…' : 'Save changes'}
        </Button>
        {ai.isSaved && !ai.isKeyRefused && <SuccessLine>Settings saved.</SuccessLine>}
        <FailureLine>{ai.error}</FailureLine>
      </div>
    </Card>
  );
}

/**
 * The const assertion keeps the variants as literal types instead of widening them to string.
 */
const HOSTED_STATES = {
  ready: { variant: 'success', text: 'Ready' },
  ended: { variant: 'warning', text: 'Session ended' },
  signedOut: { variant: 'warning', text: 'Needs sign-in' },
} as const;

function HostedField({ settings, ai }: SectionProps & { settings: AiSettings }) {
  const { corvalenSignedIn, corvalenTeamName } = settings;
  // Being signed in is not enough to be ready: an account that is signed in but has no session
  // shows Session ended, and one that is not signed in shows Needs sign-in. Both get the log-in
  // button.
  const isReady = hasSession(settings);
  // A team called Design gives "Runs on Design's Corvalen account."; without a team name it says
  // "your".
  const owner = corvalenTeamName ? `${corvalenTeamName}'s` : 'your';
  return (
    <Field
      label="Hosted AI"
      state={HOSTED_STATES[isReady ? 'ready' : corvalenSignedIn ? 'ended' : 'signedOut']}
      action={
        !isReady && (
          <SignInButton size="small" disabled={ai.isSaving} isWaiting={ai.isSigningIn} onSignIn={() => ai.signIn(true)}>
            Log in
          </SignInButton>
        )
      }
    >
      <Hint>
        {isReady ? `Runs on ${owner} Corvalen account.` : 'Hosted AI runs on your Corvalen account. Sign in to use it.'}
      </Hint>
    </Field>
  );
}

/**
 * Offers no inputs of its own; readiness comes from the provider form, and setup happens in the
 * Plugins section.
 */
function PluginField({ isReady }: { isReady: boolean }) {
  return (
    <Field
      label="Plugin Authentication"
      state={isReady ? { variant: 'success', text: 'Ready' } : { variant: 'warning', text: 'Unavailable' }}
    >
      <Hint>
        Configure this provider from Settings → Plugins. Command providers receive the full request on stdin and can run
        local auth flows before streaming a response.
      </Hint>
    </Field>
  );
}
