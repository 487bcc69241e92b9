import { createHash } from 'node:crypto';
import { chmod, mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { type Content, contentFrom } from './content.ts';
import { takePlace } from './contested-place.ts';
import { passOver } from './expected-failure.ts';
import { flushFiles, flushFolders } from './flush.ts';
import { rename, rm } from './held-files.ts';
import { requireWritable } from './outward-links.ts';
import { noteOwnSave } from './own-saves.ts';
import { throughGate } from './project-gate.ts';
import { createQueues } from './queues.ts';
import { whereItLies } from './resolve-inside.ts';

export interface WriteOptions {
  /** The file's mode. Without it a file keeps the one it has. */
  mode?: number;
  /** The mode of the folder that holds the file, applied again at each write. */
  folderMode?: number;
  /** False for what nobody has changed here: a teammate's version, or a file that is made from others. */
  isOwn?: boolean;
  /** False for what is made from other files, each time anew: a power cut may take it. */
  isLasting?: boolean;
  /**
   * For a change that nobody here has asked for. Gets what somebody has saved in the file's place in the moment in which it was
   * replaced, as another file that it has to move away.
   */
  keepSaved?: KeepSaved | undefined;
}

export type KeepSaved = (path: string, saved: string) => Promise<void>;

/** By path. Two writers of one file share its temporary name and must not meet. */
const queues = createQueues();

/**
 * Replaces a file so that a reader meets the old text or the new, never a part, and so does whoever starts the computer
 * after a power cut. Creates missing folders.
 */
export function writeFileAtomic(path: string, content: string | Uint8Array, options: WriteOptions = {}): Promise<void> {
  return inTurn(path, () => replaceAll([[path, content]], options));
}

/**
 * Changes a file as one step that no other write can interrupt. `change` gets the text, or null when there is
 * no file, and answers the new text, or null to leave the file as it is. It must not write the same file itself.
 */
export function updateFile(
  path: string,
  change: (current: string | null) => string | null | Promise<string | null>,
  options: WriteOptions = {},
): Promise<void> {
  return inTurn(path, async () => {
    const current = await readTextFile(path);
    const next = await change(current);
    if (next !== null) await replaceAll([[path, next]], options, new Map([[path, current]]));
  });
}

/**
 * As `updateFile`, for files of any kind that belong together: nobody else writes any of them meanwhile. `change` gets what
 * is at each path and answers what changes. A full disk leaves all of them as they were.
 */
export function updateFiles(
  paths: readonly string[],
  change: (current: ReadonlyMap<string, Content | null>) => ReadonlyMap<string, Content>,
  options: WriteOptions = {},
): Promise<void> {
  const read = async (path: string) => {
    const bytes = await readBytes(path);
    return [path, bytes && contentFrom(bytes)] as const;
  };
  const update = async () => {
    const found = new Map(await Promise.all(paths.map(read)));
    await replaceAll([...change(found)], options, found);
  };
  // In one order for everybody, or two such steps could wait for each other.
  const places = [...new Set(paths.map((path) => resolve(path)))].sort();
  return places.reduceRight((work, place) => () => inTurn(place, work), update)();
}

/** Removes a file, which belongs into its turn. What somebody has saved there in that moment is none that was expected. */
export async function removeFile(
  path: string,
  isExpected: (content: Content) => boolean,
  keepSaved: KeepSaved,
): Promise<void> {
  const aside = temporaryName(path, '.0');
  const isThere = await rename(path, aside).then(() => true, passOver('ENOENT'));
  if (!isThere) return;
  if (isExpected(contentFrom(await readFile(aside)))) await rm(aside, { force: true });
  else await keepSaved(path, aside);
}

/** As `updateFile`, for a file so large that it takes long to decode. */
export function updateBytes(path: string, change: (current: Buffer | null) => Uint8Array | null): Promise<void> {
  return inTurn(path, async () => {
    const next = change(await readBytes(path));
    if (next !== null) await replaceAll([[path, next]]);
  });
}

/** Null only when there is no such file; any other failure is the caller's. */
export async function readTextFile(path: string): Promise<string | null> {
  return (await readFile(path, 'utf8').catch(passOver('ENOENT'))) ?? null;
}

async function readBytes(path: string): Promise<Buffer | null> {
  return (await readFile(path).catch(passOver('ENOENT'))) ?? null;
}

/** For what is only looked at: empty for a file that isn't there or can't be read. */
export async function readTextLeniently(path: string | null): Promise<string> {
  return path ? readFile(path, 'utf8').catch(() => '') : '';
}

/** For what is only looked at: null also for a file that can't be read or is larger than the limit. */
export async function readSmallTextFile(path: string, maxBytes: number): Promise<string | null> {
  try {
    return (await stat(path)).size > maxBytes ? null : await readFile(path, 'utf8');
  } catch {
    return null;
  }
}

/**
 * Runs work on a path alone: after all earlier work on it, whether that failed or not, and while its project is open.
 */
export function inTurn<Result>(path: string, work: () => Promise<Result>): Promise<Result> {
  return throughGate(path, () => queues.take(resolve(path), work));
}

/** Resolves once no file is being written and no such work is under way. */
export const writesSettled = (): Promise<void> => queues.settled();

/**
 * Replaces no file before all are written beside their places. Resolves once the disk has them under their names. `found` is
 * what lay there when it was decided what to write.
 */
async function replaceAll(
  contents: readonly (readonly [path: string, content: string | Uint8Array])[],
  options: WriteOptions = {},
  found: ReadonlyMap<string, Content | null> = new Map(),
): Promise<void> {
  const { keepSaved } = options;
  const temporaries: string[] = [];
  const folders: string[] = [];
  const aside: { path: string; place: string }[] = [];
  let current = '';
  try {
    const moves: (() => Promise<void>)[] = [];
    for (const [path, content] of contents) {
      current = path;
      requireWritable(path);
      // A rename over a link would cut the link and leave the file behind it as it was.
      const target = (await whereItLies(path)) ?? path;
      // A plain ".tmp" may be a file of the user's.
      const temporary = temporaryName(target);
      temporaries.push(temporary);
      folders.push(...(await writeBeside(target, temporary, content, options)));
      moves.push(async () => {
        current = path;
        if (!keepSaved) return rename(temporary, target);
        const places = await takePlace(temporary, target, (count) => temporaryName(target, `.${count}`));
        aside.push(...places.map((place) => ({ path, place })));
      });
    }
    const isLasting = options.isLasting !== false;
    if (isLasting) await flushFiles(temporaries);
    // Without the note, a sync may ask whose change it was.
    if (options.isOwn !== false) await Promise.all(contents.map((file) => noteOwnSave(...file).catch(() => {})));
    for (const move of moves) await move();
    if (isLasting) await flushFolders(folders);
  } catch (error) {
    await Promise.all(temporaries.map((temporary) => rm(temporary, { force: true }).catch(() => {})));
    // A full disk names no file, other failures the temporary one, which nobody knows.
    throw Object.assign(error as Error, { path: current });
  } finally {
    for (const { path, place } of aside) {
      const now = contentFrom(await readFile(place));
      const before = found.get(path) ?? null;
      const isExpected = before !== null && Buffer.from(before).equals(Buffer.from(now));
      if (isExpected) await rm(place, { force: true });
      else await keepSaved?.(path, place);
    }
  }
}

/** No name may be longer than 255 bytes. */
function temporaryName(target: string, mark = ''): string {
  const name = basename(target) + mark;
  const short = Buffer.byteLength(name) > 240 ? createHash('sha256').update(name).digest('hex') : name;
  return join(dirname(target), `${short}.corvalen.tmp`);
}

/** Answers the folders in which there are new names. */
async function writeBeside(
  target: string,
  temporary: string,
  content: string | Uint8Array,
  { mode, folderMode }: WriteOptions,
): Promise<string[]> {
  const folder = dirname(target);
  const created = await mkdir(folder, { recursive: true, mode: folderMode });
  if (folderMode !== undefined) await chmod(folder, folderMode).catch(() => {});
  const finalMode = mode ?? (await modeOf(target));
  // A temporary file left by a crash may have another mode, or be a link.
  await rm(temporary, { force: true });
  await writeFile(temporary, content, { flag: 'wx', mode: finalMode });
  // The process's umask has narrowed the mode. Some file systems know no modes.
  if (finalMode !== undefined) await chmod(temporary, finalMode).catch(() => {});
  return created === undefined ? [folder] : upTo(dirname(created), folder);
}

/** From a folder up to one above it, both included. */
function upTo(above: string, folder: string): string[] {
  const next = dirname(folder);
  return folder === above || folder === next ? [folder] : [folder, ...upTo(above, next)];
}

async function modeOf(path: string): Promise<number | undefined> {
  try {
    return (await stat(path)).mode & 0o777;
  } catch {
    return undefined;
  }
}
