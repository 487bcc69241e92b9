/** What the screens ask and say about each provider of AI. What the services know of it stands in `lib/settings/ai-services.ts`. */
import { type AIProviderId, CLAUDE_MODEL, isBuiltinAIProvider } from '../../../common/account/settings.ts';

export interface ProviderForm {
  name: string;
  /** For a first choice among those that take a key; null for the one that runs on the account. */
  ownKey: {
    label: string;
    description: string;
    keyLabel: string;
    /** How its keys begin. */
    keyExample: string;
    modelExample: string;
    /** It may lie anywhere. */
    hasAddress: boolean;
  } | null;
}

/** In the order in which they are offered. */
export const PROVIDER_FORMS: Record<AIProviderId, ProviderForm> = {
  corvalen: { name: 'Corvalen hosted', ownKey: null },
  anthropic: {
    name: 'Anthropic',
    ownKey: {
      label: 'Anthropic Claude',
      description: 'Bring your own Claude key. Good for local BYOK setup.',
      keyLabel: 'Anthropic API Key',
      keyExample: 'sk-ant-...',
      modelExample: CLAUDE_MODEL,
      hasAddress: false,
    },
  },
  openai: {
    name: 'OpenAI Compatible',
    ownKey: {
      label: 'OpenAI Compatible',
      description: 'Use OpenAI, Azure OpenAI, Ollama, LM Studio, or any other OpenAI-compatible endpoint.',
      keyLabel: 'API Key',
      keyExample: 'sk-...',
      modelExample: 'gpt-4o',
      hasAddress: true,
    },
  },
};

/** Null for a provider that takes no key of the user's own, and for one that nobody knows. */
export const ownKeyOf = (provider: string) => (isBuiltinAIProvider(provider) ? PROVIDER_FORMS[provider].ownKey : null);
