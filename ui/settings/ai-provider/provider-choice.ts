import {
  type AiProvider,
  BUILTIN_AI_PROVIDERS,
  DEFAULT_OPENAI_BASE_URL,
  isHostedProvider,
  isPluginProvider,
  needsKey,
  type Settings,
  type SettingsView,
} from '../../../common/account/settings.ts';
import { normalizeHostedTier } from '../../account/hosted-account.ts';
import { ownKeyOf } from './provider-forms.ts';

/** What the settings tell about the AI provider and the account that may serve it. */
export type AiSettings = Pick<
  SettingsView,
  | 'provider'
  | 'model'
  | 'hasChosenModel'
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
  /** Otherwise it is the provider's default, and stays so when that changes. */
  hasChosenModel: boolean;
  baseUrl: string;
  /** As typed. The stored key never comes to the screen. */
  apiKey: string;
}

export const isHosted = (provider: string) => isHostedProvider(provider);
export const usesOwnKey = (provider: string) => ownKeyOf(provider) !== null;

/** The saved options when the provider is the saved one, else those that it starts with. */
export function choiceOf(provider: string, saved: AiSettings): ProviderChoice {
  const isSaved = provider === saved.provider;
  const model = isSaved ? saved.model : (providerEntry(provider, saved).defaultModel ?? '');
  return {
    provider,
    model: isHosted(provider) ? normalizeHostedTier(model) : model,
    hasChosenModel: isSaved && saved.hasChosenModel,
    baseUrl: (isSaved && saved.baseUrl) || DEFAULT_OPENAI_BASE_URL,
    apiKey: '',
  };
}

export const isSameChoice = (one: ProviderChoice, other: ProviderChoice) =>
  (Object.keys(one) as (keyof ProviderChoice)[]).every((part) => one[part] === other[part]);

const addressOf = ({ provider, baseUrl }: Pick<ProviderChoice, 'provider' | 'baseUrl'>) =>
  ownKeyOf(provider)?.hasAddress ? baseUrl.trim() || DEFAULT_OPENAI_BASE_URL : '';

/** Whether the stored key was given for another provider, or for another maker behind the same form. */
export function isKeyForAnother(choice: ProviderChoice, stored: AiSettings): boolean {
  const address = addressOf(choice);
  const isElsewhere =
    address !== '' && URL.parse(address)?.origin !== URL.parse(stored.baseUrl || DEFAULT_OPENAI_BASE_URL)?.origin;
  return choice.provider !== stored.provider || isElsewhere;
}

/** What to save for a choice. A key that was given for another provider, or another address, never stays behind for it. */
export function settingsFor(choice: ProviderChoice, stored: AiSettings): Partial<Settings> {
  const { provider, model, hasChosenModel, apiKey } = choice;
  const newKey = apiKey.trim();
  const dropsKey = isKeyForAnother(choice, stored) && { apiKey: '' };
  if (isPluginProvider(provider)) return { provider, model, baseUrl: '' };
  if (isHosted(provider)) {
    return { provider, model: normalizeHostedTier(model), baseUrl: '', ...dropsKey };
  }
  return {
    provider,
    model: hasChosenModel ? model : '',
    baseUrl: addressOf(choice),
    ...(newKey ? { apiKey: newKey } : dropsKey),
  };
}

/** Signed in, and no service has refused the session. */
export const hasSession = (saved: Pick<AiSettings, 'corvalenSignedIn' | 'corvalenSessionEnded'>): boolean =>
  saved.corvalenSignedIn && !saved.corvalenSessionEnded;

/** Whether the provider could answer right now, as it is saved. */
export function isReady(provider: string, saved: AiSettings): boolean {
  if (isHosted(provider)) return hasSession(saved);
  if (usesOwnKey(provider)) return provider === saved.provider && (saved.hasApiKey || !needsKey(saved));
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
