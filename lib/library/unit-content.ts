/**
 * What the files of a unit hold, as they travel: texts with bare line feeds, all else as its bytes. A file that was read
 * before is known again by its size and time.
 */
import { type Dirent, lstatSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs';
import type { Manifest } from '../../common/sync/components.ts';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import { ownMember } from '../../common/values/records.ts';
import { blobSha, type Content, contentFrom, isRemainder, remainderSha } from '../files/content.ts';
import { isSettled, stampOf } from '../files/file-stamp.ts';
import { isLeftEmpty } from '../files/left-empty.ts';

/** A larger file is no content. */
export const MAX_FILE_BYTES = 10 * 1024 * 1024;

export interface FileReading {
  /** The hash of the content as it travels. */
  sha: string;
  /** The hash of the bytes as they lie here, which text studios send. */
  rawSha: string;
  /** The hash of what text studios send in place of a component's picture, since they read it as a text. */
  remainderSha?: string;
  /** Such a remainder lies here. */
  isDamaged: boolean;
  /** Nothing is in the file, and perhaps only since a power cut. */
  isLeftEmpty?: boolean;
  isText: boolean;
}

/** What a unit holds here, by the keys of its files. */
export interface Reading extends ReadonlyMap<string, FileReading> {
  /** The files that would belong to it and can't travel. */
  readonly leftBehind?: readonly { key: string; cause: 'size' | 'name' }[];
}

/** Leaves out of a text what belongs to this machine only. */
export type Travelling = (text: string) => string;

/** What was seen at a place, and how the place looked then. */
interface Seen<Found> {
  stamp: string;
  found: Found;
}

const files = new Map<string, Seen<FileReading>>();
const folders = new Map<string, Seen<Dirent[]>>();

/** Null for what is no content: a link, a folder, a large file. */
export function readingOf(
  path: string,
  travelling: Travelling = withLineFeeds,
  stats = contentStats(path),
): FileReading | null {
  if (!stats) return null;
  const reading = remembered(files, path, stats, () => readingOfContent(contentFrom(readFileSync(path)), travelling));
  return isLeftEmpty(stats) ? { ...reading, isLeftEmpty: true } : reading;
}

/** What lies in a folder; nothing for one that can't be read. */
export function entriesOf(folder: string): readonly Dirent[] {
  try {
    const stats = statSync(folder, { throwIfNoEntry: false });
    if (!stats) return [];
    return remembered(folders, folder, stats, () => readdirSync(folder, { withFileTypes: true }));
  } catch {
    return [];
  }
}

/** Looks again only when the place has changed since, as its size and times tell. */
function remembered<Found>(seen: Map<string, Seen<Found>>, path: string, stats: Stats, look: () => Found): Found {
  const stamp = stampOf(stats);
  const known = seen.get(path);
  if (known?.stamp === stamp) return known.found;
  const lookedAt = Date.now();
  const found = look();
  if (isSettled(stats, lookedAt)) seen.set(path, { stamp, found });
  else seen.delete(path);
  return found;
}

export function readingOfContent(content: Content, travelling: Travelling = withLineFeeds): FileReading {
  const isDamaged = isRemainder(content);
  if (typeof content !== 'string') {
    const sha = blobSha(content);
    return { sha, rawSha: sha, remainderSha: remainderSha(content), isDamaged, isText: false };
  }
  const sent = travelling(content);
  const sha = blobSha(sent);
  return { sha, rawSha: sent === content ? sha : blobSha(content), isDamaged, isText: true };
}

/** What a file holds, as it lies here. */
export function contentOf(path: string): Content | null {
  return contentStats(path) ? contentFrom(readFileSync(path)) : null;
}

export function holds(reading: FileReading | undefined, sha: string | null | undefined): boolean {
  return reading !== undefined && (reading.sha === sha || reading.rawSha === sha);
}

/** Whether a power cut has emptied a file that was last agreed on with this content. */
export function isLost(reading: FileReading | null | undefined, agreed: string | null | undefined): boolean {
  return reading?.isLeftEmpty === true && agreed != null && reading.sha !== agreed;
}

/** Whether a version has the file that is here, be it only what remains of it. */
export function isSentAs(reading: FileReading | undefined, sha: string | null | undefined): boolean {
  return holds(reading, sha) || (sha != null && reading?.remainderSha === sha);
}

/** Whether a unit is here as a manifest says. */
export function isSameAs(unit: Reading, manifest: Manifest, isSame = holds): boolean {
  const keys = Object.keys(manifest);
  return keys.length === unit.size && keys.every((key) => isSame(unit.get(key), ownMember(manifest, key)));
}

export function manifestOf(unit: Reading): Manifest {
  return Object.fromEntries([...unit].map(([key, { sha }]) => [key, sha]));
}

/** Undefined where nothing is, also because a file lies where the path has a folder. */
export function lookAt(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOTDIR') return undefined;
    throw error;
  }
}

/** Null for what can't be content, whatever it holds. */
function contentStats(path: string): Stats | null {
  const stats = fileStats(path);
  return stats && stats.size <= MAX_FILE_BYTES ? stats : null;
}

export function fileStats(path: string): Stats | null {
  const stats = lookAt(path);
  return stats?.isFile() ? stats : null;
}
