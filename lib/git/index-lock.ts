import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { GitAnswer } from '../../common/project/git.ts';
import { rm } from '../files/held-files.ts';
import { runProcess } from '../process/run-process.ts';
import { attempt, git, type Repository, refused } from './git-command.ts';

/** A commit in a terminal may wait in its editor for longer, but then a git runs. */
const STALE_MS = 3 * 60_000;
/** They run for hours after the command that has started them, and never lock a repository. */
const LASTING_HELPER = /^ *\d+ +("[^"]*git(\.exe)?"|\S*git(\.exe)?) +(credential-cache|fsmonitor)--daemon\b/gim;

/** Adds to a refusal whether a lock that a crash has left is its cause. */
export async function withLockHint<Answer extends object>(
  repository: Repository,
  answer: Answer,
  isGitRunning = runsAnywhere,
): Promise<Answer> {
  const isLocked = 'error' in answer && /index\.lock/.test(String(answer.error));
  return isLocked && (await isStale(await lockOf(repository), isGitRunning))
    ? { ...answer, hasStaleLock: true }
    : answer;
}

export function removeStaleLock(repository: Repository, isGitRunning = runsAnywhere): Promise<GitAnswer> {
  return attempt(async () => {
    const lock = await lockOf(repository);
    if (!(await isStale(lock, isGitRunning)))
      return refused('A git command is at work in this repository. Try again in a moment.');
    await rm(lock, { force: true });
    return { ok: true };
  });
}

async function lockOf(repository: Repository): Promise<string> {
  return resolve(repository.folder, await git(repository, ['rev-parse', '--git-path', 'index.lock']));
}

async function isStale(lock: string, isGitRunning: () => Promise<boolean>): Promise<boolean> {
  const found = await stat(lock).catch(() => null);
  return found !== null && Date.now() - found.mtimeMs > STALE_MS && !(await isGitRunning());
}

/** On this machine. */
async function runsAnywhere(): Promise<boolean> {
  const list = async (command: string, ...args: string[]) =>
    (await runProcess(command, args, { timeout: 10_000, maxBuffer: 8 * 1024 * 1024 })).stdout;
  if (process.platform !== 'win32') {
    // Together, macOS would cut off the first column.
    return mayHoldLock(await list('ps', '-A', '-o', 'pid=', '-o', 'comm='), () =>
      list('ps', '-A', '-o', 'pid=', '-o', 'args='),
    );
  }
  const programs = (await list('tasklist', '/fo', 'csv', '/nh')).replace(/^"([^"]*)","(\d+)".*$/gm, '$2 $1');
  const query = `Get-CimInstance Win32_Process -Filter "Name='git.exe'" | % { "$($_.ProcessId) $($_.CommandLine)" }`;
  return mayHoldLock(programs, () => list('powershell.exe', '-NoProfile', '-Command', query));
}

/**
 * Whether a git runs that may have locked a repository. Both lists have a process on each line, its number first:
 * `programs` then says what runs, and the other one with which arguments. A git without any in there counts.
 */
export async function mayHoldLock(programs: string, listCommands: () => Promise<string>): Promise<boolean> {
  const gits = programs.match(/^ *\d+ +(.*[\\/])?git(\.exe)?\s*$/gim)?.map(Number.parseFloat) ?? [];
  if (gits.length === 0) return false;
  const helpers = (await listCommands().catch(() => '')).match(LASTING_HELPER)?.map(Number.parseFloat) ?? [];
  return gits.some((id) => !helpers.includes(id));
}
