import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { PluginConfig, PluginSummary } from '../../common/extensions/plugins.ts';
import { inTurn } from '../files/atomic-file.ts';
import { isFolder } from '../files/folders.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { isFile } from '../process/search-path.ts';
import { updateSettings } from '../settings/settings-store.ts';
import { declaredProviders, isConnected } from './ai-providers.ts';
import { readHome } from './archive-install.ts';
import { setFlag, withEntry } from './extension-flags.ts';
import { readManifest } from './plugin-manifest.ts';
import {
  connectPlugin,
  disconnectPlugin,
  type FoundPlugin,
  getPluginsState,
  installedPlugins,
  type PluginEntry,
  pluginsFolder,
  replacePlugin,
  replacePlugins,
  requirePlugin,
} from './plugin-registry.ts';

/** A run of the agent waits as long for a server that starts again. */
const RETURN_MS = 15_000;

let restarting: Promise<unknown> | null = null;
/** Counts up when the studio quits: a discovery that began before must not fill the registry again. */
let sessions = 0;

/** Reads the plugins folder and starts the enabled plugins, one after another. Discoveries take turns too. */
export function initializePlugins(): Promise<void> {
  closeAtQuit(shutdownPlugins);
  const session = sessions;
  return inTurn(pluginsFolder(), async () => {
    const installed = await readHome(pluginsFolder(), readManifest);
    if (session !== sessions) return;
    await replacePlugins(installed.map(({ found: manifest, folder }) => ({ manifest, folder })));
    const { isEnabled } = await getPluginsState();
    const plugins = installedPlugins();
    for (const entry of plugins) entry.isStarting = entry.manifest.server !== undefined && isEnabled(entry.manifest.id);
    for (const entry of plugins) await startPluginIfEnabled(entry);
  });
}

/**
 * Puts a plugin that has just been installed in the place of its earlier version, and starts it if it is switched on.
 * The others go on undisturbed. `prepare` comes before the start, and answers why there can't be one.
 */
export async function adoptPlugin(plugin: FoundPlugin, prepare: () => Promise<string | null>): Promise<void> {
  closeAtQuit(shutdownPlugins);
  const session = sessions;
  // A discovery that is under way may not know it yet, or start what is being prepared.
  const entry = await inTurn(pluginsFolder(), async () => (session === sessions ? replacePlugin(plugin) : null));
  if (!entry) return;
  entry.enabled = (await getPluginsState()).isEnabled(plugin.manifest.id);
  entry.isStarting = entry.enabled && plugin.manifest.server !== undefined;
  try {
    entry.error = await prepare();
    if (entry.error === null) await startPluginIfEnabled(entry);
  } finally {
    entry.isStarting = false;
  }
}

/** Forgets all plugins and ends their servers. */
export async function shutdownPlugins(): Promise<void> {
  sessions++;
  await replacePlugins([]);
}

export async function reloadPlugins(): Promise<PluginSummary[]> {
  await initializePlugins();
  return listPlugins();
}

export async function listPlugins(): Promise<PluginSummary[]> {
  const { isEnabled, configOf } = await getPluginsState();
  return Promise.all(
    installedPlugins().map(async (entry) => {
      const { manifest, folder, connection, error, isStarting, isLost } = entry;
      const { id, name, version, description } = manifest;
      const enabled = isEnabled(id);
      return {
        id,
        name,
        version,
        description,
        enabled,
        connected: isConnected(entry, enabled),
        ...(isStarting && { starting: true as const }),
        ...(isLost && enabled && { lost: true as const }),
        ...(error !== null && { error }),
        configFields: manifest.config,
        config: configOf(id),
        tools: connection?.tools ?? [],
        aiProviders: declaredProviders(entry, enabled),
        hasPackageJson: isFile(join(folder, 'package.json')),
        dependenciesInstalled: await isFolder(join(folder, 'node_modules')),
      };
    }),
  );
}

export async function setPluginEnabled(id: string, enabled: boolean): Promise<PluginSummary[]> {
  const entry = requirePlugin(id);
  await setFlag('pluginsEnabled', id, enabled);
  entry.enabled = enabled;
  if (enabled) await startPlugin(entry);
  else await disconnectPlugin(entry);
  return listPlugins();
}

/** Replaces all saved values of a plugin. Its server gets them at once, if it runs. */
export async function setPluginConfig(id: string, config: PluginConfig): Promise<PluginSummary[]> {
  const entry = requirePlugin(id);
  await updateSettings(({ pluginConfigs }) => ({ pluginConfigs: withEntry(pluginConfigs, id, config) }));
  if (entry.connection || entry.isStarting) await startPlugin(entry);
  return listPlugins();
}

async function startPluginIfEnabled(entry: PluginEntry): Promise<void> {
  const { id } = entry.manifest;
  entry.enabled = (await getPluginsState()).isEnabled(id);
  // A plugin that was switched on meanwhile runs already.
  const failure = entry.enabled && !entry.connection ? await startPlugin(entry) : null;
  entry.isStarting = false;
  if (failure !== null) console.error(`[plugins] failed to start ${id}:`, failure);
}

/**
 * Brings back the servers that have ended by themselves, since nobody looks at a plugin's card before asking the agent.
 * Whoever waits gets on in time; a slow one comes back later.
 */
export async function restartLostServers(): Promise<void> {
  const isWaitedFor = ({ enabled, connection, isLost }: PluginEntry) => enabled && !connection && isLost;
  restarting ??= Promise.all(installedPlugins().filter(isWaitedFor).map(startPlugin)).finally(() => {
    restarting = null;
  });
  await Promise.race([restarting, sleep(RETURN_MS, null, { ref: false })]);
}

/** Starts the plugin's server anew. Answers why that failed, which the plugin keeps for its user to read. */
export async function startPlugin(entry: PluginEntry): Promise<string | null> {
  if (!entry.manifest.server) {
    entry.error = null;
    return null;
  }
  entry.isStarting = true;
  try {
    await connectPlugin(entry);
    return null;
  } catch (error) {
    entry.error = (error as Error).message;
    return entry.error;
  } finally {
    entry.isStarting = false;
  }
}
