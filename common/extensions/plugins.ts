/** What the studio knows of installed plugins and of the catalogues that offer more. */

import type { AiProvider } from '../account/settings.ts';
import type { ToolDefinition } from '../agent/model-messages.ts';
import { isRecord } from '../values/records.ts';

export type PluginConfigValue = string | number | boolean;
/** A plugin's saved values by the key of their field. */
export type PluginConfig = Record<string, PluginConfigValue>;

/** One value that a plugin asks its user for. */
export interface PluginConfigField {
  key: string;
  label?: string;
  /** "string", "password", "number" or "boolean"; anything else is shown as a text. */
  type?: string;
  /** Counts while nothing is saved. */
  default?: PluginConfigValue;
  help?: string;
  required?: boolean;
}

/** What the plugin's form shows and the plugin gets: the saved values, and the defaults of those that were never saved. */
export function effectiveConfig(fields: PluginConfigField[], saved: PluginConfig): PluginConfig {
  // The plugin's author wrote them, and nobody has checked them.
  const defaults = fields.filter(isRecord).flatMap(({ key, type, default: value }) => {
    if (!['string', 'number', 'boolean'].includes(typeof value)) return [];
    return [[key, type === 'boolean' ? String(value) === 'true' : value]];
  });
  return { ...Object.fromEntries(defaults), ...saved };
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
  /** The plugin's tool server answers; for a plugin without one, the same as `enabled`. */
  connected: boolean;
  /** The tool server is on its way, which can take as long as npx needs to fetch it. */
  starting?: true;
  /** The tool server has ended by itself, and could not be started again yet. */
  lost?: true;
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

/** A plugin that a catalogue offers. */
export interface MarketplacePlugin {
  id: string;
  name: string;
  version?: string;
  description?: string;
  /** What sort of plugin it is. */
  archetype?: string;
  agents?: string[];
  /** The values that it will ask for. */
  configKeys?: MarketplaceConfigKey[];
  /** Whatever the catalogue says: it may be no web address. */
  repoUrl?: string;
  downloadUrl: string;
  installed: boolean;
  installedVersion?: string;
  /** The offered version is newer than the installed one. */
  isUpdate?: true;
}

export interface MarketplaceConfigKey {
  key: string;
  label?: string;
  type?: 'string' | 'password' | 'number' | 'boolean';
  required: boolean;
  secret: boolean;
}

export interface PluginMarketplace {
  sourceUrl: string;
  name: string;
  generatedAt?: string;
  count?: number;
  plugins: MarketplacePlugin[];
  /** Why it can't be shown. */
  error?: string;
}

export interface PluginMarketplaces {
  /** The built-in one first. */
  urls: string[];
  marketplaces: PluginMarketplace[];
}

/** An install that has done nothing yet: it would take the place of a plugin that it may have nothing to do with. */
export interface PluginReplacement {
  replaces: PluginIdentity;
  by: PluginIdentity;
  /** The folder of the old one was deleted: only what the settings keep under its id is left, which names it. */
  isGone?: true;
  /** The new one keeps the old one's switch and saved values. */
  keepsSettings: boolean;
  /** What the old one has stored in its folder stays there. */
  keepsFiles: boolean;
  /** Given back with the same request, it means yes, to this archive in the place of that plugin alone. */
  consent: string;
  /** The archive, when the user picked it from the disk. */
  path?: string;
}

export interface PluginIdentity {
  name: string;
  version?: string;
  /** The address of its catalogue; null for an archive from the disk. Left out when nobody knows. */
  catalogue?: string | null;
}

export interface PluginInstallation {
  installed: { id: string; name: string };
  plugins: PluginSummary[];
}

export interface DependencyInstallation {
  plugins: PluginSummary[];
  stdout?: string;
  stderr?: string;
}
