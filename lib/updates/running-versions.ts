import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { promisify } from 'node:util';

/**
 * The folders among these that some process runs from, another user's too. Every program of a release is started by its
 * whole path, and command lines are open to all, which files in another user's hands aren't. On Windows nobody has to
 * ask: a folder whose program runs can't be moved there.
 */
export async function runningFolders(folders: string[]): Promise<string[]> {
  if (process.platform === 'win32' || folders.length === 0) return [];
  const lines = await (process.platform === 'linux' ? linuxCommandLines() : listedCommandLines());
  return folders.filter((folder) => lines.some((line) => line.includes(folder + sep)));
}

async function linuxCommandLines(): Promise<string[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  // Some end meanwhile.
  return Promise.all(ids.map((id) => readFile(join('/proc', id, 'cmdline'), 'utf8').catch(() => '')));
}

async function listedCommandLines(): Promise<string[]> {
  const { stdout } = await promisify(execFile)('ps', ['-axww', '-o', 'args='], { maxBuffer: 64 * 1024 * 1024 });
  return stdout.split('\n');
}
