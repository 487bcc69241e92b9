import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const PROGRAM = fileURLToPath(new URL('./child-guard-program.ts', import.meta.url));

/** Runs while there is a child to guard. */
let guard: ChildProcess | null = null;
const guarded = new Set<number>();

/**
 * Has a child and its group killed even if this process is killed itself and can end nothing any more. For servers
 * that may live on without us: a second small process waits for our end.
 */
export function guardChild(child: ChildProcess): void {
  const { pid } = child;
  if (pid === undefined || child.exitCode !== null) return;
  guarded.add(pid);
  tell(`+${pid}`);
  child.once('exit', () => {
    guarded.delete(pid);
    tell(`-${pid}`);
    if (guarded.size > 0) return;
    guard?.stdin?.end();
    guard = null;
  });
}

function tell(line: string): void {
  guard ??= startGuard();
  guard.stdin?.write(`${line}\n`);
}

/** In no list of children: it has to be the last to go, and goes by itself. */
function startGuard(): ChildProcess {
  const started = spawn(process.execPath, [PROGRAM], {
    stdio: ['pipe', 'ignore', 'ignore'],
    // Outside our group, which the terminal ends as a whole.
    detached: true,
    windowsHide: true,
  });
  const forget = () => {
    if (guard === started) guard = null;
  };
  started.on('error', forget).on('exit', forget);
  started.stdin.on('error', forget);
  started.unref();
  // Neither the guard nor its input may keep a process alive that has nothing else to do.
  (started.stdin as unknown as { unref(): void }).unref();
  return started;
}
