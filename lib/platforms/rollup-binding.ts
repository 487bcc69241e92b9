import { existsSync } from 'node:fs';
import { join } from 'node:path';

const BINDINGS: Readonly<Record<string, string>> = {
  'darwin arm64': '@rollup/rollup-darwin-arm64',
  'darwin x64': '@rollup/rollup-darwin-x64',
  'linux x64': '@rollup/rollup-linux-x64-gnu',
  'linux arm64': '@rollup/rollup-linux-arm64-gnu',
  'win32 x64': '@rollup/rollup-win32-x64-msvc',
  'win32 arm64': '@rollup/rollup-win32-arm64-msvc',
};

/** The npm package of Rollup's native part for a machine, or null. */
export function rollupBindingPackage(platform: string = process.platform, arch: string = process.arch): string | null {
  return BINDINGS[`${platform} ${arch}`] ?? null;
}

/**
 * The npm arguments that install this machine's binding where an install left it out, as one from another system's
 * lock file does; null when nothing is missing. Not saved: `package.json` is shared between machines.
 */
export function rollupRepairArgs(libraryDir: string): string[] | null {
  const binding = rollupBindingPackage();
  const has = (name: string) => existsSync(join(libraryDir, 'node_modules', name));
  // From version 8 on, Vite does without Rollup.
  if (!binding || !has('rollup') || has(binding)) return null;
  return ['install', binding, '--no-save'];
}
