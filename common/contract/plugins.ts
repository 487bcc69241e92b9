import type {
  DependencyInstallation,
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
  listPlugins: operation<PluginSummary[]>(outside.answers([])),
  /**
   * Lists the tools of the enabled plugins whose server answers. One that has ended by itself is started again first.
   */
  listPluginTools: operation<PluginTool[]>(outside.answers([])),
  setPluginEnabled: operation<PluginSummary[]>(outside.bridgeOnly).taking(record({ id: text, enabled: flag })),
  /** Takes all of the plugin's values: what is left out is no longer saved. */
  setPluginConfig: operation<PluginSummary[]>(outside.bridgeOnly).taking(
    record({ id: text, config: mapOf(configValue) }),
  ),
  /** Reads the plugins folder afresh and starts every enabled plugin anew. */
  reloadPlugins: operation<PluginSummary[]>(outside.bridgeOnly),
  /** `stopAs` is the name by which `stopCommand` ends it. */
  callPluginTool: operation<PluginToolResult>(outside.bridgeOnly).taking(
    record({ name: text, input: anyRecord<Record<string, unknown>>(), stopAs: optional(text) }),
  ),
  /**
   * Without a path the user picks the archive; null when they pick none. What would replace another plugin is answered
   * with a question, and installed once its `consent` comes back.
   */
  installPluginFromZip: operation<PluginInstallation | PluginReplacement | null>(outside.bridgeOnly).taking(
    optional(record({ path: optional(text), consent: optional(text) })),
  ),
  listPluginMarketplaces: operation<PluginMarketplaces>(outside.answers({ urls: [], marketplaces: [] })),
  /** Answers the list as it was saved. With the list that was `known` before the change, only the change is saved. */
  savePluginMarketplaceUrls: operation<string[]>(outside.bridgeOnly).taking(
    record({ urls: listOf(text), base: optional(listOf(text)) }),
  ),
  /** May answer with a question too. */
  installPluginFromMarketplace: operation<PluginInstallation | PluginReplacement>(outside.bridgeOnly).taking(
    record({ sourceUrl: text, pluginId: text, consent: optional(text) }),
  ),
  installPluginDependencies: operation<DependencyInstallation>(outside.bridgeOnly).taking(record({ id: text })),
});
