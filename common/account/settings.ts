/** The per-user settings, what the interface sees of them, and the AI providers to choose from. */
import { isNearby } from '../text/web-addresses.ts';

/** The newest Sonnet that its maker's SDK lists as active. `lib/settings/default-claude.ts` knows what follows it. */
export const CLAUDE_MODEL = 'claude-sonnet-5-6';
export const CORVALEN_HOSTED_MODELS = ['fast', 'balanced', 'advanced'] as const;
export type CorvalenHostedModel = (typeof CORVALEN_HOSTED_MODELS)[number];
export const CORVALEN_HOSTED_MODEL: CorvalenHostedModel = 'advanced';

/** The providers of AI that are built in. Whatever differs between them is kept by this key, as for platforms. */
const AI_PROVIDER_IDS = ['corvalen', 'anthropic', 'openai'] as const;
export type AIProviderId = (typeof AI_PROVIDER_IDS)[number];
/** Where the settings name none. */
export const DEFAULT_AI_PROVIDER: AIProviderId = 'anthropic';

export const isBuiltinAIProvider = (id: string): id is AIProviderId =>
  (AI_PROVIDER_IDS as readonly string[]).includes(id);

/** Runs on the Corvalen account. */
export const isHostedProvider = (id: string | undefined): boolean => id === 'corvalen';

export const ANTHROPIC_BASE_URL = 'https://api.anthropic.com/v1';
export const DEFAULT_OPENAI_BASE_URL = 'https://api.openai.com/v1';
/** Used where neither the environment nor the build names another address. */
export const BUILT_IN_CONTROL_PLANE_URL = 'https://control.corvalen.app';
export const BUILT_IN_HOSTED_AI_URL = 'https://ai.corvalen.app';

export const RECENT_PROJECTS_MAX = 10;

/**
 * The stored record. People can edit its file, and older releases wrote it too, so a reader checks the
 * type of a value that it hands on. Credentials among its keys never reach the interface.
 */
export interface Settings {
  /** Absolute path of the open project. */
  projectRoot?: string;
  recentProjects?: RecentProject[];
  /** One of `AI_PROVIDER_IDS`, or "plugin:<plugin id>:<provider id>". */
  provider?: string;
  model?: string;
  baseUrl?: string;
  apiKey?: string;
  controlPlaneUrl?: string;
  corvalenSessionToken?: string;
  corvalenTeamName?: string;
  corvalenTeamSlug?: string;
  corvalenUserName?: string;
  corvalenUserEmail?: string;
  corvalenUserAvatar?: string;
  useSystemNode?: boolean;
  aiSetupCompleted?: boolean;
  workOrdersEnabled?: boolean;
  /** On unless stored as false, as are `agentGitEnabled`, `visualTestingEnabled` and `usageStatsEnabled`. */
  gitAutoCommit?: boolean;
  agentGitEnabled?: boolean;
  ghNudgeDismissed?: boolean;
  visualTestingEnabled?: boolean;
  /** Shows token use and timing while the agent runs. Has nothing to do with sharing diagnostics. */
  usageStatsEnabled?: boolean;
  termsAcceptedVersion?: string;
  /** ISO 8601. */
  termsAcceptedAt?: string;
  /** This installation's anonymous identity. */
  installId?: string;
  /** An acceptance that the control plane hasn't got yet. */
  termsAcceptancePendingSync?: TermsAcceptance | null;
  /** "auto", "plugin", "mcp" or "off". */
  figmaProvider?: string;
  figmaMcpAccessToken?: string;
  figmaMcpRefreshToken?: string;
  /** In seconds, counted from when the token was issued. */
  figmaMcpExpiresIn?: number;
  pluginsEnabled?: Record<string, boolean>;
  pluginConfigs?: Record<string, Record<string, unknown>>;
  pluginMarketplaceUrls?: string[];
  skillsEnabled?: Record<string, boolean>;
  /** Written by older releases only. */
  gitEnabled?: boolean;
}

export interface TermsAcceptance {
  install_id: string;
  terms_version: string;
  accepted_at: string;
  app_version: string;
  email?: string;
}

export interface RecentProject {
  path: string;
  name: string;
  /** ISO 8601; empty for a project opened before the list existed. */
  lastOpenedAt: string;
  /** The cloud project that the folder was checked out from. */
  cloudSlug?: string;
  cloudProject?: string;
}

export interface RecentProjectView {
  path: string;
  name: string;
  lastOpenedAt: string | null;
  cloudSlug: string | null;
  cloudProject: string | null;
  /** The folder can be reached now. */
  exists: boolean;
}

/** A plugin has a way of its own to its models: whoever chose one needs no key. */
export const isPluginProvider = (provider: string): boolean => provider.startsWith('plugin:');

type ProviderPlace = Pick<SettingsView, 'provider' | 'baseUrl'>;

/** On this machine or in the own network. */
export const isOwnServer = ({ provider, baseUrl }: ProviderPlace): boolean =>
  provider === 'openai' && isNearby(baseUrl);

/** One's own servers seldom ask for a key. */
export const needsKey = (place: ProviderPlace): boolean => !isPluginProvider(place.provider) && !isOwnServer(place);

/** Whether there is all that it takes to ask a model. */
export const isAiSetUp = (settings: Pick<SettingsView, 'provider' | 'baseUrl' | 'hasApiKey'>): boolean =>
  settings.hasApiKey || !needsKey(settings);

/** The settings as the interface reads them: whether there are credentials, never the credentials. */
export interface SettingsView {
  /** The chosen provider has a key; for the hosted one, a session. */
  hasApiKey: boolean;
  /** Whichever provider runs the AI. */
  corvalenSignedIn: boolean;
  /** A Corvalen service has refused the session since the application started: it needs a new sign-in. */
  corvalenSessionEnded: boolean;
  provider: string;
  model: string;
  /** The user has chosen the model. Otherwise it is the provider's default, which may change. */
  hasChosenModel: boolean;
  baseUrl: string;
  aiProviders: AiProvider[];
  /** As stored: null where the default address applies. */
  controlPlaneUrl: string | null;
  /** In effect, for links to its pages. */
  controlPlanePage: string | null;
  corvalenTeamName: string | null;
  corvalenTeamSlug: string | null;
  corvalenUserName: string | null;
  corvalenUserEmail: string | null;
  corvalenUserAvatar: string | null;
  projectRoot: string | null;
  recentProjects: RecentProjectView[];
  useSystemNode: boolean;
  aiSetupCompleted: boolean;
  workOrdersEnabled: boolean;
  gitAutoCommit: boolean;
  agentGitEnabled: boolean;
  visualTestingEnabled: boolean;
  usageStatsEnabled: boolean;
  ghNudgeDismissed: boolean;
  termsAcceptedVersion: string | null;
  termsAcceptedAt: string | null;
}

export interface AiProvider {
  id: string;
  name: string;
  description: string;
  type: string;
  defaultModel?: string;
  /** The models to choose from, where the provider has a fixed list. */
  models?: string[];
  enabled: boolean;
  connected: boolean;
  /** Set for a provider that a plugin declares, as is `pluginName`. */
  pluginId?: string;
  pluginName?: string;
  error?: string;
}

const BUILTIN: Record<AIProviderId, Pick<AiProvider, 'name' | 'description' | 'defaultModel' | 'models'>> = {
  anthropic: {
    name: 'Anthropic Claude',
    defaultModel: CLAUDE_MODEL,
    description: 'Corvalen is tuned for Claude. Best component output, best at following design tokens.',
  },
  openai: {
    name: 'OpenAI Compatible',
    description: 'Use OpenAI, Azure OpenAI, Ollama, LM Studio, or any other OpenAI-compatible endpoint.',
  },
  corvalen: {
    name: 'Corvalen hosted',
    defaultModel: CORVALEN_HOSTED_MODEL,
    models: [...CORVALEN_HOSTED_MODELS],
    description: 'Runs on your Corvalen account, with no provider API key to manage.',
  },
};

export const BUILTIN_AI_PROVIDERS: readonly AiProvider[] = Object.entries(BUILTIN).map(([id, provider]) => ({
  id,
  type: id,
  ...provider,
  enabled: true,
  connected: true,
}));

/** The answer of a provider's model listing, as far as the interface reads it. */
export interface ModelList {
  data: { id: string }[];
}

export interface NodeNpmCheck {
  /** As printed, "v24.1.0"; empty when it could not be run. */
  nodeVersion: string;
  npmVersion: string;
  nodeOk: boolean;
  npmOk: boolean;
  /** One sentence a problem, Node's first. */
  errors: string[];
}
