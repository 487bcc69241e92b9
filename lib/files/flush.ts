/**
 * Linux writes what is new out after half a minute. When the power goes before that, files are there and empty, or have
 * their old names.
 */
import type { Dirent, Stats } from 'node:fs';
import { lstat, open, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { inParallel } from '../../common/values/in-parallel.ts';
import { passOver } from './expected-failure.ts';

/** A disk writes many files in little more time than one. */
const FILES_AT_ONCE = 16;

/** Resolves once the files are on the disk. Their names aren't before their folders are flushed, too. */
export async function flushFiles(paths: readonly string[]): Promise<void> {
  await inParallel(FILES_AT_ONCE, paths, (path) => (process.platform === 'win32' ? flushOnWindows(path) : flush(path)));
}

/** Resolves once the names of all that lies in the folders are on the disk. */
export async function flushFolders(paths: Iterable<string>): Promise<void> {
  // It opens no folders, and keeps their names safe by itself.
  if (process.platform === 'win32') return;
  // Nobody has to be able to list a folder that he writes to.
  await inParallel(FILES_AT_ONCE, [...new Set(paths)], (path) => flush(path).catch(passOver('EACCES')));
}

/** For what was copied or unpacked: a file, or a folder with all that lies in it, but for what has one of the names. */
export async function flushTree(path: string, besides: readonly string[] = []): Promise<void> {
  const files: string[] = [];
  const folders = [dirname(path)];
  const walk = async (place: string, found: Stats | Dirent) => {
    if (found.isFile()) files.push(place);
    if (!found.isDirectory()) return;
    folders.push(place);
    for (const entry of await readdir(place, { withFileTypes: true })) {
      if (!besides.includes(entry.name)) await walk(join(place, entry.name), entry);
    }
  };
  await walk(path, await lstat(path));
  await flushFiles(files);
  await flushFolders(folders);
}

async function flush(path: string, flags = 'r'): Promise<void> {
  const handle = await open(path, flags);
  try {
    // Some network disks leave it to themselves when they write.
    await handle.sync().catch(passOver('EINVAL', 'ENOTSUP'));
  } finally {
    await handle.close();
  }
}

/** It flushes only for somebody who may write, and what just is read by another program, or read-only, it writes out later. */
async function flushOnWindows(path: string): Promise<void> {
  await flush(path, 'r+').catch(passOver('EACCES', 'EBUSY', 'EPERM'));
}
