import type {
  DependencyInstallation,
  PluginConfig,
  PluginConfigValue,
  PluginInstallation,
  PluginMarketplaces,
  PluginReplacement,
  PluginSummary,
  PluginTool,
  PluginToolResult,
} from '../extensions/plugins.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, flag, listOf, mapOf, optional, record, type Shape, text } from './shapes.ts';

const configValue: Shape<PluginConfigValue> = (value, name) => {
  if (!['string', 'number', 'boolean'].includes(typeof value)) {
    throw new Error(`${name} has to be text, a number, or true or false.`);
  }
};

export const plugins = family({
  listPlugins: operation<void, PluginSummary[]>(outside.answers([])),
  /**
   * Lists the tools of the enabled plugins whose server answers. One that has ended by itself is started again first.
   */
  listPluginTools: operation<void, PluginTool[]>(outside.answers([])),
  setPluginEnabled: operation<{ id: string; enabled: boolean }, PluginSummary[]>(
    outside.bridgeOnly,
    record({ id: text, enabled: flag }),
  ),
  /** Takes all of the plugin's values: what is left out is no longer saved. */
  setPluginConfig: operation<{ id: string; config: PluginConfig }, PluginSummary[]>(
    outside.bridgeOnly,
    record({ id: text, config: mapOf(configValue) }),
  ),
  /** Reads the plugins folder afresh and starts every enabled plugin anew. */
  reloadPlugins: operation<void, PluginSummary[]>(outside.bridgeOnly),
  /** `stopAs` is the name by which `stopCommand` ends it. */
  callPluginTool: operation<{ name: string; input: Record<string, unknown>; stopAs?: string }, PluginToolResult>(
    outside.bridgeOnly,
    record({ name: text, input: anyRecord<Record<string, unknown>>(), stopAs: optional(text) }),
  ),
  /**
   * Without a path the user picks the archive; null when they pick none. What would replace another plugin is answered
   * with a question, and installed once its `consent` comes back.
   */
  installPluginFromZip: operation<
    { path?: string; consent?: string } | undefined,
    PluginInstallation | PluginReplacement | null
  >(outside.bridgeOnly, optional(record({ path: optional(text), consent: optional(text) }))),
  listPluginMarketplaces: operation<void, PluginMarketplaces>(outside.answers({ urls: [], marketplaces: [] })),
  /** Answers the list as it was saved. With the list that was `known` before the change, only the change is saved. */
  savePluginMarketplaceUrls: operation<{ urls: string[]; base?: string[] }, string[]>(
    outside.bridgeOnly,
    record({ urls: listOf(text), base: optional(listOf(text)) }),
  ),
  /** May answer with a question too. */
  installPluginFromMarketplace: operation<
    { sourceUrl: string; pluginId: string; consent?: string },
    PluginInstallation | PluginReplacement
  >(outside.bridgeOnly, record({ sourceUrl: text, pluginId: text, consent: optional(text) })),
  installPluginDependencies: operation<{ id: string }, DependencyInstallation>(
    outside.bridgeOnly,
    record({ id: text }),
  ),
});
