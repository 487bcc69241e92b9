import { effectiveConfig, type PluginAIProviderInfo, type PluginConfig } from '../../common/extensions/plugins.ts';
import { type AIProviderDeclaration, substituteConfigValue, substituteHeaders } from './plugin-manifest.ts';
import { getPluginsState, installedPlugins, notConnected, type PluginEntry, requirePlugin } from './plugin-registry.ts';

/** A declared provider, ready to be asked. */
export interface ResolvedAIProvider {
  plugin: PluginEntry;
  declaration: AIProviderDeclaration;
  /** The plugin's values, which the address and the headers already hold. */
  config: PluginConfig;
  /** Empty when the plugin declares none. */
  baseUrl: string;
  headers: Record<string, string>;
}

/** The AI providers of every installed plugin, switched on or not. */
export async function listPluginAIProviders(): Promise<PluginAIProviderInfo[]> {
  const { isEnabled } = await getPluginsState();
  return installedPlugins().flatMap((entry) => declaredProviders(entry, isEnabled(entry.manifest.id)));
}

export function declaredProviders(entry: PluginEntry, enabled: boolean): PluginAIProviderInfo[] {
  const { id: pluginId, name: pluginName, description: pluginDescription, aiProviders } = entry.manifest;
  return aiProviders.map(({ id, name, type, description, defaultModel, models }) => ({
    id: `plugin:${pluginId}:${id}`,
    name,
    description: description ?? pluginDescription ?? '',
    type,
    defaultModel,
    models,
    pluginId,
    pluginName,
    enabled,
    connected: isConnected(entry, enabled),
    ...(entry.error !== null && { error: entry.error }),
  }));
}

/** A plugin without a server has nothing to connect to. */
export function isConnected({ manifest, connection }: PluginEntry, enabled: boolean): boolean {
  return manifest.server ? connection !== null : enabled;
}

/** Null for an id that names no plugin's provider; fails when the plugin can't serve it now. */
export async function resolvePluginAIProvider(id: string): Promise<ResolvedAIProvider | null> {
  const [scheme, pluginId, providerId, ...rest] = id.split(':');
  if (scheme !== 'plugin' || !pluginId || !providerId || rest.length > 0) return null;
  const plugin = requirePlugin(pluginId);
  // The settings know it before the plugin has had its turn to start.
  const { isEnabled, configOf } = await getPluginsState();
  if (!isEnabled(pluginId)) throw new Error(`Plugin "${pluginId}" is not enabled`);
  if (!isConnected(plugin, true)) throw notConnected(plugin);
  const declaration = plugin.manifest.aiProviders.find((declared) => declared.id === providerId);
  if (!declaration) throw new Error(`Plugin "${pluginId}" does not provide AI provider "${providerId}"`);
  const config = effectiveConfig(plugin.manifest.config, configOf(pluginId));
  return {
    plugin,
    declaration,
    config,
    baseUrl: substituteConfigValue(declaration.baseUrl ?? '', config),
    headers: substituteHeaders(declaration.headers, config),
  };
}

/** As `resolvePluginAIProvider`, for what has to be such an id. */
export async function requirePluginAIProvider(id: string): Promise<ResolvedAIProvider> {
  const provider = await resolvePluginAIProvider(id);
  if (!provider) throw new Error(`Unknown AI provider "${id}"`);
  return provider;
}
