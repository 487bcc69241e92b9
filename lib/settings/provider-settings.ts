import {
  DEFAULT_AI_PROVIDER,
  DEFAULT_OPENAI_BASE_URL,
  isHostedProvider,
  isPluginProvider,
  type Settings,
} from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { aiServiceOf } from './ai-services.ts';
import { readSettings } from './settings-store.ts';

/** The AI model provider in effect, defaults applied. */
export interface ProviderSettings {
  provider: string;
  /** Never empty for "anthropic" and "corvalen". */
  model: string;
  /** Otherwise the model is the provider's default. */
  hasChosenModel: boolean;
  baseUrl: string;
  /** For the hosted provider the session token, so that callers need not tell providers apart. */
  apiKey: string | null;
}

/** Reads the settings afresh unless they are given, as does `getCorvalenSessionToken`. */
export async function getProviderSettings(stored?: Settings): Promise<ProviderSettings> {
  const settings = stored ?? (await readSettings());
  const provider = filledText(settings.provider) ?? DEFAULT_AI_PROVIDER;
  const service = aiServiceOf(provider);
  const model = filledText(settings.model);
  const chosen = service ? service.chosen(model) : model;
  return {
    provider,
    model: chosen ?? service?.defaultModel() ?? '',
    hasChosenModel: chosen !== null,
    baseUrl: filledText(settings.baseUrl) ?? service?.baseUrl ?? DEFAULT_OPENAI_BASE_URL,
    apiKey: service?.pays === 'session' ? await getCorvalenSessionToken(settings) : ownKey(provider, settings),
  };
}

function ownKey(provider: string, { apiKey }: Settings): string | null {
  // Nobody knows whose key it is that an unknown provider has.
  if (!aiServiceOf(provider) && !isPluginProvider(provider)) return null;
  // An editor may have added the end of a line.
  return filledText(apiKey)?.trim() ?? null;
}

/** The control-plane session. Null when signed out. */
export async function getCorvalenSessionToken(settings?: Settings): Promise<string | null> {
  const { corvalenSessionToken, provider, apiKey } = settings ?? (await readSettings());
  // Older installations kept the session in place of the model key.
  return filledText(corvalenSessionToken) ?? (isHostedProvider(provider) ? filledText(apiKey) : null);
}
