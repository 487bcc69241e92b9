import { type ChildProcess, spawnSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { closeAtQuit } from './quitting.ts';

/** How long a child may take to end by itself once it is asked to. */
const GRACE_MS = 3000;
/** How long to wait for the system after a kill that no process can refuse. */
const KILL_MS = 1000;
const POLL_MS = 50;

/** Every child of the service half that may still run. Each leads a process group of its own. */
const children = new Set<ChildProcess>();

process.once('exit', killAllChildren);

/** A command may be a step of work that is let finish before quitting; a server would only hold it up. */
export function registerChild(child: ChildProcess, kind: 'command' | 'server'): void {
  if (child.pid === undefined) return;
  children.add(child);
  const isClosed = closeAtQuit(async (worked) => {
    if (kind === 'command') await worked;
    await endChild(child);
  });
  // Not at its exit: what it started may go on and hold its output open.
  child.once('close', () => {
    children.delete(child);
    isClosed();
  });
}

/** Ends a child and all that it started: first asks, then kills whatever is left. */
export async function endChild(child: ChildProcess, graceMs = GRACE_MS): Promise<void> {
  if (!children.has(child)) return;
  signalGroup(child, 'SIGTERM');
  await exitOf(child, graceMs);
  signalGroup(child, 'SIGKILL');
  await exitOf(child, KILL_MS);
}

/**
 * Ends a child that may have work to put in order, as npm has. It is asked only once, since npm takes a second signal
 * for impatience, and what it started gets the same time as the child itself.
 */
export async function endInOrder(child: ChildProcess, graceMs: number): Promise<void> {
  signalGroup(child, 'SIGTERM');
  const latest = Date.now() + graceMs;
  while (isGroupAlive(child) && Date.now() < latest) await sleep(POLL_MS);
  signalGroup(child, 'SIGKILL');
  await exitOf(child, KILL_MS);
}

function isGroupAlive({ pid }: ChildProcess): boolean {
  try {
    return pid !== undefined && process.kill(-pid, 0);
  } catch {
    return false;
  }
}

/** The last resort of a process that is about to end and can't wait. */
function killAllChildren(): void {
  for (const child of children) signalGroup(child, 'SIGKILL');
}

export function signalGroup({ pid }: { pid?: number }, signal: NodeJS.Signals): void {
  // Process 0 would mean our own group.
  if (!pid) return;
  if (process.platform === 'win32') {
    spawnSync('taskkill', ['/pid', String(pid), '/t', '/f'], { windowsHide: true });
    return;
  }
  try {
    process.kill(-pid, signal);
  } catch {
    // Nobody is left in the group.
  }
}

/** Waits for a child to exit, for a while. */
export function exitOf(child: ChildProcess, limitMs: number): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return Promise.resolve();
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer);
      child.off('exit', done);
      resolve();
    };
    const timer = setTimeout(done, limitMs);
    child.once('exit', done);
  });
}
