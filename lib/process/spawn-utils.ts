import type { ChildProcess } from 'node:child_process';
import { checkedInstall } from './checked-install.ts';
import { type CommandLine, getBundledEnv, getNodeBin, getNpmBin, getNpxBin, type RuntimeChoice } from './node-paths.ts';
import { type ProcessOptions, type ProcessOutput, type RunOptions, runProcess, startProcess } from './run-process.ts';

/** `env` is the base that the merged environment is built on; without it, this process's own. */
export type SpawnOptions = ProcessOptions & RuntimeChoice;
export type ExecOptions = RunOptions & RuntimeChoice;

/**
 * Belongs into the environment of a library's own tool. Without it npx would download the newest one for a library that
 * has none, or wait for a registry.
 */
export const INSTALLED_ONLY = {
  npm_config_yes: 'false',
  npm_config_offline: 'true',
  npm_config_update_notifier: 'false',
};

/**
 * For an npm that shall run nothing of what it installs. Then it fetches nothing from git either, whatever a package or a
 * lock file says, since that comes with settings of its own. Versions before 11 don't know this.
 */
export const QUIETLY = { npm_config_ignore_scripts: 'true', npm_config_allow_git: 'none' };

/** In which an npm that is stopped puts `node_modules` back as it was. */
export const NPM_GRACE_MS = 10_000;

export function spawnNode(args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  return start([getNodeBin(options)], args, options);
}

export function spawnNpm(args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  return start(getNpmBin(options), args, options);
}

export function spawnNpx(args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  return start(getNpxBin(options), args, options);
}

export function execNode(args: readonly string[], options: ExecOptions = {}): Promise<ProcessOutput> {
  return run([getNodeBin(options)], args, options);
}

export function execNpm(args: readonly string[], options: ExecOptions = {}): Promise<ProcessOutput> {
  // It may have minutes to go, in a folder that somebody else takes over once this process was killed.
  const work = () => run(getNpmBin(options), args, { ...options, isGuarded: true });
  const isInstall = ['install', 'uninstall', 'ci'].includes(args[0] ?? '') && !args.includes('--package-lock-only');
  return isInstall && options.cwd ? checkedInstall(options.cwd, work) : work();
}

export function execNpx(args: readonly string[], options: ExecOptions = {}): Promise<ProcessOutput> {
  return run(getNpxBin(options), args, options);
}

function start([command, ...leading]: CommandLine, args: readonly string[], options: SpawnOptions): ChildProcess {
  return startProcess(command, [...leading, ...args], { ...options, env: getBundledEnv(options.env, options) });
}

function run([command, ...leading]: CommandLine, args: readonly string[], options: ExecOptions) {
  return runProcess(command, [...leading, ...args], { ...options, env: getBundledEnv(options.env, options) });
}
