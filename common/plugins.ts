/** What the studio knows of installed plugins and of the catalogues that offer more. */
import type { ToolDefinition } from './agent/model-messages.ts';
import type { AiProvider } from './settings.ts';

export type PluginConfigValue = string | number | boolean;
/** A plugin's saved values by the key of their field. */
export type PluginConfig = Record<string, PluginConfigValue>;

/** One value that a plugin asks its user for. */
export interface PluginConfigField {
  key: string;
  label?: string;
  /** "string", "password", "number" or "boolean"; anything else is shown as a text. */
  type?: string;
  /** Shown while nothing is saved. The plugin itself never gets it. */
  default?: PluginConfigValue;
  help?: string;
  required?: boolean;
}

/** A tool as the plugin's own server lists it. */
export interface PluginServerTool {
  name: string;
  description?: string;
  input_schema: Record<string, unknown>;
}

/** A plugin's tool as the agent gets it: named "<plugin id>__<tool>". */
export type PluginTool = ToolDefinition;

/** The content blocks as the server sent them. */
export interface PluginToolResult {
  content: unknown;
  isError?: boolean;
}

/** An AI provider that an installed plugin declares; its id is "plugin:<plugin id>:<provider id>". */
export type PluginAIProviderInfo = AiProvider & Required<Pick<AiProvider, 'pluginId' | 'pluginName'>>;

export interface PluginSummary {
  id: string;
  name: string;
  version?: string;
  description?: string;
  enabled: boolean;
  /** Its tool server answers; for a plugin without one, the same as `enabled`. */
  connected: boolean;
  /** Its tool server is on its way, which can take as long as npx needs to fetch it. */
  starting?: true;
  /** Why its server last failed to start, or stopped. */
  error?: string;
  /** As the manifest has them: nobody has looked at what they hold. */
  configFields: PluginConfigField[];
  config: PluginConfig;
  /** By the server's own names. */
  tools: PluginServerTool[];
  aiProviders: PluginAIProviderInfo[];
  hasPackageJson: boolean;
  dependenciesInstalled: boolean;
}
