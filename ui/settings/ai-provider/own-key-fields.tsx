import type { ReactNode } from 'react';
import { DEFAULT_OPENAI_BASE_URL } from '../../../common/account/settings.ts';
import { TextInput } from '../../kit/kit.ts';
import { Field, Hint } from '../fields/field.tsx';
import { ownKeyOf } from './provider-forms.ts';
import type { AiProviderForm } from './use-ai-provider.ts';

export function BaseUrlField({ form: { choice, needsOtherKey, change } }: { form: AiProviderForm }) {
  return (
    <Field label="Base URL" controlId="settings-base-url">
      <TextInput
        id="settings-base-url"
        size="small"
        spellCheck={false}
        value={choice.baseUrl}
        placeholder={DEFAULT_OPENAI_BASE_URL}
        onChange={(event) => change({ baseUrl: event.currentTarget.value })}
      />
      <Hint>
        Ollama: <code>http://127.0.0.1:11434/v1</code> · LM Studio: <code>http://127.0.0.1:1234/v1</code>
      </Hint>
      {needsOtherKey && <Hint>Enter the key for this address below: the saved one was given for another.</Hint>}
    </Field>
  );
}

const REFUSED = { variant: 'error', text: 'Refused' } as const;
const CONFIGURED = { variant: 'success', text: 'Configured' } as const;
const NOT_SET = { variant: 'warning', text: 'Not set' } as const;
const NOT_NEEDED = { variant: 'neutral', text: 'Not needed' } as const;

export interface ApiKeyFieldProps {
  form: AiProviderForm;
  onEnter: () => void;
  /** Beside the input. */
  children?: ReactNode;
}

export function ApiKeyField({ form, onEnter, children }: ApiKeyFieldProps) {
  const { choice, isReady, isKeyRefused, needsKey, hasKey, change } = form;
  const { keyLabel = 'API Key', keyExample } = ownKeyOf(choice.provider) ?? {};
  return (
    <Field
      label={keyLabel}
      controlId="settings-api-key"
      state={isKeyRefused ? REFUSED : !needsKey && !hasKey ? NOT_NEEDED : isReady ? CONFIGURED : NOT_SET}
    >
      <div className="settings-page__row">
        <TextInput
          id="settings-api-key"
          type="password"
          size="small"
          autoComplete="off"
          invalid={isKeyRefused}
          aria-describedby={isKeyRefused ? 'settings-api-key-refused' : undefined}
          value={choice.apiKey}
          placeholder={
            !needsKey && !hasKey
              ? 'Only if your server asks for one'
              : isReady
                ? 'Enter new key to replace existing'
                : keyExample
          }
          onChange={(event) => change({ apiKey: event.currentTarget.value })}
          onKeyDown={(event) => {
            if (event.key === 'Enter') onEnter();
          }}
        />
        {children}
      </div>
      {isKeyRefused && (
        <p id="settings-api-key-refused" className="settings-page__hint settings-page__hint--error" role="alert">
          {hasKey
            ? 'The provider refused this key. Check that it is complete and still valid, or paste another one.'
            : 'This server asks for a key. Enter the one that was set there.'}
        </p>
      )}
    </Field>
  );
}
