/** Where a unit lies on the disk, and what it holds there, whatever its kind. */
import { basename, join } from 'node:path';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import type { Content } from '../files/content.ts';
import {
  contentOf,
  type FileReading,
  fileStats,
  lookAt,
  MAX_FILE_BYTES,
  type Reading,
  readingOf,
  type Travelling,
} from './unit-content.ts';
import { manifestKeyPath } from './unit-paths.ts';

/** All that a kind of unit says of one. */
export interface UnitPlace {
  name: string;
  /** The keys are relative to it. */
  folder: string;
  /** The keys of the files that are the unit's, whatever they hold. */
  keys(): string[];
  /** Null for a file that would not be read here. Fails for a key that leads out of the unit. */
  pathFor(key: string): string | null;
  /** Fails with a `LeftOutError` for a version that would do harm here. Contents that aren't known yet are null. */
  refuse?(version: Contents): void;
  /** Whether a version that lacks this file means it to go. */
  isDropped(key: string, version: readonly string[]): boolean;
  /** Leaves out of a text what belongs to this machine only. */
  travelling?: Travelling;
  /** Gives a version's text what this machine's file has of its own. */
  landing?(text: string, here: string | null): string;
  /** Hears what the unit held before it was written, and holds now. */
  onWritten?(before: Reading, after: Reading): void;
  /** Null for a conflict, as it is for all files where this is left out. */
  merge?(key: string, sides: MergedSides): string | null;
  /**
   * `ours` with what `theirs` says of the components that were deleted here only, or of the modules that are about to come;
   * null for a file that names none.
   */
  withDeleted?(key: string, sides: Pick<MergedSides, 'ours' | 'theirs'>, isComing?: IsModule): string | null;
  /** Whether it holds no more than what the studio makes by itself: then it counts as none that anybody has made. */
  isBlank?(): boolean;
  /** Its files stand for themselves: what two sides have made of them is joined, and only a single file is a conflict. */
  isLoose: boolean;
  /** Belongs to the unit alone, and goes when it is empty. */
  ownsFolder: boolean;
  /** A branch without the unit must not take it from a library that works. */
  staysWithLibrary: boolean;
}

/** Tells of a path without its ending. */
export type IsModule = (path: string) => boolean;

/** The texts of one file; `base` is what both began from. */
export interface MergedSides {
  base: string | null;
  ours: string;
  theirs: string;
  /** Whose counts where both have changed the same. Left out, that is a conflict. */
  prefers?: 'ours' | 'theirs' | undefined;
}

export type Contents = Readonly<Record<string, Content | null>>;

/** Something that can't travel, for a reason that the user can mend. The other units go on. */
export class LeftOutError extends Error {
  override readonly name = 'LeftOutError';
}

/** For whoever was told to write, and has to hear that nothing was. */
export const savedJustNow = ({ name }: { name: string }) =>
  new Error(`${name} was saved just now, so it was left as it is. Look at it, then try again.`);

/** For a unit that another platform carries, or none does here. */
export function nowhere(name: string, folder: string): UnitPlace {
  const keys = () => [];
  const isEmpty = { keys, pathFor: () => null, isDropped: () => false };
  return { name, folder, ...isEmpty, isLoose: true, ownsFolder: false, staysWithLibrary: true };
}

/** Text studios get over no name that is longer. */
const MAX_NAME_BYTES = 255 - '.corvalen.tmp'.length;

/** Beyond these, files are data and no design system's. */
const MAX_FILES = 5000;
const MAX_BYTES = 100 * 1024 * 1024;

export function readUnit(place: UnitPlace): Reading {
  // What lies behind it may be anybody's.
  if (place.ownsFolder && lookAt(place.folder)?.isSymbolicLink()) {
    throw new LeftOutError(`The folder of ${place.name} is a link, so it is not synced. Put the folder itself there.`);
  }
  const leftBehind: NonNullable<Reading['leftBehind']>[number][] = [];
  const found = place.keys().flatMap((key) => {
    const path = join(place.folder, key);
    const stats = fileStats(path);
    if (!stats) return [];
    const isTooLong = Buffer.byteLength(basename(key)) > MAX_NAME_BYTES;
    if (!isTooLong && stats.size <= MAX_FILE_BYTES) return [{ key, path, stats }];
    leftBehind.push({ key, cause: isTooLong ? 'name' : 'size' });
    return [];
  });
  if (found.length > MAX_FILES || found.reduce((sum, { stats }) => sum + stats.size, 0) > MAX_BYTES) {
    throw new LeftOutError(
      `${place.name} is not synced: it holds more than 5,000 files or 100 MiB. Keep such data outside, or name it in a .gitignore.`,
    );
  }
  const readings = new Map<string, FileReading>();
  for (const { key, path, stats } of found) {
    const reading = readingOf(path, place.travelling, stats);
    if (reading) readings.set(key, reading);
  }
  return Object.assign(readings, { leftBehind });
}

/** Whether a unit is here. Whoever looks at one that can't travel hears why. */
export function holdsFiles(place: UnitPlace | null): boolean {
  try {
    return place !== null && readUnit(place).size > 0;
  } catch (error) {
    if (error instanceof LeftOutError) return true;
    throw error;
  }
}

/** Those of the keys in whose place a file or a link lies, whether it could travel or not. */
export function keysInUse({ folder }: UnitPlace, keys: readonly string[]): string[] {
  return keys.filter((key) => {
    const path = manifestKeyPath(folder, key);
    const stats = path && lookAt(path);
    return stats && !stats.isDirectory();
  });
}

/** All that it holds, as it travels. */
export function readContents(place: UnitPlace): Record<string, Content> {
  const contents = [...readUnit(place).keys()].map((key) => [key, contentOf(join(place.folder, key))] as const);
  return Object.fromEntries(
    contents.flatMap(([key, content]) => (content === null ? [] : [[key, travellingContent(place, content)]])),
  );
}

export function travellingContent({ travelling = withLineFeeds }: UnitPlace, content: Content): Content {
  return typeof content === 'string' ? travelling(content) : content;
}
