import type { PluginTool, PluginToolResult } from '../../common/plugins.ts';
import { findPlugin, installedPlugins, notConnected, requirePlugin } from './plugin-registry.ts';

/** Models take only letters, digits, "_" and "-" in the name of a tool. */
const SEPARATOR = '__';

/** The tools that the agent may call now. */
export function aggregateEnabledTools(): PluginTool[] {
  return installedPlugins()
    .filter(({ enabled, connection }) => enabled && connection)
    .flatMap(({ manifest: { id, name }, tools }) =>
      tools.map((tool) => ({
        name: id + SEPARATOR + tool.name,
        description: `[${name}] ${tool.description || tool.name}`,
        input_schema: tool.input_schema,
      })),
    );
}

export async function callPluginTool(name: string, input: Record<string, unknown>): Promise<PluginToolResult> {
  const [id, tool] = splitToolName(name);
  const plugin = requirePlugin(id);
  if (!plugin.connection) throw notConnected(plugin);
  return plugin.connection.call(tool, input);
}

function splitToolName(name: string): [pluginId: string, tool: string] {
  const end = name.indexOf(SEPARATOR);
  if (end === -1) throw new Error(`Plugin tool name must be namespaced as "pluginId__toolName" (got "${name}")`);
  const id = name.slice(0, end);
  if (findPlugin(id)) return [id, name.slice(end + SEPARATOR.length)];
  // A plugin's id may hold the separator too.
  const owner = installedPlugins()
    .map(({ manifest }) => manifest.id)
    .filter((installed) => name.startsWith(installed + SEPARATOR))
    .reduce((longest, other) => (other.length > longest.length ? other : longest), id);
  return [owner, name.slice(owner.length + SEPARATOR.length)];
}
