/** Installs the packages of a library that its project brings along, as the project itself does. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fieldsOf } from '../../common/values/records.ts';
import { upwards } from '../files/folders.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { isWithin } from '../files/portable-path.ts';
import { waitingPackages } from './background-install.ts';
import { type RunningJob, runCommand } from './platform-job.ts';

type Install = ['npm' | 'npx', ...string[]];

/**
 * Whether Node would find none of them from there, neither the library's own nor those of its repository, or some of them
 * wait to be installed by somebody.
 */
export function lacksPackages(libraryDir: string): boolean {
  if (!existsSync(join(libraryDir, 'package.json'))) return false;
  if (waitingPackages(libraryDir).length > 0) return true;
  return !upwards(libraryDir).some((folder) => existsSync(join(folder, 'node_modules')));
}

/** Leaves the project's lock file as it is, and makes none. */
export async function installPackages(job: RunningJob, projectRoot: string, libraryDir: string): Promise<void> {
  const own = upwards(libraryDir).filter((folder) => isWithin(projectRoot, folder));
  const folder = own.find((one) => lockedInstall(one, '')) ?? libraryDir;
  const { packageManager } = fieldsOf(await readJsonLeniently(join(folder, 'package.json')));
  const install = lockedInstall(folder, String(packageManager ?? '').replace(/\+.*/, ''));
  const [command, ...args]: Install = install ?? ['npm', 'install', '--include=optional', '--no-package-lock'];
  await runCommand(job, 'install_packages', command, args, { cwd: install ? folder : libraryDir });
}

/** By the lock file in that folder. `manager` is what the project names, such as "pnpm@9.1.0": others read other files. */
function lockedInstall(folder: string, manager: string): Install | null {
  const has = (file: string) => existsSync(join(folder, file));
  if (has('pnpm-lock.yaml')) {
    return ['npx', '--yes', manager.startsWith('pnpm@') ? manager : 'pnpm', 'install', '--frozen-lockfile'];
  }
  if (has('yarn.lock')) {
    const [, version] = /^yarn@(.+)/.exec(manager) ?? [];
    if (!version || version.startsWith('1.')) return ['npx', '--yes', 'yarn@1', 'install', '--frozen-lockfile'];
    return ['npx', '--yes', `--package=@yarnpkg/cli-dist@${version}`, 'yarn', 'install', '--immutable'];
  }
  return has('package-lock.json') || has('npm-shrinkwrap.json') ? ['npm', 'ci', '--include=optional'] : null;
}
