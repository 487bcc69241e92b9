/*
 * Builds a form from the fields that a plugin declares and keeps what is typed as drafts in the
 * panel's store until it is submitted. A change in a field goes to panel.draft; the store then
 * hands the new drafts back to ConfigForm, which passes the field its value again. Submitting
 * leaves the saving to the panel.
 */
import { useId, useState } from 'react';
import {
  effectiveConfig,
  type PluginConfigField,
  type PluginConfigValue,
  type PluginSummary,
} from '../../../common/extensions/plugins.ts';
import { isRecord } from '../../../common/values/records.ts';
import { Button, Checkbox, Label, TextInput, type TextInputProps } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { PluginsPanelModel } from '../panel/plugins-state.ts';

export interface ConfigFormProps {
  plugin: PluginSummary;
  panel: PluginsPanelModel;
  isBusy: boolean;
}

/** The values that the plugin asks for. */
export function ConfigForm({ plugin, panel, isBusy }: ConfigFormProps) {
  const { id, config, configFields } = plugin;
  // Missing as long as nothing has been edited, which is also how the button below knows to say
  // "Saved" and stay disabled.
  const drafts = useStore(panel.state, (now) => now.drafts[id]);
  // The plugin's author wrote them, and nobody has checked them.
  const fields = configFields.filter((field) => isRecord(field) && typeof field.key === 'string');
  if (fields.length === 0) return null;
  // The later spread wins, so a draft hides the configured value of the same key.
  const values = { ...effectiveConfig(fields, config), ...drafts };
  return (
    <form
      className="plugin-card__config"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void panel.saveConfig(plugin);
      }}
    >
      {fields.map((field) => (
        <ConfigField
          key={field.key}
          field={field}
          value={values[field.key] ?? ''}
          onChange={(value) => panel.draft(id, field.key, value)}
        />
      ))}
      <Button type="submit" size="small" disabled={!drafts || isBusy} loading={isBusy}>
        {isBusy ? 'Saving…' : drafts ? 'Save config' : 'Saved'}
      </Button>
    </form>
  );
}

interface ConfigFieldProps {
  field: PluginConfigField;
  value: PluginConfigValue;
  onChange: (value: PluginConfigValue) => void;
}

/**
 * Just the key has been checked to be a string. Label and help go through String, because React
 * throws when it is asked to draw a plain object.
 */
function ConfigField({ field: { key, label = key, type, help }, value, onChange }: ConfigFieldProps) {
  const id = useId();
  if (type === 'boolean') {
    // Compared with true, so a missing value, which arrives as an empty text, or the text "true"
    // leaves the box unticked.
    return (
      <Checkbox size="small" checked={value === true} onChange={(event) => onChange(event.currentTarget.checked)}>
        {String(label)}
      </Checkbox>
    );
  }
  const shared = { id, size: 'small', placeholder: help && String(help) } as const;
  return (
    <div className="settings-page__field">
      <Label className="settings-page__label" size="small" htmlFor={id}>
        {String(label)}
      </Label>
      {type === 'number' ? (
        <NumberInput {...shared} value={String(value)} onNumber={onChange} />
      ) : (
        <TextInput
          {...shared}
          type={type === 'password' ? 'password' : 'text'}
          autoComplete="off"
          spellCheck={false}
          value={String(value)}
          onChange={(event) => onChange(event.currentTarget.value)}
        />
      )}
      {help && <p className="settings-page__hint">{String(help)}</p>}
    </div>
  );
}

/** Leaves what is being typed alone: a number that is emptied, or begins with "-", isn't a 0 yet. */
function NumberInput({
  value,
  onNumber,
  ...rest
}: TextInputProps & { value: string; onNumber: (value: number) => void }) {
  // The raw text while the user is typing; null means that the value from outside is shown.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      {...rest}
      type="number"
      step="any"
      value={typed ?? value}
      onChange={({ currentTarget }) => {
        // Emptying a field that held 12 keeps '' here, while Number('') reports 0. Without this
        // state the field would jump to "0" under the cursor; the 0 appears on blur, when the
        // typed text is dropped.
        setTyped(currentTarget.value);
        onNumber(Number(currentTarget.value));
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
