/** What a release holds, and how it lies in an installation. */
import { chmodSync, cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { FONT_PACKAGES } from '../desktop/page-source.ts';
import { runtimeFolder, runtimeLayout } from '../lib/process/node-paths.ts';
import { importSpecifiers } from './import-specifiers.ts';
import { writeLicenses } from './licenses.ts';

/** The rooms that the service half runs from, with what it copies and serves. */
const SERVICE_ROOMS = ['common', 'desktop', 'ipc-handlers', 'lib', 'main'];
const ASSETS = ['build-assets', 'dist', 'resources', 'templates'];
/** Packages name them among their needs, though only bundlers load them. */
const BUILD_TOOLS = ['@sentry/bundler-plugins'];

export interface ReleaseSettings {
  version: string;
  /** Where the installed release looks for its successors. */
  feed: string;
  /** Checks their signatures. */
  publicKey: string;
  /** Where error reports go. Without it none are sent. */
  sentryDsn?: string | undefined;
}

/** Fills a folder with everything that the application needs to run. */
export function writeReleaseFolder(root: string, folder: string, settings: ReleaseSettings): void {
  const { version, feed, publicKey, sentryDsn } = settings;
  mkdirSync(folder, { recursive: true });
  for (const room of SERVICE_ROOMS) copy(join(root, room), join(folder, room), (path) => !/\.test\.tsx?$/.test(path));
  for (const name of ASSETS.filter((name) => existsSync(join(root, name)))) copy(join(root, name), join(folder, name));
  for (const name of shippedPackages(root)) {
    const notNeeded = /\.(map|d\.[cm]?ts)$/;
    copy(join(root, 'node_modules', name), join(folder, 'node_modules', name), (path) => !notNeeded.test(path));
  }
  const { name, productName, type, dependencies } = readJson(join(root, 'package.json'));
  writeJson(join(folder, 'package.json'), { name, productName, version, type });
  writeJson(join(folder, 'release.json'), { feed, publicKey });
  // What lies in the release without its package: the fonts in the interface's build.
  for (const font of Object.keys(dependencies).filter((name) => name.startsWith('@fontsource'))) {
    const license = join('node_modules', font, 'LICENSE');
    copy(join(root, license), join(folder, license));
  }
  writeLicenses(folder, 'LICENSES.txt');
  if (sentryDsn) writeJson(join(folder, 'observability.json'), { sentryDsn });
  const first = process.platform === 'darwin' ? 'without-console.mjs' : 'main.mjs';
  writeStarter(folder, {
    posix: `exec "$here/${runtimeLayout(runtimeFolder('resources')).node}" --use-system-ca "$here/main/${first}" "$@"`,
    // What fails before the application can say so stays to be read.
    windows: [
      '"%~dp0resources\\node-runtime\\node.exe" --use-system-ca "%~dp0main\\without-console.mjs" %*',
      'if errorlevel 1 pause',
    ].join('\r\n'),
  });
}

/**
 * Makes a release folder's surroundings: `versions/<version>`, the pointer `current` and the launcher. Updates never
 * replace the launcher, so it only follows the pointer and leaves the rest to the release.
 */
export function writeInstallation(installation: string, version: string): void {
  mkdirSync(join(installation, 'versions'), { recursive: true });
  writeFileSync(join(installation, 'current'), `${version}\n`);
  // Here it outlives the versions.
  copy(join(import.meta.dirname, '..', 'build-assets', 'icon.png'), join(installation, 'corvalen.png'));
  writeStarter(installation, {
    posix: 'exec "$here/versions/$(cat "$here/current")/corvalen" "$@"',
    windows: 'set /p version=<"%~dp0current"\r\n"%~dp0versions\\%version%\\corvalen.cmd" %*',
  });
}

function writeStarter(folder: string, { posix, windows }: { posix: string; windows: string }): void {
  if (process.platform === 'win32') {
    writeFileSync(join(folder, 'corvalen.cmd'), `@echo off\r\n${windows}\r\n`);
    return;
  }
  const file = join(folder, 'corvalen');
  writeFileSync(file, `#!/bin/sh\nhere=$(dirname "$(readlink -f "$0")")\n${posix}\n`);
  chmodSync(file, 0o755);
}

/** The packages that the service half imports and serves, with all that they need in turn. */
function shippedPackages(root: string): Set<string> {
  const shipped = new Set<string>();
  const add = (name: string) => {
    const manifest = join(root, 'node_modules', name, 'package.json');
    // A package that is missing belongs to another platform.
    if (shipped.has(name) || BUILD_TOOLS.includes(name) || !existsSync(manifest)) return;
    shipped.add(name);
    const { dependencies, optionalDependencies } = readJson(manifest);
    for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) add(needed);
  };
  for (const name of FONT_PACKAGES) add(name);
  for (const room of SERVICE_ROOMS) {
    for (const file of readdirSync(join(root, room), { recursive: true, encoding: 'utf8' })) {
      if (/(?<!\.test)\.ts$/.test(file)) for (const name of importedPackages(join(root, room, file))) add(name);
    }
  }
  return shipped;
}

function importedPackages(file: string): string[] {
  // The names of packages only, not of files nor of Node's own modules.
  return importSpecifiers(file).flatMap((specifier) => /^(?:@[\w-]+\/)?[\w-][\w.-]*(?=\/|$)/.exec(specifier) ?? []);
}

function copy(from: string, to: string, filter: (path: string) => boolean = () => true): void {
  cpSync(from, to, { recursive: true, filter, verbatimSymlinks: true });
}

function readJson(path: string) {
  return JSON.parse(readFileSync(path, 'utf8'));
}

function writeJson(path: string, value: unknown): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `${JSON.stringify(value, null, 2)}\n`);
}
