import { join } from 'node:path';
import { effectiveConfig, type PluginConfig } from '../../common/extensions/plugins.ts';
import { inTurn } from '../files/atomic-file.ts';
import { readSettings, updateSettings, userFolder } from '../settings/settings-store.ts';
import { flagsOf, ownMap, withEntry } from './extension-flags.ts';
import { launchOf, type PluginManifest } from './plugin-manifest.ts';
import { startToolServer, type ToolServer } from './tool-server.ts';

export interface FoundPlugin {
  manifest: PluginManifest;
  folder: string;
}

export interface PluginEntry extends FoundPlugin {
  enabled: boolean;
  connection: ToolServer | null;
  /** Why the server last failed to start, or stopped. */
  error: string | null;
  /** The plugin's server has ended by itself, and has not come back yet. */
  isLost: boolean;
  /** The plugin's server is on its way, or waits for its turn to start. */
  isStarting: boolean;
  cancelStart: () => void;
}

/** The installed plugins by id. */
const registry = new Map<string, PluginEntry>();

export const pluginsFolder = () => join(userFolder(), 'plugins');

export function installedPlugins(): PluginEntry[] {
  return [...registry.values()];
}

export function findPlugin(id: string): PluginEntry | undefined {
  return registry.get(id);
}

export function requirePlugin(id: string): PluginEntry {
  const entry = registry.get(id);
  if (!entry) throw new Error(`Unknown plugin "${id}"`);
  return entry;
}

export function notConnected({ manifest, error }: PluginEntry): Error {
  return new Error(`Plugin "${manifest.id}" is not connected${error === null ? '' : `: ${error}`}`);
}

/** Puts the plugins in the place of all earlier ones. Resolves when the servers of those have ended. */
export async function replacePlugins(plugins: FoundPlugin[]): Promise<void> {
  const earlier = installedPlugins();
  registry.clear();
  for (const plugin of plugins) register(plugin);
  await Promise.all(earlier.map(disconnectPlugin));
}

/** Puts a plugin in the place of the one that had its id. Resolves when the server of that one has ended. */
export async function replacePlugin(plugin: FoundPlugin): Promise<PluginEntry> {
  const earlier = registry.get(plugin.manifest.id);
  const entry = register(plugin);
  if (earlier) await disconnectPlugin(earlier);
  return entry;
}

function register({ manifest, folder }: FoundPlugin): PluginEntry {
  const entry = {
    manifest,
    folder,
    enabled: false,
    connection: null,
    error: null,
    isLost: false,
    isStarting: false,
    cancelStart: () => {},
  };
  registry.set(manifest.id, entry);
  return entry;
}

/** What the settings keep of all plugins. */
export async function getPluginsState(): Promise<{
  isEnabled: (id: string) => boolean;
  configOf: (id: string) => PluginConfig;
}> {
  const settings = await readSettings();
  const configs = ownMap(settings.pluginConfigs);
  return {
    isEnabled: flagsOf(settings, 'pluginsEnabled'),
    configOf: (id) => {
      const values = [...ownMap(configs.get(id))].filter(([, value]) =>
        ['string', 'number', 'boolean'].includes(typeof value),
      );
      return Object.fromEntries(values) as PluginConfig;
    },
  };
}

/** Whether the settings keep anything under an id, installed or not. */
export async function hasSettings(id: string): Promise<boolean> {
  const { isEnabled, configOf } = await getPluginsState();
  return isEnabled(id) || Object.keys(configOf(id)).length > 0;
}

/** Switches a plugin off and drops its saved values. Answers how to put both back. */
export async function forgetSettings(id: string): Promise<() => Promise<void>> {
  const { isEnabled, configOf } = await getPluginsState();
  const save = async (isOn: boolean, config: PluginConfig) => {
    await updateSettings(({ pluginsEnabled, pluginConfigs }) => ({
      pluginsEnabled: withEntry(pluginsEnabled, id, isOn),
      pluginConfigs: withEntry(pluginConfigs, id, config),
    }));
  };
  const [wasOn, config] = [isEnabled(id), configOf(id)];
  await save(false, {});
  return () => save(wasOn, config);
}

/**
 * Starts the plugin's server with the values saved now, in place of one that runs. Connecting and disconnecting one
 * plugin take turns; a plugin that was switched off or replaced meanwhile stays without a server.
 */
export function connectPlugin(entry: PluginEntry): Promise<void> {
  const isWanted = () => entry.enabled && registry.get(entry.manifest.id) === entry;
  return inTurn(entry.folder, async () => {
    await closeConnection(entry);
    if (!isWanted()) return;
    const starting = new AbortController();
    entry.cancelStart = () => starting.abort();
    try {
      const server = await launch(entry, starting.signal);
      if (!isWanted()) return await server.close();
      entry.connection = server;
      entry.error = null;
      entry.isLost = false;
      void server.lost.then((reason) => {
        if (entry.connection !== server) return;
        entry.connection = null;
        entry.error = reason;
        entry.isLost = true;
      });
    } catch (error) {
      // A start that was ended on purpose didn't fail.
      if (!starting.signal.aborted) throw error;
    }
  });
}

/** Ends the plugin's server, also one that is still starting. */
export function disconnectPlugin(entry: PluginEntry): Promise<void> {
  entry.cancelStart();
  entry.isLost = false;
  return inTurn(entry.folder, () => closeConnection(entry));
}

async function closeConnection(entry: PluginEntry): Promise<void> {
  const { connection } = entry;
  entry.connection = null;
  await connection?.close().catch(() => {});
}

async function launch({ manifest, folder }: PluginEntry, signal: AbortSignal): Promise<ToolServer> {
  const { id, server } = manifest;
  if (!server) throw new Error(`Plugin "${id}" has no server`);
  const config = effectiveConfig(manifest.config, (await getPluginsState()).configOf(id));
  return startToolServer(
    {
      ...launchOf(server, folder, config),
      secrets: secretsAmong(config, manifest),
      log: (text) => console.error(`[plugin:${id}]`, text),
    },
    signal,
  );
}

/** What no log and no message may show. */
export function secretsAmong(config: PluginConfig, { config: fields }: PluginManifest): string[] {
  return fields.flatMap((field) =>
    field?.type === 'password' && config[field.key] ? [String(config[field.key])] : [],
  );
}
