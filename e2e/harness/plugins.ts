import { fileURLToPath } from 'node:url';
import { onTestFinished } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import { initializePlugins, shutdownPlugins } from '../../lib/plugins/installed-plugins.ts';
import { freshHome, type Project } from './project.ts';

export const TOOL_SERVER = fileURLToPath(new URL('../../stand-ins/tool-server.ts', import.meta.url));

const PLUGINS = '.loom-desk/plugins';

/** A manifest whose server is the stand-in. */
export function pluginWithServer(id: string, behaviour = '', env: Record<string, string> = {}) {
  return { id, name: id, server: { command: 'node', args: [TOOL_SERVER, behaviour], env } };
}

/** A home folder with plugins by the name of their folder; a text is a manifest as it stands in the file. */
export async function homeWithPlugins(manifests: Record<string, object | string>, settings: Settings = {}) {
  const home = await freshHome({
    '.loom-desk/settings.json': settings,
    ...Object.fromEntries(Object.entries(manifests).map(([name, manifest]) => [pluginFile(name), manifest])),
  });
  onTestFinished(shutdownPlugins);
  return home;
}

/** As `homeWithPlugins`, with the plugins found and the enabled ones started. */
export async function startPlugins(manifests: Record<string, object | string>, settings?: Settings) {
  const home = await homeWithPlugins(manifests, settings);
  await initializePlugins();
  return home;
}

/** In a manifest, stands for a saved value. */
export const saved = (key: string) => `\${config.${key}}`;

export const pluginFile = (folder: string, file = 'plugin.json') => `${PLUGINS}/${folder}/${file}`;

/** Which of the servers that noted their process in a file still run. */
export async function runningServers(home: Project, file = 'pids'): Promise<number[]> {
  const noted = await home.text(file).catch(() => '');
  return noted.split('\n').filter(Boolean).map(Number).filter(isRunning);
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}
