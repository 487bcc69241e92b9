/**
 * What the files of a unit hold, as they travel: texts only, with bare line feeds. A file that was read before is known
 * again by its size and time.
 */
import { isUtf8 } from 'node:buffer';
import { lstatSync, readFileSync, type Stats } from 'node:fs';
import type { Manifest } from '../../../common/sync/components.ts';
import { withLineFeeds } from '../../../common/text/line-ends.ts';
import { ownMember } from '../../../common/values/records.ts';
import { blobSha } from '../../cloud/blobs.ts';

/** A larger file is no content. */
export const MAX_FILE_BYTES = 10 * 1024 * 1024;

export interface FileReading {
  /** Of the text as it travels. */
  sha: string;
  /** Of the bytes as they lie here, which an older studio has sent. */
  rawSha: string;
}

/** What a unit holds here, by the keys of its files. */
export type Reading = ReadonlyMap<string, FileReading>;

/** Leaves out of a text what belongs to this machine only. */
export type Travelling = (text: string) => string;

interface Remembered {
  stamp: string;
  /** Null for a file that is no text. */
  reading: FileReading | null;
}

/** Some disks tell the time in steps of two seconds: within them a file may change and look the same. */
const SETTLED_MS = 2100;
const remembered = new Map<string, Remembered>();

/** Null for what is no content: a link, a folder, a large file or one that holds no text. */
export function readingOf(path: string, travelling: Travelling = withLineFeeds): FileReading | null {
  const stats = statsOf(path);
  if (!stats) return null;
  const stamp = [stats.size, stats.mtimeMs, stats.ctimeMs, stats.ino].join();
  const known = remembered.get(path);
  if (known?.stamp === stamp) return known.reading;
  const readAt = Date.now();
  const bytes = readFileSync(path);
  const reading = isText(bytes) ? readingOfText(bytes.toString('utf8'), travelling) : null;
  if (Math.abs(readAt - Math.max(stats.mtimeMs, stats.ctimeMs)) > SETTLED_MS) remembered.set(path, { stamp, reading });
  else remembered.delete(path);
  return reading;
}

export function readingOfText(text: string, travelling: Travelling = withLineFeeds): FileReading {
  const sent = travelling(text);
  const sha = blobSha(sent);
  return { sha, rawSha: sent === text ? sha : blobSha(text) };
}

/** The text of a file that is content, as it lies here. */
export function contentOf(path: string): string | null {
  if (!statsOf(path)) return null;
  const bytes = readFileSync(path);
  return isText(bytes) ? bytes.toString('utf8') : null;
}

/** The size of what could be content; null for all else. */
export function contentSize(path: string): number | null {
  const stats = statsOf(path);
  return stats?.size ?? null;
}

export function isText(bytes: Uint8Array): boolean {
  return !bytes.includes(0) && isUtf8(bytes);
}

export function holds(reading: FileReading | undefined, sha: string | null | undefined): boolean {
  return reading !== undefined && (reading.sha === sha || reading.rawSha === sha);
}

/** Whether a unit is here as a manifest says. */
export function isSameAs(unit: Reading, manifest: Manifest): boolean {
  const keys = Object.keys(manifest);
  return keys.length === unit.size && keys.every((key) => holds(unit.get(key), ownMember(manifest, key)));
}

export function manifestOf(unit: Reading): Manifest {
  return Object.fromEntries([...unit].map(([key, { sha }]) => [key, sha]));
}

function statsOf(path: string): Stats | null {
  const stats = lstatSync(path, { throwIfNoEntry: false });
  return stats?.isFile() && stats.size <= MAX_FILE_BYTES ? stats : null;
}
