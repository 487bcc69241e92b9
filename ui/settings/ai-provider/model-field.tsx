import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { CLAUDE_MODEL } from '../../../common/account/settings.ts';
import { Button, Icon, Select, TextInput } from '../../kit/kit.ts';
import { Field, Hint } from '../fields/field.tsx';
import { ownKeyOf } from './provider-forms.ts';
import type { AiProviderForm } from './use-ai-provider.ts';

const CUSTOM_MODEL_OPTION = '__custom__';

export interface ModelFieldProps {
  form: AiProviderForm;
  /** The list's first entry while no model is chosen. */
  unchosen: string;
  /** Stands in the field while the provider can't answer yet. */
  unready: string;
}

/** A choice from the provider's models, or any name where they aren't known. */
export function ModelField({ form, unchosen, unready }: ModelFieldProps) {
  const { choice, entry, isReady, isKeyRefused, models, canListModels, change } = form;
  const offered = canListModels ? models.ids : (entry.models ?? []);
  const example = ownKeyOf(entry.type)?.modelExample ?? CLAUDE_MODEL;
  return (
    <Field
      label="Model"
      controlId="settings-model"
      labelAction={
        canListModels && (
          <Button
            className="settings-page__refresh"
            variant="tertiary"
            size="small"
            title="Refresh model list"
            aria-label="Refresh model list"
            leadingIcon={<Icon icon={RefreshCw} size="small" />}
            loading={models.isLoading}
            onClick={models.reload}
          />
        )
      }
    >
      {isReady && offered.length > 0 ? (
        <ModelSelect
          key={choice.provider}
          model={choice.model}
          offered={offered}
          unchosen={unchosen}
          example={example}
          onChange={(model) => change({ model })}
        />
      ) : (
        <TextInput
          id="settings-model"
          size="small"
          spellCheck={false}
          disabled={!isReady}
          value={isReady ? choice.model : ''}
          placeholder={isReady ? (models.isLoading ? 'Loading models…' : example) : unready}
          onChange={(event) => change({ model: event.currentTarget.value })}
        />
      )}
      {models.error && !isKeyRefused && <Hint isError>{models.error}</Hint>}
    </Field>
  );
}

interface ModelSelectProps {
  model: string;
  offered: string[];
  unchosen: string;
  example: string;
  onChange: (model: string) => void;
}

function ModelSelect({ model, offered, unchosen, example, onChange }: ModelSelectProps) {
  const [asksForOther, setAsksForOther] = useState(false);
  const isListed = offered.includes(model);
  const isCustom = asksForOther || (model !== '' && !isListed);
  const choose = (value: string) => {
    setAsksForOther(value === CUSTOM_MODEL_OPTION);
    if (value !== CUSTOM_MODEL_OPTION) onChange(value);
    else if (isListed) onChange('');
  };
  return (
    <>
      <Select
        id="settings-model"
        className="settings-page__select"
        size="small"
        value={isCustom ? CUSTOM_MODEL_OPTION : model}
        onChange={(event) => choose(event.currentTarget.value)}
      >
        {!isCustom && model === '' && <option value="">{unchosen}</option>}
        {offered.map((id) => (
          <option key={id} value={id}>
            {id}
          </option>
        ))}
        <option value={CUSTOM_MODEL_OPTION}>Custom…</option>
      </Select>
      {isCustom && (
        <TextInput
          size="small"
          aria-label="Name of the model"
          spellCheck={false}
          value={model}
          placeholder={example}
          onChange={(event) => {
            // An emptied field is still the one being typed in.
            setAsksForOther(true);
            onChange(event.currentTarget.value);
          }}
        />
      )}
    </>
  );
}
