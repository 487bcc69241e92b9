import { type AiProvider, isPluginProvider } from '../../../common/account/settings.ts';
import { Logo, Select, ToggleButton, ToggleButtonGroup } from '../../kit/kit.ts';
import { Field, Hint } from '../fields/field.tsx';
import { type AiSettings, isHosted } from './provider-choice.ts';
import { PROVIDER_FORMS } from './provider-forms.ts';
import type { AiProviderForm } from './use-ai-provider.ts';

export function ProviderField({ settings, ai }: { settings: AiSettings; ai: AiProviderForm }) {
  const { choice, entry, choose } = ai;
  const team = settings.corvalenTeamName ? ` (${settings.corvalenTeamName})` : '';
  return (
    <Field label="Provider">
      <ToggleButtonGroup
        className="settings-page__toggle-group"
        aria-label="Provider"
        value={choice.provider}
        onValueChange={choose}
        collapseInactiveLabels={false}
      >
        {Object.entries(PROVIDER_FORMS).map(([id, { name }]) => (
          <ToggleButton key={id} value={id} className={toggleClass(id, choice.provider)}>
            {isHosted(id) && <Logo mark="icon" surface="dark" aria-hidden="true" />}
            {name}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
      <PluginSelect
        providers={settings.aiProviders.filter(({ id }) => isPluginProvider(id))}
        chosen={choice.provider}
        onChoose={choose}
      />
      {entry.description && <Hint>{entry.description}</Hint>}
      {entry.error && <Hint isError>{entry.error}</Hint>}
      {!isHosted(choice.provider) && settings.corvalenSignedIn && (
        <Hint>
          Your Corvalen account{team} stays signed in for cloud sync and collaboration. Only generation uses this
          provider.
        </Hint>
      )}
    </Field>
  );
}

function toggleClass(id: string, chosen: string): string {
  const modifiers = [isHosted(id) && 'promoted', id === chosen && 'active'].filter(Boolean);
  return ['settings-page__toggle', ...modifiers.map((name) => `settings-page__toggle--${name}`)].join(' ');
}

interface PluginSelectProps {
  providers: AiProvider[];
  chosen: string;
  onChoose: (provider: string) => void;
}

function PluginSelect({ providers, chosen, onChoose }: PluginSelectProps) {
  if (providers.length === 0 && !isPluginProvider(chosen)) return null;
  const isUnknown = isPluginProvider(chosen) && !providers.some(({ id }) => id === chosen);
  return (
    <Select
      className="settings-page__select"
      size="small"
      aria-label="Plugin providers"
      placeholder="Plugin providers"
      value={isPluginProvider(chosen) ? chosen : ''}
      onChange={(event) => onChoose(event.currentTarget.value)}
    >
      {isUnknown && (
        <option value={chosen} disabled>
          Unknown provider ({chosen})
        </option>
      )}
      {providers.map((provider) => (
        <option key={provider.id} value={provider.id} disabled={!provider.enabled || !provider.connected}>
          {optionLabel(provider)}
        </option>
      ))}
    </Select>
  );
}

function optionLabel({ name, pluginName, enabled, connected }: AiProvider): string {
  const state = enabled ? (connected ? '' : ' (not connected)') : ' (disabled)';
  return `${pluginName ? `${pluginName}: ` : ''}${name}${state}`;
}
