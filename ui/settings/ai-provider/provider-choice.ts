import {
  type AiProvider,
  BUILTIN_AI_PROVIDERS,
  DEFAULT_OPENAI_BASE_URL,
  isPluginProvider,
  type Settings,
  type SettingsView,
} from '../../../common/account/settings.ts';
import { normalizeHostedTier } from '../../account/hosted-account.ts';

/** What the settings tell about the AI provider and the account that may serve it. */
export type AiSettings = Pick<
  SettingsView,
  | 'provider'
  | 'model'
  | 'baseUrl'
  | 'hasApiKey'
  | 'aiProviders'
  | 'corvalenSignedIn'
  | 'corvalenSessionEnded'
  | 'corvalenTeamName'
>;

/** A provider with its options as the user sees and changes them before they are saved. */
export interface ProviderChoice {
  provider: string;
  model: string;
  baseUrl: string;
  /** As typed. The stored key never comes to the screen. */
  apiKey: string;
}

export const isHosted = (provider: string) => provider === 'corvalen';
export const usesOwnKey = (provider: string) => !isHosted(provider) && !isPluginProvider(provider);

/** The saved options when the provider is the saved one, else those that it starts with. */
export function choiceOf(provider: string, saved: AiSettings): ProviderChoice {
  const isSaved = provider === saved.provider;
  const model = isSaved ? saved.model : (providerEntry(provider, saved).defaultModel ?? '');
  return {
    provider,
    model: isHosted(provider) ? normalizeHostedTier(model) : model,
    baseUrl: (isSaved && saved.baseUrl) || DEFAULT_OPENAI_BASE_URL,
    apiKey: '',
  };
}

export const isSameChoice = (one: ProviderChoice, other: ProviderChoice) =>
  (Object.keys(one) as (keyof ProviderChoice)[]).every((part) => one[part] === other[part]);

/** What to save for a choice. A key that belongs to another provider never stays behind for this one. */
export function settingsFor(
  { provider, model, baseUrl, apiKey }: ProviderChoice,
  stored: AiSettings,
): Partial<Settings> {
  const newKey = apiKey.trim();
  const dropsKey = provider !== stored.provider && { apiKey: '' };
  if (isPluginProvider(provider)) return { provider, model, baseUrl: '' };
  if (isHosted(provider)) {
    return { provider, model: normalizeHostedTier(model), baseUrl: '', ...dropsKey };
  }
  return {
    provider,
    model,
    baseUrl: provider === 'openai' ? baseUrl.trim() || DEFAULT_OPENAI_BASE_URL : '',
    ...(newKey ? { apiKey: newKey } : dropsKey),
  };
}

/** Signed in, and no service has refused the session. */
export const hasSession = (saved: Pick<AiSettings, 'corvalenSignedIn' | 'corvalenSessionEnded'>): boolean =>
  saved.corvalenSignedIn && !saved.corvalenSessionEnded;

/** Whether the provider could answer right now, as it is saved. */
export function isReady(provider: string, saved: AiSettings): boolean {
  if (isHosted(provider)) return hasSession(saved);
  if (usesOwnKey(provider)) return provider === saved.provider && saved.hasApiKey;
  const { enabled, connected } = providerEntry(provider, saved);
  return enabled && connected;
}

export function providerEntry(provider: string, { aiProviders }: Pick<AiSettings, 'aiProviders'>): AiProvider {
  const known = aiProviders.length > 0 ? aiProviders : BUILTIN_AI_PROVIDERS;
  return (
    known.find(({ id }) => id === provider) ?? {
      id: provider,
      name: provider,
      description: '',
      type: 'anthropic',
      enabled: false,
      connected: false,
      error: 'This provider is no longer available. Select a different provider.',
    }
  );
}
