import { readFile, readlink, realpath } from 'node:fs/promises';
import { createServer } from 'node:net';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { runProcess } from '../process/run-process.ts';

const COMMAND_LIMIT_MS = 3000;
/** For a process that was just ended to give its port back. */
const ATTEMPTS = 10;
const BETWEEN_ATTEMPTS_MS = 100;

/** Goes into a server's environment, so that a later start can tell it from the user's own. */
export const STUDIO_MARK = { CORVALEN_STUDIO: String(process.pid) };

/** A process that listens on a port and was left alone. */
export interface PortHolder {
  /** Null when the system doesn't tell, as for another user's process. */
  pid: number | null;
  program: string;
}

/** The program of every process of the system, by the process's id. */
type ProcessTable = Map<number, string>;

/**
 * Frees a TCP port of what a studio that is gone has left there. Anybody else stays: the user may run the same library's
 * Storybook in a terminal. Answers who stayed. Never fails.
 */
export async function killPort(port: number): Promise<PortHolder[]> {
  if (!Number.isInteger(port) || port < 1 || port > 65535) return [];
  for (let attempt = 1; ; attempt++) {
    const owners = await portOwners(port);
    // A process that is ending keeps its port a little longer than its entry in the system's list.
    if (owners.length === 0 && !(await isTaken(port))) return [];
    const processes = await listProcesses();
    const holders = await Promise.all(owners.map((pid) => holderOf(pid, processes)));
    const mayLeave = await Promise.all(owners.map((pid) => !processes.has(pid) || isLeaving(pid)));
    if (attempt === ATTEMPTS || (owners.length > 0 && !mayLeave.includes(true))) {
      return holders.length > 0 ? holders : [{ pid: null, program: 'another program' }];
    }
    await wait(BETWEEN_ATTEMPTS_MS);
  }
}

/** Whether the process was started in that folder. Windows doesn't tell. */
export async function runsIn(pid: number, folder: string): Promise<boolean> {
  const own =
    process.platform === 'linux'
      ? await readlink(`/proc/${pid}/cwd`).catch(() => null)
      : /^n(.*)$/m.exec(await outputOf('lsof', ['-a', '-d', 'cwd', '-Fn', '-p', String(pid)]))?.[1];
  return own === (await realpath(folder));
}

async function portOwners(port: number): Promise<number[]> {
  if (process.platform !== 'win32') {
    const output = await outputOf('lsof', ['-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t']);
    return output.split('\n').filter(Boolean).map(Number);
  }
  const lines = (await outputOf('netstat', ['-ano'])).split('\n').map((line) => line.trim().split(/\s+/));
  // The name of the state is translated; only a listening socket has no port at its other end.
  const listening = lines.filter(([, local, remote]) => local?.endsWith(`:${port}`) && remote?.endsWith(':0'));
  return [...new Set(listening.map((line) => Number(line.at(-1))))];
}

function isTaken(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = createServer();
    // Ports that only the system's own services may open fail in another way.
    probe.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'EADDRINUSE'));
    probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(false)));
  });
}

async function listProcesses(): Promise<ProcessTable> {
  const windowsQuery = 'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.Name)" }';
  const output =
    process.platform === 'win32'
      ? await outputOf('powershell.exe', ['-NoProfile', '-Command', windowsQuery])
      : await outputOf('ps', ['-A', '-o', 'pid=,comm=']);
  const lines = [...output.matchAll(/^\s*(\d+)\s+(.*\S)/gm)];
  return new Map(lines.map(([, pid, program = '']) => [Number(pid), program]));
}

async function holderOf(pid: number, processes: ProcessTable): Promise<PortHolder> {
  // Linux lists a program under the name of its first thread, which Node changes.
  const file = process.platform === 'linux' ? await readlink(`/proc/${pid}/exe`).catch(() => null) : null;
  const program = basename(file?.replace(/ \(deleted\)$/, '') ?? processes.get(pid) ?? '');
  return { pid, program: program || 'another program' };
}

/** Whether it is a server of ours that was ended already, or of a studio that is gone, which is ended now. */
async function isLeaving(pid: number): Promise<boolean> {
  const studio = await studioOf(pid);
  return studio === process.pid || (studio !== null && !isRunning(studio) && kill(pid));
}

/** Windows doesn't tell. There a server ends with its studio or not at all. */
async function studioOf(pid: number): Promise<number | null> {
  const environment =
    process.platform === 'linux'
      ? await readFile(`/proc/${pid}/environ`, 'utf8').catch(() => '')
      : process.platform === 'darwin'
        ? await outputOf('ps', ['-E', '-ww', '-o', 'command=', '-p', String(pid)])
        : '';
  const studio = /(?:^|[\s\0])CORVALEN_STUDIO=(\d+)/.exec(environment)?.[1];
  return studio === undefined ? null : Number(studio);
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

function kill(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGKILL');
  } catch {
    // Someone else's, or gone.
    return false;
  }
}

async function outputOf(command: string, args: string[]): Promise<string> {
  try {
    return (await runProcess(command, args, { timeout: COMMAND_LIMIT_MS, maxBuffer: 8 * 1024 * 1024 })).stdout;
  } catch {
    // lsof fails when nobody listens.
    return '';
  }
}
