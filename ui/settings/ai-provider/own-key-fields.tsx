import type { ReactNode } from 'react';
import { DEFAULT_OPENAI_BASE_URL } from '../../../common/account/settings.ts';
import { TextInput } from '../../kit/kit.ts';
import { Field, Hint } from '../fields/field.tsx';
import type { AiProviderForm } from './use-ai-provider.ts';

export function BaseUrlField({ form: { choice, change } }: { form: AiProviderForm }) {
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
    </Field>
  );
}

export interface ApiKeyFieldProps {
  form: AiProviderForm;
  onEnter: () => void;
  /** Beside the input. */
  children?: ReactNode;
}

export function ApiKeyField({ form: { choice, isReady, change }, onEnter, children }: ApiKeyFieldProps) {
  const isAnthropic = choice.provider === 'anthropic';
  return (
    <Field
      label={isAnthropic ? 'Anthropic API Key' : 'API Key'}
      controlId="settings-api-key"
      state={isReady ? { variant: 'success', text: 'Configured' } : { variant: 'warning', text: 'Not set' }}
    >
      <div className="settings-page__row">
        <TextInput
          id="settings-api-key"
          type="password"
          size="small"
          autoComplete="off"
          value={choice.apiKey}
          placeholder={isReady ? 'Enter new key to replace existing' : isAnthropic ? 'sk-ant-...' : 'sk-...'}
          onChange={(event) => change({ apiKey: event.currentTarget.value })}
          onKeyDown={(event) => {
            if (event.key === 'Enter') onEnter();
          }}
        />
        {children}
      </div>
    </Field>
  );
}
