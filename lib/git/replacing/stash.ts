import { existsSync } from 'node:fs';
import { appendFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { StashedChanges } from '../../../common/project/git.ts';
import { readTextFile } from '../../files/atomic-file.ts';
import { rm } from '../../files/held-files.ts';
import { git, gitFields, otherwise, type Repository, tipOf } from '../git-command.ts';
import { noteJoined } from '../own-writing.ts';
import { gitFolder, stashList } from '../repository/head-file.ts';
import { fromTop } from '../repository/work-tree.ts';
import { writeOut } from '../repository/written-out.ts';
import { differingFiles, type FileVersions, listChanges } from './differing-files.ts';
import { hashesOf } from './leftovers.ts';
import { isAccepted, type TriedMerge, tryMerge } from './tried-merge.ts';

const MESSAGE = 'corvalen: auto-stash before switching to ';
const HALF_CHANGE = 'corvalen: files of an interrupted switch';

/** Empty when there is none. */
export function newestStash(repository: Repository): Promise<string> {
  return tipOf(repository, 'refs/stash');
}

/** Takes the uncommitted changes off the disk, new files included. A clean tree makes no entry. */
export async function stashChanges(repository: Repository, target: string): Promise<void> {
  await pushStash(repository, `${MESSAGE}${target}`);
}

/** As `stashChanges`, for files that nobody can tell apart any more. */
export const stashHalfChange = (repository: Repository): Promise<void> => pushStash(repository, HALF_CHANGE);

async function pushStash(repository: Repository, message: string): Promise<void> {
  await requireIndex(repository);
  await git(repository, ['stash', 'push', '--include-untracked', '-m', message]);
  await writeOut(repository.folder);
}

/** Fails with git's own words where it can't write its index, as beside another git. A stash then fails without any. */
export async function requireIndex(repository: Repository): Promise<void> {
  await git(repository, ['add', '--refresh']);
}

/**
 * A power cut may take the end of git's list of entries, or all of it, and leave the ref to the newest one. Git itself would
 * list that again only without the ref, and would forget the others with it.
 */
export async function listNewestStash(repository: Repository): Promise<void> {
  const newest = await newestStash(repository);
  if (newest === '') return;
  const entries = await stashEntries(repository);
  const own = gitFolder(repository.folder);
  if (own === null || entries.some(({ id }) => id === newest)) return;
  const list = stashList(own);
  const former = entries[0]?.id ?? '0'.repeat(newest.length);
  const about = await git(repository, ['show', '--no-patch', '--date=raw', '--format=%cn <%ce> %cd%x09%s', newest]);
  const isCutOff = /[^\n]$/.test((await readTextFile(list)) ?? '');
  await mkdir(dirname(list), { recursive: true });
  await appendFile(list, `${isCutOff ? '\n' : ''}${former} ${newest} ${about}\n`);
  await writeOut(repository.folder);
}

/** Puts stashed changes back. Where they don't fit, they stay in the stash and no file is touched. */
export async function restoreStash(repository: Repository, entry: string): Promise<boolean> {
  const fitting = await treeWithStash(repository, entry);
  if (fitting === null) return false;
  const twins = await takeTwinsAway(repository, entry);
  if (twins === null) return false;
  let isBack = false;
  try {
    isBack = await applyStash(repository, entry, fitting);
    return isBack;
  } finally {
    const left = isBack ? [] : twins;
    for (const [path, content] of left) await writeFile(path, content, { flag: 'wx' }).catch(otherwise(undefined));
  }
}

async function applyStash(repository: Repository, entry: string, fitting: TriedMerge): Promise<boolean> {
  // What was staged comes back as staged, unless that is what doesn't fit.
  for (const how of [['--index'], []]) {
    const name = await nameOfStash(repository, entry);
    if (name === null) return true;
    const applied = fitting.joined.length > 0 ? [await entryWith(repository, entry, fitting.tree)] : [...how, name];
    if (!(await isAccepted(git(repository, ['stash', 'apply', ...applied])))) continue;
    noteJoined(repository.folder, fitting.joined);
    // A power cut could take the files, and then they have to be in the stash.
    const files = await changesWith(repository, entry, fitting);
    await writeOut(repository.folder, (await fromTop(repository)).folder, files.keys());
    const done = await nameOfStash(repository, entry);
    if (done !== null) await git(repository, ['stash', 'drop', done]).catch(otherwise(''));
    return true;
  }
  return false;
}

/** The files that bringing an entry back changes here. */
export async function changesInStash(repository: Repository, entry: string): Promise<Map<string, FileVersions>> {
  return changesWith(repository, entry, await treeWithStash(repository, entry).catch(otherwise(null)));
}

async function changesWith(
  repository: Repository,
  entry: string,
  fitting: TriedMerge | null,
): Promise<Map<string, FileVersions>> {
  const tracked = fitting ? await differingFiles(repository, 'HEAD', fitting.tree) : [];
  const created = await createdFiles(repository, entry);
  // The current commit may have some of them by now, which then are no leftovers.
  const known = created.length > 0 ? await differingFiles(repository, 'HEAD', `${entry}^3`) : new Map();
  const versionsOf = ([path, versions]: [string, FileVersions]): [string, FileVersions] => [
    path,
    known.get(path) ?? { ...versions, here: versions.there },
  ];
  return new Map([...tracked, ...created.map(versionsOf)]);
}

/**
 * Git brings back no new file over one that is there, not even over the very same: the studio makes a few in every project
 * that lacks them. Takes such twins off the disk and answers them; null where another file is in the way.
 */
async function takeTwinsAway(repository: Repository, entry: string): Promise<Map<string, Buffer> | null> {
  const top = await fromTop(repository);
  const created = new Map(await createdFiles(repository, entry));
  const present = [...created.keys()].filter((path) => existsSync(join(top.folder, path)));
  const hashes = await hashesOf(top, present).catch(otherwise(new Map<string, string>()));
  if (present.some((path) => hashes.get(path) !== created.get(path)?.there)) return null;
  const twins = new Map<string, Buffer>();
  for (const path of present) {
    const file = join(top.folder, path);
    twins.set(file, await readFile(file));
    await rm(file);
  }
  return twins;
}

/** The new files among the changes, which git keeps in a commit of their own. */
function createdFiles(repository: Repository, entry: string): Promise<[path: string, versions: FileVersions][]> {
  return listChanges(repository, ['log', '--root', '--max-count=1', `${entry}^3`, '--']).catch(otherwise([]));
}

/** Whether the uncommitted changes of tracked files fit onto another commit. */
export async function changesFitOnto(repository: Repository, commit: string): Promise<boolean> {
  const changes = await git(repository, ['stash', 'create']);
  return changes !== '' && (await treeWithStash(repository, changes, commit).catch(otherwise(null))) !== null;
}

/** What a commit becomes with the stashed changes; null where both have changed the same. */
function treeWithStash(repository: Repository, entry: string, commit = 'HEAD'): Promise<TriedMerge | null> {
  return tryMerge(repository, { bases: [`${entry}^1`], target: commit, own: entry });
}

/** The same changes as an entry that begins at the current commit, where they have become `tree`. Nothing in it is staged. */
async function entryWith(repository: Repository, entry: string, tree: string): Promise<string> {
  const created = await tipOf(repository, `${entry}^3`);
  // As for its own entries, git would miss the name of somebody who has set none.
  const commit = ['-c', 'user.name=corvalen', '-c', 'user.email=corvalen', 'commit-tree', '-m', 'corvalen: joined'];
  const head = await tipOf(repository, 'HEAD');
  const index = await git(repository, [...commit, '-p', head, `${head}^{tree}`]);
  const parents = [head, index, created].filter(Boolean).flatMap((parent) => ['-p', parent]);
  return git(repository, [...commit, ...parents, tree]);
}

/** As git's commands take it; null once it isn't there any more. */
export async function nameOfStash(repository: Repository, entry: string): Promise<string | null> {
  const place = (await stashEntries(repository)).findIndex(({ id }) => id === entry);
  return place === -1 ? null : `stash@{${place}}`;
}

/** The changes that the studio has put aside and that wait there, the newest first. */
export async function waitingChanges(repository: Repository): Promise<StashedChanges[]> {
  const own = (await stashEntries(repository)).filter(({ message }) => message.startsWith('corvalen: '));
  return Promise.all(
    own.map(async ({ id, branch, date }) => ({ id, branch, date, files: await countFiles(repository, id) })),
  );
}

/** The entry of changes that didn't fit when this branch was left, or null. */
export async function changesWaitingFor(repository: Repository, branch: string): Promise<string | null> {
  const entries = (await stashEntries(repository)).filter(({ message }) => message.startsWith(MESSAGE));
  const entryOf = (name: string) => entries.find((entry) => entry.branch === name)?.id ?? null;
  const entry = entryOf(branch);
  if (entry !== null) return entry;
  // Before 2.36, git noted "card" for "component/card".
  const lastPart = branch.slice(branch.lastIndexOf('/') + 1);
  const isOther = (await tipOf(repository, `refs/heads/${lastPart}`)) !== '';
  return isOther ? null : entryOf(lastPart);
}

/** Nothing is uncommitted, in the project or around it. New files count unless the answer is "no". */
export async function isClean(repository: Repository, newFiles: 'normal' | 'no' = 'normal'): Promise<boolean> {
  const list = ['status', '--porcelain', '--ignore-submodules=dirty', `--untracked-files=${newFiles}`];
  return (await git(repository, list)) === '';
}

interface StashEntry {
  id: string;
  /** Empty when none was checked out. */
  branch: string;
  /** ISO 8601. */
  date: string;
  message: string;
}

async function stashEntries(repository: Repository): Promise<StashEntry[]> {
  const list = ['log', '--walk-reflogs', '-z', '--format=%H %cI %gs', 'refs/stash', '--'];
  const lines = await gitFields(repository, list).catch(otherwise<string[]>([]));
  return lines.map((line) => {
    const [, id = '', date = '', subject = ''] = /^(\S+) (\S+) (.*)$/s.exec(line) ?? [];
    const [, branch = '', message = subject] = /^On (.+?): (.*)$/s.exec(subject) ?? [];
    return { id, date, branch: branch === '(no branch)' ? '' : branch, message };
  });
}

/** An entry never changes. */
const counted = new Map<string, Promise<number>>();

function countFiles(repository: Repository, entry: string): Promise<number> {
  const count = counted.get(entry) ?? countAfresh(repository, entry);
  counted.set(entry, count);
  return count;
}

async function countAfresh(repository: Repository, entry: string): Promise<number> {
  const tracked = await differingFiles(repository, `${entry}^1`, entry).catch(otherwise(new Map()));
  return tracked.size + (await createdFiles(repository, entry)).length;
}
