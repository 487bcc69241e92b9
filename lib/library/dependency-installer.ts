/** Installs a library's dependencies anew after a teammate has changed them. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { renewCanvas } from '../canvas/active-canvas.ts';
import { installQuietly } from '../platforms/background-install.ts';
import { rollupRepairArgs } from '../platforms/rollup-binding.ts';
import { execNpm, QUIETLY } from '../process/spawn-utils.ts';

export interface DependencyInstaller {
  schedule(libraryDir: string): void;
  /** Resolves once nothing is installed or waits for it. */
  idle(): Promise<void>;
}

/** One install at a time for each library. However many changes come during one, a single one follows. */
export function makeDependencyInstaller(
  install: (libraryDir: string) => Promise<unknown>,
  log: (message: string, error: unknown) => void = console.warn,
): DependencyInstaller {
  const chains = new Map<string, Promise<void>>();
  const waiting = new Set<string>();
  return {
    schedule: (libraryDir) => {
      // What was never installed here is set up when the user wants it.
      if (waiting.has(libraryDir) || !existsSync(join(libraryDir, 'node_modules'))) return;
      waiting.add(libraryDir);
      const job = (chains.get(libraryDir) ?? Promise.resolve()).then(async () => {
        waiting.delete(libraryDir);
        await install(libraryDir).catch((error) =>
          log(`[sync] installing dependencies in ${libraryDir} failed`, error),
        );
        if (chains.get(libraryDir) === job) chains.delete(libraryDir);
      });
      chains.set(libraryDir, job);
    },
    idle: async () => {
      while (chains.size > 0) await Promise.all(chains.values());
    },
  };
}

/** The one of this process. */
export const dependencyInstaller = makeDependencyInstaller(installLibrary);

export async function installLibrary(libraryDir: string): Promise<void> {
  const env = {
    ...process.env,
    PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: '1',
    STORYBOOK_DISABLE_TELEMETRY: '1',
  };
  const options = { env, maxBuffer: 64 * 1024 * 1024 };
  // Saved, the lock file would take this machine's form, travel, and take the next one's there.
  const waiting = await installQuietly(libraryDir, ['--include=optional', '--no-save'], options);
  // It offers to install them, which brings the rest as well.
  if (waiting.length > 0) return renewCanvas();
  const repair = rollupRepairArgs(libraryDir);
  if (repair) await execNpm(repair, { ...options, cwd: libraryDir, env: { ...env, ...QUIETLY } });
}
