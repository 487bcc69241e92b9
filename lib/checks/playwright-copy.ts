/** A copy of Playwright: the application's own, or the one that a component library brings for its tests. */
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findPackageDir } from '../files/installed-packages.ts';
import { getBundledEnv } from '../process/node-paths.ts';
import { execNode } from '../process/spawn-utils.ts';

const ASK_LIBRARY = "process.stdout.write(require('playwright').chromium.executablePath())";
const ANSWER_MS = 20_000;

/** Where the copy expects the browser of its build; null without a copy, or without a build for this system. */
export async function resolveExecutablePath(libraryDir?: string): Promise<string | null> {
  try {
    // In a process of its own: a copy loaded here would answer for its old version after an update.
    const path =
      libraryDir === undefined
        ? chromium.executablePath()
        : (await execNode(['--eval', ASK_LIBRARY], { cwd: libraryDir, timeout: ANSWER_MS })).stdout;
    return path || null;
  } catch {
    return null;
  }
}

/** The copy's command line; null without one. */
export function resolvePlaywrightCli(libraryDir?: string): string | null {
  const folder =
    libraryDir === undefined
      ? findPackageDir(import.meta.dirname, 'playwright-core')
      : findPackageDir(libraryDir, 'playwright');
  const cli = folder && join(folder, 'cli.js');
  return cli && existsSync(cli) ? cli : null;
}

export function ownPlaywrightVersion(): string {
  return createRequire(import.meta.url)('playwright-core/package.json').version;
}

/** The user's proxy and download host included. The application's own copy looks for browsers by this process's variables. */
export function installerEnvironment(libraryDir?: string): NodeJS.ProcessEnv {
  const { PLAYWRIGHT_BROWSERS_PATH } = process.env;
  // Builds that it knows no user of would go: they may belong to another tool.
  const base = { ...process.env, FORCE_COLOR: '0', PLAYWRIGHT_SKIP_BROWSER_GC: '1' };
  return getBundledEnv(libraryDir === undefined ? { ...base, PLAYWRIGHT_BROWSERS_PATH } : base);
}
