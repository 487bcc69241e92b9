import { readdirSync } from 'node:fs';
import { cp, mkdtemp, readdir, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { rename, rm } from './held-files.ts';

/** The question about each folder is asked once: every open one occupies a thread that other files need. */
const questions = new Map<string, { answer: Promise<boolean>; askedAt: number }>();

/** True for a link to a folder, too; false when it can't be reached. */
export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}

/**
 * Null when nobody has said in time whether there is such a folder: a network disk that is away may not answer for
 * minutes. What reads a project without letting others work asks here first.
 */
export function askForFolder(path: string, patienceMs: number, isThere = isFolder): Promise<boolean | null> {
  const question = questions.get(path) ?? {
    answer: isThere(path).finally(() => questions.delete(path)),
    askedAt: Date.now(),
  };
  questions.set(path, question);
  const patienceLeft = Math.max(0, question.askedAt + patienceMs - Date.now());
  return Promise.race([question.answer, wait(patienceLeft, null, { ref: false })]);
}

/** A folder and all above it, the nearest first. */
export function upwards(folder: string): string[] {
  const above = dirname(folder);
  return above === folder ? [folder] : [folder, ...upwards(above)];
}

/** To a place where nothing is yet. On another device what was moved stays behind too. */
export async function moveFolder(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    await cp(from, to, { recursive: true });
  }
}

/** The paths of all files in a folder and below it, but for links. */
export async function filesBelow(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

/** Works in a folder of its own among the system's temporary ones, which is gone afterwards. */
export async function inTemporaryFolder<Result>(prefix: string, work: (folder: string) => Promise<Result>) {
  const folder = await mkdtemp(join(tmpdir(), prefix));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** What lies in a folder; nothing for one that can't be read. */
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
