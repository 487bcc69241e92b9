import type { PluginAIProviderInfo } from '../../common/plugins.ts';
import { getPluginsState, installedPlugins, type PluginEntry } from './plugin-registry.ts';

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
