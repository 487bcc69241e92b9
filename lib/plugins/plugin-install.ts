import { join } from 'node:path';
import type { DependencyInstallation, PluginInstallation } from '../../common/extensions/plugins.ts';
import { isFile } from '../process/search-path.ts';
import { execNpm } from '../process/spawn-utils.ts';
import { type Installable, installArchive } from './archive-install.ts';
import { listPlugins, reloadPlugins, startPlugin } from './installed-plugins.ts';
import { type PluginManifest, readManifest } from './plugin-manifest.ts';
import { disconnectPlugin, findPlugin, pluginsFolder, requirePlugin } from './plugin-registry.ts';

const NPM_LIMIT_MS = 180_000;
const NPM_MAX_OUTPUT = 5 * 1024 * 1024;

export async function installPluginFromZip(archive: string): Promise<PluginInstallation> {
  const plugins: Installable<PluginManifest> = {
    kind: 'plugin',
    home: pluginsFolder(),
    read: readManifest,
    identify: ({ id, name }) => ({ id, name }),
    refusal: 'Zip does not contain a valid plugin.json (with id, name, and server.command or aiProviders).',
  };
  let stopped: string | null = null;
  try {
    const { id, name } = await installArchive(archive, plugins, async ({ id }) => {
      const earlier = findPlugin(id);
      stopped = id;
      if (earlier) await disconnectPlugin(earlier);
    });
    return { installed: { id, name }, plugins: await reloadPlugins() };
  } catch (error) {
    if (stopped !== null) await startAgain(stopped);
    throw error;
  }
}

/** Runs npm in the plugin's folder, with its server at rest. */
export async function installPluginDependencies(id: string): Promise<DependencyInstallation> {
  const plugin = requirePlugin(id);
  const { manifest, folder } = plugin;
  if (!isFile(join(folder, 'package.json'))) throw new Error(`Plugin "${id}" does not include a package.json.`);
  await disconnectPlugin(plugin);
  try {
    const { stdout, stderr } = await execNpm(['install', '--include=optional'], {
      cwd: folder,
      timeout: NPM_LIMIT_MS,
      maxBuffer: NPM_MAX_OUTPUT,
      env: { ...process.env, FORCE_COLOR: '0' },
    });
    await startAgain(id);
    return { plugins: await listPlugins(), ...(stdout && { stdout }), ...(stderr && { stderr }) };
  } catch (error) {
    await startAgain(id);
    throw new Error(`npm install failed for "${manifest.name}": ${(error as Error).message}`);
  }
}

/** The plugin of that id as it is now: the folder may have been read again meanwhile. */
async function startAgain(id: string): Promise<void> {
  const plugin = findPlugin(id);
  if (plugin?.enabled) await startPlugin(plugin);
}
