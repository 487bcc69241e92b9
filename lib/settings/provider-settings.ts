import {
  ANTHROPIC_BASE_URL,
  CLAUDE_MODEL,
  CORVALEN_HOSTED_MODEL,
  CORVALEN_HOSTED_MODELS,
  type CorvalenHostedModel,
  DEFAULT_OPENAI_BASE_URL,
  type Settings,
} from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { CORVALEN_HOSTED_BASE_URL } from './service-addresses.ts';
import { readSettings } from './settings-store.ts';

/** The AI model provider in effect, defaults applied. */
export interface ProviderSettings {
  provider: string;
  /** Never empty for "anthropic" and "corvalen". */
  model: string;
  baseUrl: string;
  /** For the hosted provider the session token, so that callers need not tell providers apart. */
  apiKey: string | null;
}

/** Reads the settings afresh unless they are given, as does `getCorvalenSessionToken`. */
export async function getProviderSettings(stored?: Settings): Promise<ProviderSettings> {
  const settings = stored ?? (await readSettings());
  const provider = filledText(settings.provider) ?? 'anthropic';
  const model = filledText(settings.model);
  const baseUrl = filledText(settings.baseUrl);
  switch (provider) {
    case 'anthropic':
      return {
        provider,
        model: model ?? CLAUDE_MODEL,
        baseUrl: baseUrl ?? ANTHROPIC_BASE_URL,
        apiKey: keyIn(settings.apiKey),
      };
    case 'corvalen':
      return {
        provider,
        model: normalizeCorvalenHostedModel(model),
        baseUrl: baseUrl ?? CORVALEN_HOSTED_BASE_URL,
        apiKey: await getCorvalenSessionToken(settings),
      };
    default:
      return {
        provider,
        model: model ?? '',
        baseUrl: baseUrl ?? DEFAULT_OPENAI_BASE_URL,
        apiKey: keyIn(settings.apiKey),
      };
  }
}

/** An editor may have added the end of a line. */
const keyIn = (value: unknown) => filledText(value)?.trim() ?? null;

/** The control-plane session. Null when signed out. */
export async function getCorvalenSessionToken(settings?: Settings): Promise<string | null> {
  const { corvalenSessionToken, provider, apiKey } = settings ?? (await readSettings());
  // Older installations kept the session in place of the model key.
  return filledText(corvalenSessionToken) ?? (provider === 'corvalen' ? filledText(apiKey) : null);
}

export function normalizeCorvalenHostedModel(model: unknown): CorvalenHostedModel {
  return CORVALEN_HOSTED_MODELS.find((known) => known === model) ?? CORVALEN_HOSTED_MODEL;
}
