/*
 * Lists, configures, installs and runs plugins through their operations. A tool call can be ended
 * by a signal, through `untilAborted`. Installing takes an optional consent, which is left out of
 * the request when it is missing or empty.
 */
import { plugins } from '../../common/contract/plugins.ts';
import type { PluginConfig } from '../../common/extensions/plugins.ts';
import { client } from './client.ts';
import { untilAborted } from './stopping.ts';

export const listPlugins = client(plugins.listPlugins);
export const listPluginTools = client(plugins.listPluginTools);
export const setPluginEnabled = client(plugins.setPluginEnabled, (id: string, enabled: boolean) => ({ id, enabled }));
export const setPluginConfig = client(plugins.setPluginConfig, (id: string, config: PluginConfig) => ({ id, config }));
export const reloadPlugins = client(plugins.reloadPlugins);
/**
 * Not exported, so that tool calls from elsewhere go through the wrapper below, which adds
 * `stopAs` when there is a signal.
 */
const callTool = client(plugins.callPluginTool);
/** Ends with the signal. */
export const callPluginTool = (name: string, input: Record<string, unknown>, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => callTool({ name, input, ...(stopAs && { stopAs }) }));
/**
 * Without a path the whole request is undefined, and a consent passed along with it is dropped.
 */
export const installPluginFromZip = client(plugins.installPluginFromZip, (path?: string, consent?: string) =>
  path ? { path, ...(consent && { consent }) } : undefined,
);
export const listPluginMarketplaces = client(plugins.listPluginMarketplaces);
/**
 * The list is sent whole, not as a change to it; `base` stays undefined unless the caller gives
 * it.
 */
export const savePluginMarketplaceUrls = client(
  plugins.savePluginMarketplaceUrls,
  (urls: string[], base?: string[]) => ({ urls, base }),
);
export const installPluginFromMarketplace = client(
  plugins.installPluginFromMarketplace,
  (sourceUrl: string, pluginId: string, consent?: string) => ({ sourceUrl, pluginId, ...(consent && { consent }) }),
);
export const installPluginDependencies = client(plugins.installPluginDependencies, (id: string) => ({ id }));
