import { plugins } from '../../common/contract/plugins.ts';
import type { PluginConfig } from '../../common/plugins.ts';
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
