/*
 * Works out where the application keeps its data, logs and resources from the home folder, the
 * environment and the platform. It only joins paths and creates none of them.
 */
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { ShellFolders } from '../common/desktop/desktop-shell.ts';

/** Where an installed release and a checkout alike keep the application's own files. */
export const APPLICATION_ROOT = resolve(import.meta.dirname, '..');

export function applicationFolders(env: NodeJS.ProcessEnv = process.env, platform = process.platform): ShellFolders {
  const home = homedir();
  const userData = join(dataFolder(home, env, platform), 'Corvalen');
  return { home, userData, logs: join(userData, 'logs'), resources: join(APPLICATION_ROOT, 'resources') };
}

function dataFolder(home: string, env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string {
  if (platform === 'darwin') return join(home, 'Library', 'Application Support');
  // An empty variable counts as unset, hence `||`: joined to an empty string, the data folder
  // would be relative to the working folder.
  if (platform === 'win32') return env.APPDATA || join(home, 'AppData', 'Roaming');
  return env.XDG_CONFIG_HOME || join(home, '.config');
}
