import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { GitAnswer } from '../../common/project/git.ts';
import { rm } from '../files/held-files.ts';
import { runProcess } from '../process/run-process.ts';
import { attempt, git, type Repository, refused } from './git-command.ts';

/** A commit in a terminal may wait in its editor for longer, but then a git runs. */
const STALE_MS = 3 * 60_000;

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
  const [command, ...args] =
    process.platform === 'win32' ? ['tasklist', '/fo', 'csv', '/nh'] : ['ps', '-A', '-o', 'comm='];
  const { stdout } = await runProcess(command as string, args, { timeout: 10_000 });
  return stdout.split('\n').some((line) => /(^|[\\/"])git(\.exe)?("|\s|$)/i.test(line.trim()));
}
