import { dirname, join, posix, win32 } from 'node:path';
import { withNetwork } from './network.ts';
import { findOnPath, isFile, putFirstOnPath } from './search-path.ts';
import { resolveUserShellEnv } from './shell-environment.ts';

export interface RuntimeChoice {
  /** The system's Node.js in place of the application's own. Without it the process-wide choice holds. */
  useSystemNode?: boolean;
}

/** A command and its first arguments; the caller's follow. */
export type CommandLine = [command: string, ...leading: string[]];

const STUDIO_SECRET = /^CORVALEN_\w+_(SECRET|KEY|TOKEN|PASSWORD|DSN)$/i;

let resourcesFolder: string | null = null;
let useSystemNode = false;
/** Null when there is none; undefined while nobody has looked. */
let systemNode: string | null | undefined;

/** False in a development run, whose interface comes from a development server. */
export function isPackaged(): boolean {
  return !process.env.CORVALEN_DEV_URL;
}

/** Where the application's own Node runtime lies. Start-up names it once; a headless program has none. */
export function setResourcesFolder(path: string | null): void {
  resourcesFolder = path;
}

/** Holds for every child started from now on. */
export function setUseSystemNode(value: boolean): void {
  useSystemNode = value;
  systemNode = undefined;
  if (isPackaged() && process.platform !== 'win32') resolveUserShellEnv();
}

export function getUseSystemNode(): boolean {
  return useSystemNode;
}

/** The folder of the application's own Node runtime, or null when the system's Node.js is used. */
export function getBundledNodeDir(choice: RuntimeChoice = {}): string | null {
  if (!isPackaged() || !resourcesFolder || (choice.useSystemNode ?? useSystemNode)) return null;
  return runtimeFolder(resourcesFolder);
}

export function getNodeBin(choice?: RuntimeChoice): string {
  const runtime = getBundledNodeDir(choice);
  return runtime ? runtimeLayout(runtime).node : (findSystemNode() ?? 'node');
}

export function getNpmBin(choice?: RuntimeChoice): CommandLine {
  return packageTool('npm', choice);
}

export function getNpxBin(choice?: RuntimeChoice): CommandLine {
  return packageTool('npx', choice);
}

/**
 * The environment for every child: the base (without one, this process's own) with the login shell's PATH and
 * the variables that only the shell has, the application's own Node runtime first on PATH when it is in use, and what
 * the company's network asks for.
 */
export function getBundledEnv(base: NodeJS.ProcessEnv = process.env, choice?: RuntimeChoice): NodeJS.ProcessEnv {
  const env = { ...base };
  if (process.platform !== 'win32') {
    for (const [name, value] of Object.entries(resolveUserShellEnv())) {
      // A base may hold a name as undefined to keep the variable from the child.
      if (name === 'PATH' || !Object.hasOwn(env, name)) env[name] = value;
    }
  }
  // The studio's own; a plugin or a package would have no use for them but a bad one.
  for (const name of Object.keys(env)) if (STUDIO_SECRET.test(name)) delete env[name];
  // Meant for another program than the user's tools. With "production" npm removes those tools from their library.
  delete env.NODE_ENV;
  const runtime = getBundledNodeDir(choice);
  if (runtime) putFirstOnPath(runtimeLayout(runtime).pathFolder, env);
  return withNetwork(env);
}

export function runtimeFolder(resources: string, platform = process.platform, arch = process.arch): string {
  const { join } = platform === 'win32' ? win32 : posix;
  return join(resources, 'node-runtime', ...(platform === 'darwin' ? [`darwin-${arch}`] : []));
}

export function runtimeLayout(runtime: string, platform = process.platform) {
  const onWindows = platform === 'win32';
  const { join } = onWindows ? win32 : posix;
  const modules = onWindows ? join(runtime, 'node_modules') : join(runtime, 'lib', 'node_modules');
  return {
    node: onWindows ? join(runtime, 'node.exe') : join(runtime, 'bin', 'node'),
    npm: join(modules, 'npm', 'bin', 'npm-cli.js'),
    npx: join(modules, 'npm', 'bin', 'npx-cli.js'),
    pathFolder: onWindows ? runtime : join(runtime, 'bin'),
  };
}

function findSystemNode(): string | null {
  if (systemNode === undefined) {
    systemNode = findOnPath('node', getBundledEnv(process.env, { useSystemNode: true }));
  }
  return systemNode;
}

function packageTool(tool: 'npm' | 'npx', choice?: RuntimeChoice): CommandLine {
  const runtime = getBundledNodeDir(choice);
  if (runtime) {
    const layout = runtimeLayout(runtime);
    return [layout.node, layout[tool]];
  }
  const node = findSystemNode();
  const script = node && findNpmCliRelativeToNode(node, `${tool}-cli.js`);
  if (script) return [node, script];
  return [process.platform === 'win32' ? `${tool}.cmd` : tool];
}

function findNpmCliRelativeToNode(node: string, script: string): string | undefined {
  const beside = join(dirname(node), 'node_modules', 'npm', 'bin', script);
  const above = join(dirname(node), '..', 'lib', 'node_modules', 'npm', 'bin', script);
  return (process.platform === 'win32' ? [beside] : [above, beside]).find(isFile);
}
