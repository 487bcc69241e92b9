import { plugins } from '../../common/contract/plugins.ts';
import type { PluginConfig } from '../../common/extensions/plugins.ts';
import { client } from './client.ts';

export const listPlugins = client(plugins.listPlugins);
export const listPluginTools = client(plugins.listPluginTools);
export const setPluginEnabled = client(plugins.setPluginEnabled, (id: string, enabled: boolean) => ({ id, enabled }));
export const setPluginConfig = client(plugins.setPluginConfig, (id: string, config: PluginConfig) => ({ id, config }));
export const reloadPlugins = client(plugins.reloadPlugins);
export const callPluginTool = client(plugins.callPluginTool, (name: string, input: Record<string, unknown>) => ({
  name,
  input,
}));
export const installPluginFromZip = client(plugins.installPluginFromZip, (path?: string) =>
  path ? { path } : undefined,
);
export const listPluginMarketplaces = client(plugins.listPluginMarketplaces);
export const savePluginMarketplaceUrls = client(
  plugins.savePluginMarketplaceUrls,
  (urls: string[], base?: string[]) => ({ urls, base }),
);
export const installPluginFromMarketplace = client(
  plugins.installPluginFromMarketplace,
  (sourceUrl: string, pluginId: string) => ({ sourceUrl, pluginId }),
);
export const installPluginDependencies = client(plugins.installPluginDependencies, (id: string) => ({ id }));
