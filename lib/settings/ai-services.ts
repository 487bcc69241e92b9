/** What the services know of each provider of AI. The screens' part of it is `ui/settings/ai-provider/provider-forms.ts`. */
import {
  type AIProviderId,
  ANTHROPIC_BASE_URL,
  CORVALEN_HOSTED_MODEL,
  CORVALEN_HOSTED_MODELS,
  DEFAULT_OPENAI_BASE_URL,
  isBuiltinAIProvider,
} from '../../common/account/settings.ts';
import { chosenClaude, defaultClaude } from './default-claude.ts';
import { CORVALEN_HOSTED_BASE_URL } from './service-addresses.ts';

export interface AIService {
  /** Where the settings name no address. */
  baseUrl: string;
  /** What the user has chosen where the settings name `stored`. */
  chosen(stored: string | null): string | null;
  /** For whoever has chosen none. Empty where there is nothing to fall back on. */
  defaultModel(): string;
  /** Whether it is asked in Anthropic's form or in one of OpenAI's. */
  form: 'anthropic' | 'openai';
  /** A session of the Corvalen account, which has tiers in place of models, or a key of the user's own. */
  pays: 'session' | 'key';
}

const SERVICES: Record<AIProviderId, AIService> = {
  corvalen: {
    baseUrl: CORVALEN_HOSTED_BASE_URL,
    chosen: (stored) => CORVALEN_HOSTED_MODELS.find((tier) => tier === stored) ?? null,
    defaultModel: () => CORVALEN_HOSTED_MODEL,
    form: 'anthropic',
    pays: 'session',
  },
  anthropic: {
    baseUrl: ANTHROPIC_BASE_URL,
    chosen: chosenClaude,
    defaultModel: defaultClaude,
    form: 'anthropic',
    pays: 'key',
  },
  openai: {
    baseUrl: DEFAULT_OPENAI_BASE_URL,
    chosen: (stored) => stored,
    defaultModel: () => '',
    form: 'openai',
    pays: 'key',
  },
};

/** Null for a plugin's provider, and for one that only another release knows. */
export const aiServiceOf = (provider: string): AIService | null =>
  isBuiltinAIProvider(provider) ? SERVICES[provider] : null;

/** Fails for a provider that nobody knows: its key must not go to another one. */
export function requireAIService(provider: string): AIService {
  const service = aiServiceOf(provider);
  if (!service) throw new Error(`Unknown AI provider "${provider}". Open Settings to choose another one.`);
  return service;
}
