import { readlink, realpath } from 'node:fs/promises';
import { basename } from 'node:path';
import { runProcess } from '../process/run-process.ts';
import { listeningProblem } from './canvas-port.ts';

const COMMAND_LIMIT_MS = 3000;
const UNKNOWN = 'another program';

/** A process that listens on a port. */
interface PortHolder {
  /** Null when the system doesn't tell, as for another user's process. */
  pid: number | null;
  program: string;
}

/** Who has a TCP port; null when it is free. Never fails. */
export async function portHolder(port: number): Promise<PortHolder | null> {
  const pid = await portOwner(port);
  if (pid !== undefined) return { pid, program: (await programOf(pid)) || UNKNOWN };
  // Ports that only the system's own services may open fail in another way.
  const isTaken = (await listeningProblem(port, '127.0.0.1')) === 'EADDRINUSE';
  return isTaken ? { pid: null, program: UNKNOWN } : null;
}

/** Whether the process was started in that folder. Windows doesn't tell. */
export async function runsIn(pid: number, folder: string): Promise<boolean> {
  const own =
    process.platform === 'linux'
      ? await readlink(`/proc/${pid}/cwd`).catch(() => null)
      : /^n(.*)$/m.exec(await outputOf('lsof', ['-a', '-d', 'cwd', '-Fn', '-p', String(pid)]))?.[1];
  return own === (await realpath(folder));
}

async function portOwner(port: number): Promise<number | undefined> {
  if (process.platform !== 'win32') {
    const output = await outputOf('lsof', ['-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t']);
    return output.split('\n').filter(Boolean).map(Number)[0];
  }
  const lines = (await outputOf('netstat', ['-ano'])).split('\n').map((line) => line.trim().split(/\s+/));
  // The name of the state is translated; only a listening socket has no port at its other end.
  const listening = lines.find(([, local, remote]) => local?.endsWith(`:${port}`) && remote?.endsWith(':0'));
  return listening && Number(listening.at(-1));
}

async function programOf(pid: number): Promise<string> {
  if (process.platform === 'win32') {
    const query = `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").Name`;
    return (await outputOf('powershell.exe', ['-NoProfile', '-Command', query])).trim();
  }
  // Linux lists a program under the name of its first thread, which Node changes.
  const file = process.platform === 'linux' ? await readlink(`/proc/${pid}/exe`).catch(() => null) : null;
  return basename(
    file?.replace(/ \(deleted\)$/, '') ?? (await outputOf('ps', ['-o', 'comm=', '-p', String(pid)])).trim(),
  );
}

async function outputOf(command: string, args: string[]): Promise<string> {
  try {
    return (await runProcess(command, args, { timeout: COMMAND_LIMIT_MS, maxBuffer: 8 * 1024 * 1024 })).stdout;
  } catch {
    // lsof fails when nobody listens.
    return '';
  }
}
