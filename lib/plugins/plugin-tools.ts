/*
 * Offers the tools of enabled, connected plugins under names that a model takes, and carries a
 * call by such a name back to the server that owns the tool. No table of names is kept: a call
 * computes them anew from the plugins registered at that moment, and splits the name only when
 * none matches.
 */
import type { PluginTool, PluginToolResult } from '../../common/extensions/plugins.ts';
import { restartLostServers } from './installed-plugins.ts';
import { findPlugin, installedPlugins, notConnected, requirePlugin } from './plugin-registry.ts';

const SEPARATOR = '__';
/** The length of a tool's name, in which models take only letters, digits, "_" and "-". */
const MOST_CHARS = 64;

/** What a run of the agent begins with. */
export async function toolsForRun(): Promise<PluginTool[]> {
  // Comes first, since a plugin without a connection adds no tools to the list.
  await restartLostServers();
  return aggregateEnabledTools();
}

/** The tools that the agent may call now. */
export function aggregateEnabledTools(): PluginTool[] {
  return installedPlugins()
    .filter(({ enabled }) => enabled)
    .flatMap(({ manifest: { id, name }, connection }) =>
      (connection?.tools ?? []).map((tool) => ({
        name: offeredName(id, tool.name),
        description: `[${name}] ${tool.description || tool.name}`,
        input_schema: tool.input_schema,
      })),
    );
}

export async function callPluginTool(
  name: string,
  input: Record<string, unknown>,
  signal?: AbortSignal,
): Promise<PluginToolResult> {
  const [id, tool] = offeredTool(name) ?? splitToolName(name);
  const plugin = requirePlugin(id);
  if (!plugin.connection) throw notConnected(plugin);
  return plugin.connection.call(tool, input, signal);
}

/** "<plugin id>__<tool>", as far as a model takes that. */
function offeredName(id: string, tool: string): string {
  const [owner = '', own = ''] = [id, tool].map((part) => part.replace(/[^\w-]/g, '_'));
  // The id gives way to the tool: a tool's name of 40 characters leaves 64 - 2 - 40 = 22 for the
  // id. One of 70 leaves the id a single character and is itself cut to 61.
  const room = MOST_CHARS - SEPARATOR.length - own.length;
  return (owner.slice(0, Math.max(1, room)) + SEPARATOR + own).slice(0, MOST_CHARS);
}

/**
 * Cleaning and cutting can't be undone, so the names are built again and compared. Of two that
 * came out alike, the first plugin's tool is called.
 */
function offeredTool(name: string): [pluginId: string, tool: string] | null {
  for (const { manifest, connection } of installedPlugins()) {
    const tool = connection?.tools.find((listed) => offeredName(manifest.id, listed.name) === name);
    if (tool) return [manifest.id, tool.name];
  }
  return null;
}

function splitToolName(name: string): [pluginId: string, tool: string] {
  const end = name.indexOf(SEPARATOR);
  if (end === -1) throw new Error(`Plugin tool name must be namespaced as "pluginId__toolName" (got "${name}")`);
  const id = name.slice(0, end);
  // With "a__b" installed but not "a", the name "a__b__run" first gives "a", and then "a__b" and
  // "run". If no id fits, "a" stays and requirePlugin reports it.
  if (findPlugin(id)) return [id, name.slice(end + SEPARATOR.length)];
  // A plugin's id may hold the separator too.
  const owner = installedPlugins()
    .map(({ manifest }) => manifest.id)
    .filter((installed) => name.startsWith(installed + SEPARATOR))
    .reduce((longest, other) => (other.length > longest.length ? other : longest), id);
  return [owner, name.slice(owner.length + SEPARATOR.length)];
}
