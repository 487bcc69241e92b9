/*
 * Takes the user through generating with a key of their own: provider, then key or address, then
 * model, with an optional Corvalen login at the end. The entries live in `form`, which the fields
 * and the button share. Two flags derived from it, `hasTyped` and `hasAddress`, decide what Enter
 * does and what the button says and allows. Once a save has been answered with models, the view
 * moves to the model field.
 */
import { useEffect, useRef } from 'react';
import { SignInButton } from '../../account/sign-in-button.tsx';
import { Button, Radio, RadioGroup } from '../../kit/kit.ts';
import { ModelField } from '../ai-provider/model-field.tsx';
import { ApiKeyField, BaseUrlField } from '../ai-provider/own-key-fields.tsx';
import type { AiSettings } from '../ai-provider/provider-choice.ts';
import { ownKeyOf, PROVIDER_FORMS } from '../ai-provider/provider-forms.ts';
import type { AiProviderForm } from '../ai-provider/use-ai-provider.ts';
import { FailureLine, Field, Hint, SuccessLine } from '../fields/field.tsx';

/**
 * Providers without `ownKey` drop out, since an empty array adds nothing to the flattened list.
 * For the others the `ownKey` fields are lifted beside the provider's id, which becomes `value`.
 */
const OWN_KEY_PROVIDERS = Object.entries(PROVIDER_FORMS).flatMap(([value, { ownKey }]) =>
  ownKey ? [{ value, ...ownKey }] : [],
);

interface OwnKeyOptionProps {
  settings: AiSettings;
  form: AiProviderForm;
}

export function OwnKeyOption({ settings, form }: OwnKeyOptionProps) {
  const { choice, isReady, isKeyRefused, isSaving, models, needsKey } = form;
  const answer = useRef<HTMLDivElement>(null);
  // Saving alone is not the answer: the model list must have finished loading, and the key must
  // not have been refused. After a refusal the view stays put, because the key is what needs
  // attention.
  const hasAnswer = form.isSaved && !models.isLoading && !isKeyRefused;
  // A key is only as good as the provider's answer to it, which may lie below the window's edge.
  useEffect(() => {
    // With `nearest` nothing moves if the model field is already in full view.
    if (hasAnswer) answer.current?.scrollIntoView({ block: 'nearest' });
  }, [hasAnswer]);
  // A key of nothing but spaces counts as not typed.
  const hasTyped = choice.apiKey.trim() !== '';
  // An address is saved by itself only where no key is needed and none was typed, and only while
  // there is something to save. With `isReady` true and `isChanged` false this is false, and the
  // button says "Saved"; one edit that sets `isChanged` turns it into "Save address".
  const hasAddress = !needsKey && !hasTyped && (!isReady || form.isChanged);
  // Enter doesn't pass through the button, so a disabled button wouldn't stop it: `isSaving` is
  // checked here to keep a second save from starting during the first. Enter is also stricter.
  // With a ready provider and nothing typed or changed the button can still save, but Enter does
  // nothing.
  const save = () => {
    if ((hasTyped || hasAddress) && !isSaving) void form.save();
  };
  return (
    <div className="onboarding__own-key">
      <RadioGroup
        className="onboarding__providers"
        legend="Provider"
        size="small"
        value={choice.provider}
        onValueChange={form.choose}
      >
        {OWN_KEY_PROVIDERS.map(({ value, label, description }) => (
          <Radio key={value} value={value} className="onboarding__provider">
            {label}
            <span className="onboarding__provider-description">{description}</span>
          </Radio>
        ))}
      </RadioGroup>
      {ownKeyOf(choice.provider)?.hasAddress && <BaseUrlField form={form} />}
      <ApiKeyField form={form} onEnter={save}>
        <Button
          variant="secondary"
          disabled={isSaving || !(hasTyped || hasAddress || (isReady && !isKeyRefused))}
          onClick={() => form.save()}
        >
          {isSaving
            ? 'Saving…'
            : hasAddress
              ? 'Save address'
              : isReady && !hasTyped && !isKeyRefused
                ? 'Saved'
                : 'Save key'}
        </Button>
      </ApiKeyField>
      <FailureLine>{form.error}</FailureLine>
      {form.isSaved && models.isLoading && <SuccessLine>Saved. Loading available models…</SuccessLine>}
      <div ref={answer}>
        <ModelField
          form={form}
          unchosen="Select a model…"
          unready={`Save your ${needsKey ? 'API key' : 'address'} to load available models`}
        />
      </div>
      <AccountField settings={settings} form={form} />
    </div>
  );
}

/**
 * `signIn(false)` is the call that `connectHosted` makes before it saves; no save follows here, so
 * the provider being set up is left alone. A team name that is null or empty is replaced by
 * "Corvalen" in the hint.
 */
function AccountField({ settings: { corvalenSignedIn, corvalenTeamName }, form }: OwnKeyOptionProps) {
  return (
    <Field
      label="Corvalen account"
      state={corvalenSignedIn ? { variant: 'success', text: 'Logged in' } : { variant: 'neutral', text: 'Optional' }}
      action={
        !corvalenSignedIn && (
          <SignInButton
            variant="secondary"
            size="small"
            isWaiting={form.isSigningIn}
            waitingLabel="Opening browser…"
            onSignIn={() => form.signIn(false)}
          >
            Log in
          </SignInButton>
        )
      }
    >
      <Hint>
        {corvalenSignedIn
          ? `Logged in to ${corvalenTeamName || 'Corvalen'}. Cloud sync and team collaboration use your account; generation uses your own key.`
          : 'Log in for cloud sync and team collaboration. Generation keeps using your own key.'}
      </Hint>
    </Field>
  );
}
