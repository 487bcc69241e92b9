import { spawnSync } from 'node:child_process';
import { signalGroup } from './children.ts';

const LIMIT_MS = 5000;
const MAX_OUTPUT = 1024 * 1024;

let captured: Record<string, string> | undefined;

/**
 * The environment of the user's login shell, asked for once per process; empty when the shell gave none.
 * An application started from the desktop lacks it, and with it the PATH that finds Node.js and git.
 * The first call holds up the process for as long as the shell takes, at most 5 s.
 */
export function resolveUserShellEnv(): Record<string, string> {
  captured ??= captureShellEnvironment(process.env.SHELL || '/bin/zsh', LIMIT_MS);
  return captured;
}

export function captureShellEnvironment(shell: string, limitMs: number): Record<string, string> {
  const { pid, status, stdout } = spawnSync(shell, ['-ilc', 'env -0'], {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: limitMs,
    maxBuffer: MAX_OUTPUT,
    // An interactive shell ignores the gentler signal.
    killSignal: 'SIGKILL',
    // In a session of its own the shell can't take over the terminal, and what it started can be ended.
    ...{ detached: true },
  });
  if (status !== 0) {
    signalGroup({ pid }, 'SIGKILL');
    return {};
  }
  return Object.fromEntries(
    stdout.split('\0').flatMap((entry) => {
      const end = entry.indexOf('=');
      return end > 0 ? [[entry.slice(0, end), entry.slice(end + 1)]] : [];
    }),
  );
}
