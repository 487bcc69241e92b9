import type { ChildProcess } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { satisfies, validRange } from 'semver';
import { NODE_UNFIT } from '../../common/canvas/storybook.ts';
import { isRecord } from '../../common/values/records.ts';
import { upwards } from '../files/folders.ts';
import { findPackageDir } from '../files/installed-packages.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { type StorybookSettings, settingsOption } from '../layout/storybook-settings.ts';
import { previewEnvironment } from '../permissions/previews.ts';
import { startProcess } from '../process/run-process.ts';
import { findOnPath } from '../process/search-path.ts';
import { execNode, INSTALLED_ONLY, spawnNode, spawnNpx } from '../process/spawn-utils.ts';

/** By the last one a library's configuration tells the studio from a terminal. */
const ENVIRONMENT = { FORCE_COLOR: '0', STORYBOOK_DISABLE_TELEMETRY: '1', CORVALEN_STUDIO: '1' };

const PACKED_STORYBOOK = join(import.meta.dirname, 'packed-storybook.cjs');

/** Starts the library's Storybook: by the command that the platform declares, else its own on the given port. */
export function spawnStorybook(
  projectRoot: string,
  cwd: string,
  port: number,
  declaredCommand: string | null,
  settings: StorybookSettings,
): ChildProcess {
  const env = previewEnvironment(projectRoot, { ...process.env, ...ENVIRONMENT });
  const stdio = ['ignore' as const, 'pipe' as const, 'pipe' as const];
  if (declaredCommand === null) {
    const args = ['dev', '-p', String(port), '--ci', ...settingsOption(cwd, settings)];
    const packed = packedPackages(cwd);
    if (packed !== null) {
      const options = [env.NODE_OPTIONS, ...loadingOptions(packed)].join(' ');
      return spawnNode([PACKED_STORYBOOK, ...args], { cwd, env: { ...env, NODE_OPTIONS: options }, stdio });
    }
    return spawnNpx(['storybook', ...args], {
      cwd,
      env: { ...env, ...INSTALLED_ONLY },
      stdio,
    });
  }
  const [program = '', ...args] = declaredCommand.trim().split(/\s+/);
  // Windows starts "npm" only under its whole name.
  const file = process.platform === 'win32' ? (findOnPath(program, env) ?? program) : program;
  return startProcess(file, args, { cwd, env, stdio });
}

/** Why nobody can tell with which settings to start it; null when it is clear. `file` is the one that may name their folder. */
export function settingsProblem({ candidates, main }: StorybookSettings, cwd: string, file: string): string | null {
  if (candidates.length > 0) {
    const names = candidates.map((folder) => portableRelative(cwd, folder));
    return `${names.join(' and ')} each hold settings of a Storybook. Name the one to use in the library's package.json, as "storybook": "storybook dev -c ${names[0]}". Then press Restart.`;
  }
  if (main !== null) return null;
  return `No Storybook config found at ${join(cwd, '.storybook')}. Point \`storybook.cwd\` in ${file} at the directory holding .storybook/.`;
}

export function isInstalled(cwd: string): boolean {
  return findPackageDir(cwd, 'storybook') !== null || packedPackages(cwd) !== null;
}

/**
 * The file by which Node.js finds a library's packages where Yarn leaves them packed in its cache, as it does unless told
 * otherwise. Null where they lie in `node_modules`.
 */
export function packedPackages(cwd: string): string | null {
  if (findPackageDir(cwd, 'storybook') !== null) return null;
  const files = upwards(cwd).map((folder) => join(folder, '.pnp.cjs'));
  return files.find((file) => existsSync(file)) ?? null;
}

function loadingOptions(packed: string): string[] {
  const forModules = join(dirname(packed), '.pnp.loader.mjs');
  return [
    `--require ${JSON.stringify(packed.replaceAll('\\', '/'))}`,
    ...(existsSync(forModules) ? [`--experimental-loader ${pathToFileURL(forModules).href}`] : []),
  ];
}

/** Why the Node.js in use can't run the library's tools, as far as the library says what they need. */
export async function nodeProblem(cwd: string): Promise<string | null> {
  const manifest = await readJsonLeniently(join(cwd, 'package.json'));
  const needed = isRecord(manifest) && isRecord(manifest.engines) ? manifest.engines.node : null;
  if (typeof needed !== 'string' || !validRange(needed)) return null;
  const version = await execNode(['--version'], { timeout: 10_000 }).then(
    ({ stdout }) => stdout.trim(),
    () => null,
  );
  if (version === null || satisfies(version, needed)) return null;
  return `${NODE_UNFIT}${needed}, and ${version} runs them. Choose another under Runtime in Settings, then press Restart.`;
}
