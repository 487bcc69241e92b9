/** What the application and its tests need beside the packages. Each step says what it does, and does it once. */
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { displayOrExplain } from '../desktop/display.ts';
import { browserOrExplain, findBrowser, namedBrowser } from '../desktop/find-browser.ts';
import { runtimeFolder, runtimeLayout } from '../lib/process/node-paths.ts';
import { sourceFingerprint } from './source-fingerprint.ts';

export const root = resolve(import.meta.dirname, '..');

export function ensureBrowser(): void {
  if (!findBrowser() && !namedBrowser()) installDebianPackages('a browser for the windows', ['chromium']);
  orExit(browserOrExplain);
}

/** Asked for before all the work, which would be for nothing. */
export function ensureDisplay(): void {
  orExit(displayOrExplain);
}

/** A desktop without a screen, for tests that open real windows. Those are skipped where it can't be had. */
export function ensureVirtualDesktop(): void {
  const packages = { Xvfb: 'xvfb', openbox: 'openbox', xwininfo: 'x11-utils' };
  const missing = Object.entries(packages).filter(([program]) => !onPath(program));
  if (process.platform !== 'linux' || missing.length === 0) return;
  installDebianPackages(
    'a desktop for the window tests',
    missing.map(([, name]) => name),
  );
}

/** A proxy that looks into what it passes on, as companies have them. */
export function ensureProxy(): void {
  if (!onPath('mitmdump')) installDebianPackages('a proxy', ['mitmproxy']);
  if (!onPath('mitmdump')) throw new Error('This needs mitmproxy.');
}

/** The Node and npm that run the tools of the user's libraries, laid out as in an installed release. */
export function ensureNodeRuntime(): void {
  const version = process.version;
  const runtime = runtimeFolder(join(root, 'resources'));
  const stamp = join(runtime, '.version');
  const npm = join(root, 'node_modules', 'npm');
  const wanted = `${version} ${JSON.parse(readFileSync(join(npm, 'package.json'), 'utf8')).version}`;
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;

  console.log(`Preparing the Node.js runtime (${version}) …`);
  rmSync(runtime, { recursive: true, force: true });
  const layout = runtimeLayout(runtime);
  cpSync(process.execPath, layout.node);
  // The links in npm's folder are relative, and stay so: the runtime travels with a release.
  cpSync(npm, dirname(dirname(layout.npm)), { recursive: true, verbatimSymlinks: true });
  writeFileSync(stamp, wanted);
}

/** Builds the interface when its sources changed since the last build. */
export async function ensureInterface(): Promise<void> {
  const stamp = join(root, 'dist', '.built-from');
  const sources = sourceFingerprint(root, [
    'ui',
    'common',
    'vite.config.ts',
    'scripts/interface-parts.ts',
    'package-lock.json',
  ]);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return;
  console.log('Building the interface …');
  // Half a second to load, which most starts don't need.
  const { build } = await import('vite');
  const mode = process.env.NODE_ENV;
  await build({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' });
  // Vite leaves "production" there, and what is started next would test React's production build.
  if (mode === undefined) delete process.env.NODE_ENV;
  else process.env.NODE_ENV = mode;
  writeFileSync(stamp, sources);
}

function installDebianPackages(purpose: string, names: string[]): void {
  if (process.platform !== 'linux' || !onPath('apt-get')) return;
  const asRoot = process.getuid?.() === 0;
  if (!asRoot && !onPath('sudo')) return;
  console.log(`Installing ${purpose} (${names.join(', ')}) …`);
  const apt = (...args: string[]) => {
    const [command, ...rest] = [...(asRoot ? [] : ['sudo']), 'apt-get', '-qq', ...args];
    return spawnSync(command as string, rest, {
      stdio: ['inherit', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  };
  apt('update');
  apt('install', '-y', '--no-install-recommends', ...names);
}

function orExit(check: () => unknown): void {
  try {
    check();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}

function onPath(command: string): boolean {
  return (process.env.PATH ?? '').split(':').some((folder) => existsSync(join(folder, command)));
}

/** The JavaScript of a package's program, for Node.js to run. What lies in `.bin`, only a shell can start on Windows. */
export function packageProgram(path: string): string {
  return join(root, 'node_modules', path);
}
