/**
 * Publishes all files of a project, from which a teammate on another machine or a build in the cloud starts. Nothing ever
 * comes back this way: what teammates change arrives by the sync.
 */
import { createHash } from 'node:crypto';
import type { Dirent, Stats } from 'node:fs';
import { lstat, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import type { SnapshotEntry, SnapshotManifest, SnapshotPublication } from '../../common/sync/snapshots.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { blobSha, prepareBlobs, uploadBlob } from '../cloud/blobs.ts';
import { publishProjectSnapshot } from '../cloud/snapshots.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { isSettled, stampOf } from '../files/file-stamp.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { takingPauses } from '../files/pauses.ts';
import { filesPutBack, isOnBranch } from '../git/committed-files.ts';
import { openRepository } from '../git/git-command.ts';
import { ensureCorvalenIgnored } from '../layout/ignored-folders.ts';
import type { Copy, LocalCopy } from './copy.ts';
import { hasUnsentWork, requireOwnFiles, SyncPausedError } from './restored-files.ts';
import { isExcluded, snapshotLimits } from './snapshot/snapshot-rules.ts';
import { withUnknownHere } from './snapshot/unknown-here.ts';
import { copyNotes } from './state/sync-notes.ts';
import { FolderRules, type IgnoreChain } from './units/ignored-files.ts';

export interface ScannedSnapshot {
  manifest: SnapshotManifest;
  /** A file for each content, by its digest. */
  places: ReadonlyMap<string, string>;
  fingerprint: string;
  /** The commit that was checked out, if there is one. */
  gitHead?: string;
}

/** So few that what others read and write meanwhile doesn't have to queue. */
const LOOKS_AT_ONCE = 4;

/** The digests of this application's run, so that a file is only read again once it has changed. */
const digests = new Map<string, Pick<SnapshotEntry, 'sha' | 'size'> & { stamp: string }>();

/** Editors write files that last no longer than a look at them. */
const isGone = passOver('ENOENT', 'ENOTDIR');

const inOrder = new Intl.Collator().compare;

/**
 * What there is to publish, or why nothing is. Belongs in the sync's turn, unlike the upload: a folder that is half on
 * another branch must not be looked at.
 */
export async function readyForPublication(
  copy: LocalCopy,
): Promise<ScannedSnapshot | Exclude<SnapshotPublication, { published: true }>> {
  const { projectRoot } = copy;
  if (!isOnMain(copy)) return { published: false, reason: 'not_main' };
  if (!(await isSettledCopy(copy))) return { published: false, reason: 'unsettled' };
  const last = fieldsOf(await readJsonLeniently(fingerprintFile(projectRoot)));
  // As the check before has just seen it.
  const { gitHead } = copyNotes(copy.index);
  if (gitHead !== last.gitHead && (await isOlderThan(projectRoot, last.gitHead)))
    return { published: false, reason: 'unsettled' };
  const scanned = await scanProjectSnapshot(projectRoot);
  if (scanned.fingerprint !== last.fingerprint) return { ...scanned, ...(gitHead && { gitHead }) };
  return { published: false, reason: 'unchanged', files: Object.keys(scanned.manifest).length };
}

/**
 * Whether git has put back files that were published from another commit. The sync doesn't know them all, and the team's
 * versions may have come for those that it does. A commit that was dropped for good has no say.
 */
async function isOlderThan(projectRoot: string, commit: unknown): Promise<boolean> {
  if (typeof commit !== 'string') return false;
  const repository = openRepository(projectRoot);
  return (await filesPutBack(repository, commit)).length > 0 && (await isOnBranch(repository, commit));
}

async function isSettledCopy(copy: LocalCopy): Promise<boolean> {
  try {
    await requireOwnFiles(copy);
  } catch (error) {
    if (error instanceof SyncPausedError) return false;
    throw error;
  }
  return !(await hasUnsentWork(copy));
}

export const isOnMain = ({ index }: LocalCopy): boolean => index.currentBranch() === DEFAULT_BRANCH;

export async function publishScanned(
  { projectRoot, config, http }: Copy,
  { manifest: found, places, fingerprint, gitHead }: ScannedSnapshot,
): Promise<SnapshotPublication> {
  const manifest = await withUnknownHere(found, config, http);
  const sizes = new Map(Object.values(manifest).map(({ sha, size }) => [sha, size]));
  const blobs = [...sizes].map(([sha, size]) => ({ sha, size }));
  for (const { sha, url } of await prepareBlobs(config, blobs, http)) {
    const place = places.get(sha);
    if (place === undefined) continue;
    const bytes = await readFile(place).catch(isGone);
    // Changed since the scan. The next pass publishes it.
    if (!bytes || blobSha(bytes) !== sha) return { published: false, reason: 'unsettled' };
    await uploadBlob(url, bytes, http);
  }
  const published = await publishProjectSnapshot(config, { manifest, blobs }, http);
  await writeFingerprint(projectRoot, fingerprint, gitHead);
  return { published: true, ...published };
}

/** Leaves out what git ignores, secret files, links, and what is made anew on each machine. */
export async function scanProjectSnapshot(projectRoot: string): Promise<ScannedSnapshot> {
  await ensureCorvalenIgnored(projectRoot);
  const entries: [string, SnapshotEntry][] = [];
  const places = new Map<string, string>();
  const take = snapshotLimits();
  for await (const { path, place, stats } of filesOf(projectRoot, new FolderRules(projectRoot))) {
    take(path, stats.size);
    const digest = await digestOf(place, stats);
    if (!digest) continue;
    entries.push([path, { sha: digest.sha, size: digest.size, executable: (stats.mode & 0o111) !== 0 }]);
    places.set(digest.sha, place);
  }
  // The ignore file may just have been made.
  if (entries.every(([path]) => path === '.gitignore')) throw new Error('The project has no source files to publish.');
  const manifest = Object.fromEntries(entries);
  return { manifest, places, fingerprint: snapshotFingerprint(manifest) };
}

/** The same for two projects with the same files. */
export function snapshotFingerprint(manifest: SnapshotManifest): string {
  const lines = Object.entries(manifest)
    .sort(([one], [other]) => inOrder(one, other))
    .map(([path, { sha, size, executable }]) => [path, sha, size, executable ? 1 : 0].join('\0'));
  return createHash('sha256').update(lines.join('\n')).digest('hex');
}

const fingerprintFile = (projectRoot: string) => join(projectRoot, '.corvalen', 'checkout-snapshot.json');

/** Of what this copy has last published, or was made from. */
export function writeFingerprint(projectRoot: string, fingerprint: string, gitHead?: string): Promise<void> {
  return writeFileAtomic(fingerprintFile(projectRoot), JSON.stringify({ fingerprint, gitHead }), { mode: 0o600 });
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

async function digestOf(place: string, stats: Stats): Promise<Pick<SnapshotEntry, 'sha' | 'size'> | undefined> {
  const stamp = stampOf(stats);
  const known = digests.get(place);
  if (known?.stamp === stamp) return known;
  const now = Date.now();
  const bytes = await readFile(place).catch(isGone);
  if (!bytes) return undefined;
  const digest = { sha: blobSha(bytes), size: bytes.length };
  if (isSettled(stats, now)) digests.set(place, { ...digest, stamp });
  else digests.delete(place);
  return digest;
}
