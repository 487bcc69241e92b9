import { statSync } from 'node:fs';
import { dirname, join, posix, win32 } from 'node:path';

/** The bare name comes last: beside "npm.cmd" lies an "npm" that is a script for another system. */
const WINDOWS_EXE_EXTS = ['.exe', '.cmd', '.bat', '.com', ''];

/** The first regular file of that name on the environment's PATH. */
export function findOnPath(name: string, env: NodeJS.ProcessEnv): string | null {
  return candidatesOnPath(name, env).find(isFile) ?? null;
}

/**
 * How to start a program in somebody else's folder. By its name alone, Windows would take one that lies in that folder
 * first, also where nothing of the name is installed.
 */
export function installedProgram(name: string, env: NodeJS.ProcessEnv, platform = process.platform): string {
  if (platform !== 'win32') return name;
  return findOnPath(name, env) ?? join(dirname(process.execPath), name);
}

export function candidatesOnPath(
  name: string,
  env: NodeJS.ProcessEnv,
  platform = process.platform,
  own = process.env,
): string[] {
  const onWindows = platform === 'win32';
  const { delimiter, join } = onWindows ? win32 : posix;
  const folders = (env[pathVariable(env, platform)] ?? '').split(delimiter).filter(Boolean);
  if (onWindows && name === 'node') folders.push(...windowsNodeFolders(own));
  return folders.flatMap((folder) =>
    (onWindows ? WINDOWS_EXE_EXTS : ['']).map((ending) => join(folder, name + ending)),
  );
}

export function putFirstOnPath(folder: string, env: NodeJS.ProcessEnv, platform = process.platform): void {
  const variable = pathVariable(env, platform);
  env[variable] = `${folder}${platform === 'win32' ? ';' : ':'}${env[variable] ?? ''}`;
}

export function isFile(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
}

/** A copy of a Windows environment keeps the case of its names, which Windows itself ignores. */
function pathVariable(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string {
  if (platform !== 'win32') return 'PATH';
  return Object.keys(env).find((name) => name.toLowerCase() === 'path') ?? 'Path';
}

/** Where installers and version managers put Node.js, for a PATH that was read before they ran. */
function windowsNodeFolders(own: NodeJS.ProcessEnv): string[] {
  const places: [variable: string, ...below: string[]][] = [
    ['ProgramFiles', 'nodejs'],
    ['ProgramFiles(x86)', 'nodejs'],
    ['LOCALAPPDATA', 'Programs', 'nodejs'],
    ['APPDATA', 'npm'],
    ['USERPROFILE', 'scoop', 'apps', 'nodejs', 'current'],
    ['USERPROFILE', 'scoop', 'shims'],
    ['NVM_SYMLINK'],
    ['FNM_DIR', 'aliases', 'default'],
  ];
  return places.flatMap(([variable, ...below]) => {
    const folder = own[variable];
    return folder ? [win32.join(folder, ...below)] : [];
  });
}
