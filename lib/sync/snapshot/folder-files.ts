/** Finds what there is to publish in a project's folder. */

import { isUtf8 } from 'node:buffer';
import type { Dirent, Stats } from 'node:fs';
import { lstat, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SnapshotEntry, SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { inParallel } from '../../../common/values/in-parallel.ts';
import { blobSha, remainderSha } from '../../files/content.ts';
import { passOver } from '../../files/expected-failure.ts';
import { isSettled, stampOf } from '../../files/file-stamp.ts';
import { takingPauses } from '../../files/pauses.ts';
import { ensureCorvalenIgnored } from '../../layout/ignored-folders.ts';
import { FolderRules, type IgnoreChain } from '../../library/ignored-files.ts';
import { isExcluded, MAX_FILE_SIZE } from './snapshot-rules.ts';

export interface FolderFiles {
  files: SnapshotManifest;
  /** A file for each content, by its digest. */
  places: ReadonlyMap<string, string>;
  /** What text studios publish in place of a picture, since they take it for a text, by the picture's path. */
  remainders: ReadonlyMap<string, string>;
  tooLarge: string[];
}

interface Digest {
  sha: string;
  size: number;
  remainder: string;
}

/** So few that what others read and write meanwhile doesn't have to queue. */
const LOOKS_AT_ONCE = 4;

/** The digests of this application's run, so that a file is only read again once it has changed. */
const digests = new Map<string, Digest & { stamp: string }>();

/** Editors write files that last no longer than a look at them. */
export const isGone = passOver('ENOENT', 'ENOTDIR');

const inOrder = new Intl.Collator().compare;

/** Leaves out what git ignores, secret files, links, and what is made anew on each machine. */
export async function readFolder(projectRoot: string): Promise<FolderFiles> {
  await ensureCorvalenIgnored(projectRoot);
  const entries: [string, SnapshotEntry][] = [];
  const places = new Map<string, string>();
  const remainders = new Map<string, string>();
  const tooLarge: string[] = [];
  for await (const { path, place, stats } of filesOf(projectRoot, new FolderRules(projectRoot))) {
    if (stats.size > MAX_FILE_SIZE) {
      tooLarge.push(path);
      continue;
    }
    const digest = await digestOf(place, stats);
    if (!digest) continue;
    entries.push([path, { sha: digest.sha, size: digest.size, executable: (stats.mode & 0o111) !== 0 }]);
    places.set(digest.sha, place);
    if (digest.remainder !== digest.sha) remainders.set(path, digest.remainder);
  }
  return { files: Object.fromEntries(entries), places, remainders, tooLarge };
}

interface FoundFile {
  path: string;
  place: string;
  stats: Stats;
}

/** Folder by folder, each with all that lies in it where its name stands. */
async function* filesOf(projectRoot: string, ignored: FolderRules): AsyncGenerator<FoundFile> {
  const pause = takingPauses();
  async function* walk(folder: string, below: string, chain: IgnoreChain): AsyncGenerator<FoundFile> {
    const found = await readdir(folder, { withFileTypes: true });
    const entries: Dirent[] = [];
    for (const entry of found.sort((one, other) => inOrder(one.name, other.name))) {
      const isFolder = entry.isDirectory();
      if (!isFolder && !entry.isFile()) continue;
      if (isExcluded(entry.name, isFolder) || ignored.ignores(chain, join(folder, entry.name), isFolder)) continue;
      entries.push(entry);
      await pause();
    }
    const files = entries.filter((entry) => entry.isFile());
    const look = async ({ name }: Dirent) => [name, await lstat(join(folder, name)).catch(isGone)] as const;
    const stats = new Map(await inParallel(LOOKS_AT_ONCE, files, look));
    for (const { name } of entries) {
      const place = join(folder, name);
      const own = stats.get(name);
      if (own) yield { path: below + name, place, stats: own };
      else if (!stats.has(name)) yield* walk(place, `${below}${name}/`, ignored.withNested(chain, place));
      await pause();
    }
  }
  yield* walk(projectRoot, '', ignored.chainFor(projectRoot));
}

async function digestOf(place: string, stats: Stats): Promise<Digest | undefined> {
  const stamp = stampOf(stats);
  const known = digests.get(place);
  if (known?.stamp === stamp) return known;
  const now = Date.now();
  const bytes = await readFile(place).catch(isGone);
  if (!bytes) return undefined;
  const sha = blobSha(bytes);
  const digest = { sha, size: bytes.length, remainder: isUtf8(bytes) ? sha : remainderSha(bytes) };
  if (isSettled(stats, now)) digests.set(place, { ...digest, stamp });
  else digests.delete(place);
  return digest;
}
