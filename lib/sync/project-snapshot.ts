/**
 * Publishes the files of a project, from which a teammate on another machine or a build in the cloud starts. Nothing ever
 * comes back this way: what teammates change arrives by the sync.
 */

import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import type { SnapshotManifest, SnapshotPublication } from '../../common/sync/snapshots.ts';
import { filterMembers, isSameValue, mapMembers, ownMember } from '../../common/values/records.ts';
import { prepareBlobs, uploadBlob } from '../cloud/blobs.ts';
import { blobsOf, publishProjectSnapshot } from '../cloud/snapshots.ts';
import { blobSha } from '../files/content.ts';
import { isLeftEmpty } from '../files/left-empty.ts';
import { filesPutBack, isOnBranch } from '../git/committed-files.ts';
import { openRepository } from '../git/git-command.ts';
import { unfinishedCheckout } from './checkout.ts';
import type { Copy, LocalCopy } from './copy.ts';
import { withReleasedBrand } from './released-brand.ts';
import { requireOwnFiles, SyncPausedError } from './restored-files.ts';
import { type FolderFiles, isGone, readFolder } from './snapshot/folder-files.ts';
import {
  type PublicationNote,
  readPublicationNote,
  snapshotFingerprint,
  writePublicationNote,
} from './snapshot/last-published.ts';
import { fetchPublishedList, joinLists, olderContents } from './snapshot/published-list.ts';
import { requireRoom } from './snapshot/snapshot-rules.ts';
import { type TeamFiles, teamFiles } from './snapshot/team-files.ts';
import { copyNotes } from './state/sync-notes.ts';
import { unsentNames } from './unsent-names.ts';

export { SnapshotLimitError } from './snapshot/snapshot-rules.ts';

export interface ReadyFolder extends FolderFiles, TeamFiles {
  /** Older than what was published from here: nobody means them as changes. */
  putBack: string[];
  /** A power cut has emptied them. */
  lost: string[];
  fingerprint: string;
  gitHead: string | null;
  last: PublicationNote;
}

/** The list is long, and rarely changes behind this copy's back. */
const READ_AGAIN_MS = 5 * 60_000;
/** Whoever has made the change that has just come here publishes too, and a text studio only its own folder. */
const READ_AFTER_CHANGE_MS = 30_000;
/** Longer than anybody takes to publish. */
const CONTESTED_MS = 15 * 60_000;
const MAX_ATTEMPTS = 4;

/** When each project's list is to be read again. There is no time for one that is yet to be published. */
const dueAt = new Map<string, number>();

export const isListDue = ({ projectRoot, now }: LocalCopy): boolean =>
  now() > (dueAt.get(projectRoot) ?? Number.POSITIVE_INFINITY);

/**
 * What there is to publish, or why nothing is. Belongs in the sync's turn, unlike the upload: a folder that is half on
 * another branch must not be looked at.
 */
export async function readyForPublication(
  copy: LocalCopy,
  { isAfresh = false } = {},
): Promise<ReadyFolder | Exclude<SnapshotPublication, { published: true }>> {
  const { projectRoot } = copy;
  if (!isOnMain(copy)) return { published: false, reason: 'not_main' };
  const last = await readPublicationNote(projectRoot);
  const folder = await readFolder(projectRoot);
  const fingerprint = snapshotFingerprint(folder.files);
  const isDue = isAfresh || !dueAt.has(projectRoot) || isListDue(copy);
  if (fingerprint === last.fingerprint && last.files && !isDue) return unchanged(folder.files, folder);
  dueAt.delete(projectRoot);
  // After the look: a checkout that comes meanwhile is seen as well.
  if (!(await isSettledCopy(copy))) return { published: false, reason: 'unsettled' };
  requireRoom(folder.files);
  // As the check before has just seen it.
  const { gitHead = null } = copyNotes(copy.index);
  const putBack = gitHead === last.gitHead ? [] : await olderFiles(projectRoot, last.gitHead);
  const wasFilled = (path: string) => (ownMember(last.files ?? {}, path)?.size ?? 0) > 0;
  const lost = Object.keys(folder.files).filter((path) => wasFilled(path) && isLeftEmpty(join(projectRoot, path)));
  return { ...folder, putBack, lost, fingerprint, gitHead, last, ...(await teamFiles(copy)) };
}

/** What git has put back since it was published from another commit. One that was dropped for good has no say. */
async function olderFiles(projectRoot: string, commit: string | null): Promise<string[]> {
  if (commit === null) return [];
  const repository = openRepository(projectRoot);
  const paths = await filesPutBack(repository, commit);
  return paths.length > 0 && (await isOnBranch(repository, commit)) ? paths : [];
}

async function isSettledCopy(copy: LocalCopy): Promise<boolean> {
  try {
    await requireOwnFiles(copy);
  } catch (error) {
    if (error instanceof SyncPausedError) return false;
    throw error;
  }
  return unfinishedCheckout(copy) === undefined && (await unsentNames(copy)).length === 0;
}

export const isOnMain = ({ index }: LocalCopy): boolean => index.currentBranch() === DEFAULT_BRANCH;

/** Reads the list again afterwards, since another copy may have published its own at the same moment. */
export async function publishFolder(copy: Copy, folder: ReadyFolder): Promise<SnapshotPublication> {
  const { projectRoot, now } = copy;
  const { places, remainders, putBack, lost, isTeams, isDropped, fingerprint } = folder;
  const leftOut = [...folder.tooLarge, ...putBack, ...lost];
  const own = filterMembers(folder.files, (_, path) => !leftOut.includes(path));
  const older = olderContents(folder.last, { files: own, leftOut, isTeams });
  const last = { ...folder.last, older };
  // They are told by the commit that they were published from.
  const gitHead = putBack.length > 0 ? last.gitHead : folder.gitHead;
  let before: SnapshotManifest | null = null;
  let published: Awaited<ReturnType<typeof publishProjectSnapshot>> | null = null;
  for (let attempt = 1; ; attempt += 1) {
    const list = (await fetchPublishedList(copy.config)) ?? {};
    before ??= list;
    const chosen = await withReleasedBrand(copy, { files: own, before: last.files ?? {}, list });
    const files = asKnownHere(chosen, list, last);
    const joined = joinLists(list, last, { files, leftOut, isTeams, isDropped, remainders });
    // The ignore file may just have been made.
    if (Object.keys(joined).every((path) => path === '.gitignore')) {
      throw new Error('The project has no source files to publish.');
    }
    if (isSameValue(joined, list) || attempt === MAX_ATTEMPTS) {
      const hasChanged = fingerprint !== last.fingerprint;
      dueAt.set(projectRoot, now() + (hasChanged ? READ_AFTER_CHANGE_MS : READ_AGAIN_MS));
      const changes = changesSince(before, joined, last, now());
      const kept = leftOut.flatMap((path) => [[path, ownMember(last.files ?? {}, path)] as const]);
      const known = Object.fromEntries([...Object.entries(files), ...kept.filter(([, entry]) => entry)]);
      const noted = { files: known as SnapshotManifest, changes, older };
      await writePublicationNote(projectRoot, { fingerprint, gitHead, ...noted });
      return published ? { published: true, ...published, ...named(folder) } : unchanged(joined, folder);
    }
    requireRoom(joined);
    if (!(await upload(copy, joined, places))) return { published: false, reason: 'unsettled' };
    published = await publishProjectSnapshot(copy.config, joined);
  }
}

/** Windows tells of no file whether it may be run. */
function asKnownHere(files: SnapshotManifest, list: SnapshotManifest, { files: known }: PublicationNote) {
  if (process.platform !== 'win32') return files;
  const executable = (path: string) => (ownMember(list, path) ?? ownMember(known ?? {}, path))?.executable ?? false;
  return mapMembers(files, (entry, path) => ({ ...entry, executable: executable(path) }));
}

/** Answers whether all that this folder has is there. A file that has changed meanwhile is left to the next pass. */
async function upload({ config }: Copy, manifest: SnapshotManifest, places: ReadonlyMap<string, string>) {
  for (const { sha, url } of await prepareBlobs(config, blobsOf(manifest))) {
    const place = places.get(sha);
    if (place === undefined) continue;
    const bytes = await readFile(place).catch(isGone);
    if (!bytes || blobSha(bytes) !== sha) return false;
    await uploadBlob(config, url, bytes);
  }
  return true;
}

/** With those of the last times that another copy may still write over. */
function changesSince(before: SnapshotManifest, now: SnapshotManifest, { changes }: PublicationNote, at: number) {
  const paths = [...new Set([...Object.keys(before), ...Object.keys(now)])];
  const made = paths.filter((path) => !isSameValue(ownMember(before, path), ownMember(now, path)));
  const fresh = Object.entries(changes).filter(([, change]) => at - change.at < CONTESTED_MS);
  return Object.fromEntries([
    ...fresh,
    ...made.map((path) => [path, { from: ownMember(before, path) ?? null, at }] as const),
  ]);
}

const named = ({ tooLarge }: Pick<FolderFiles, 'tooLarge'>) => (tooLarge.length > 0 ? { tooLarge } : {});

function unchanged(files: SnapshotManifest, folder: FolderFiles) {
  return {
    published: false as const,
    reason: 'unchanged' as const,
    files: Object.keys(files).length,
    ...named(folder),
  };
}
