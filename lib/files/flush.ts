/**
 * Linux writes what is new out after half a minute. When the power goes before that, files are there and empty, or have
 * their old names.
 */
import { open, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { inParallel } from '../../common/values/in-parallel.ts';
import { passOver } from './expected-failure.ts';

/** A disk writes many files in little more time than one. */
const FILES_AT_ONCE = 16;

/** Resolves once the files are on the disk. Their names aren't before their folders are flushed, too. */
export async function flushFiles(paths: readonly string[]): Promise<void> {
  // Windows flushes only for somebody who may write.
  const flags = process.platform === 'win32' ? 'r+' : 'r';
  await inParallel(FILES_AT_ONCE, paths, (path) => flush(path, flags));
}

/** Resolves once the names of all that lies in the folders are on the disk. */
export async function flushFolders(paths: Iterable<string>): Promise<void> {
  // It opens no folders, and keeps their names safe by itself.
  if (process.platform === 'win32') return;
  // Some network disks know no flushed folders, and nobody has to be able to list one that he writes to.
  const passed = passOver('EACCES', 'EINVAL', 'ENOTSUP');
  await inParallel(FILES_AT_ONCE, [...new Set(paths)], (path) => flush(path, 'r').catch(passed));
}

/** For what was copied or unpacked: all files below a folder, or the one that lies there, and the names of all. */
export async function flushTree(path: string): Promise<void> {
  const entries = (await readdir(path, { recursive: true, withFileTypes: true }).catch(passOver('ENOTDIR'))) ?? null;
  const below = (isMeant: (entry: NonNullable<typeof entries>[number]) => boolean) =>
    (entries ?? []).filter(isMeant).map((entry) => join(entry.parentPath, entry.name));
  await flushFiles(entries ? below((entry) => entry.isFile()) : [path]);
  await flushFolders([dirname(path), ...(entries ? [path] : []), ...below((entry) => entry.isDirectory())]);
}

async function flush(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}
