import { lstat, readFile, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { rm } from '../../files/held-files.ts';
import { failureText, git, gitBytes, gitFields, gitLines, otherwise, type Repository } from '../git-command.ts';
import { inBatches, withPathList } from '../repository/many-paths.ts';
import { type FileVersions, SUBMODULE } from './differing-files.ts';
import { otherSpellingIn } from './spellings.ts';

const BLOCK = 512;
const LINK = '120000';

interface Leftovers {
  /** Files that hold the other version, part of it, or nothing. */
  ours: [path: string, versions: FileVersions][];
  /** Files that somebody has changed since. */
  foreign: string[];
}

/**
 * Among the files that differ between the current commit and others, finds those that aren't as in the current one.
 * `top` is the repository as seen from its top folder.
 */
export async function findLeftovers(
  top: Repository,
  differences: Map<string, FileVersions>[],
  left: ReadonlySet<string> = new Set(),
): Promise<Leftovers> {
  const found: Leftovers = { ours: [], foreign: [] };
  const files = new Map(differences.flatMap((files) => [...files]));
  const replaced = [...files].filter(([path, { mode }]) => mode !== SUBMODULE && !left.has(path));
  const entries = await Promise.all(replaced.map(([path]) => lstat(join(top.folder, path)).catch(otherwise(null))));
  const hashes = await hashesOf(
    top,
    replaced.flatMap(([path], index) => (entries[index]?.isFile() ? [path] : [])),
  );
  const { current = [], former = [] } = Object.groupBy(files.keys(), (path) =>
    files.get(path)?.here === null ? 'former' : 'current',
  );
  const [currentSpelling, formerSpelling] = [otherSpellingIn(top.folder, current), otherSpellingIn(top.folder, former)];
  for (const [index, [path, versions]] of replaced.entries()) {
    const now = hashes.get(path) ?? null;
    if (now === versions.here && (entries[index] === null) === (now === null)) continue;
    if (versions.here === null && currentSpelling(path)) continue;
    const spellings = [path, formerSpelling(path) ?? path];
    const there = differences.flatMap((files) => spellings.map((name) => files.get(name)?.there ?? null));
    const blobs = [versions.here, ...there];
    const isOurs = now === null || blobs.includes(now) || versions.mode === LINK || (await isCutOff(top, path, blobs));
    if (isOurs) found.ours.push([path, versions]);
    else found.foreign.push(path);
  }
  if (found.ours.length + found.foreign.length === 0) return found;
  const { apart, unwatched } = await unseenFiles(top);
  return {
    ours: found.ours.filter(([path]) => !apart.has(path)),
    foreign: found.foreign.filter((path) => !apart.has(path) && !unwatched.has(path)),
  };
}

/** What git never writes, as all outside the part of a large repository that somebody works in, and what it doesn't look at. */
async function unseenFiles(top: Repository): Promise<{ apart: Set<string>; unwatched: Set<string> }> {
  const marked = (await gitFields(top, ['ls-files', '-v', '-z'])).filter((line) => !line.startsWith('H'));
  const markedBy = (mark: RegExp) => new Set(marked.filter((line) => mark.test(line)).map((line) => line.slice(2)));
  return { apart: markedBy(/^s/i), unwatched: markedBy(/^[a-z]/) };
}

/** By path, as git would name the contents. */
export async function hashesOf(top: Repository, paths: string[]): Promise<Map<string, string>> {
  const hashes = await inBatches(paths, (batch) => gitLines(top, ['hash-object', '--', ...batch]));
  return new Map(paths.map((path, index) => [path, hashes[index] as string]));
}

/** Puts the files back as the current commit has them. */
export async function putBack(top: Repository, leftovers: Leftovers['ours']): Promise<void> {
  if (leftovers.length === 0) return;
  // All of them first, which makes room on a full disk.
  for (const [path] of leftovers) await removeWithFolder(top.folder, path);
  const paths = leftovers.map(([path]) => path);
  await withPathList(paths, (list) => git(top, ['--literal-pathspecs', 'reset', '--quiet', ...list]));
  const kept = leftovers.filter(([, { here }]) => here !== null).map(([path]) => path);
  if (kept.length === 0) return;
  const failure = await withPathList(kept, (list) => git(top, ['--literal-pathspecs', 'checkout', ...list])).then(
    () => null,
    failureText,
  );
  const cutOff = (await changedFiles(top)).filter((path) => kept.includes(path));
  if (cutOff.length === 0 && failure === null) return;
  // A missing file is in nobody's way.
  await Promise.all(cutOff.map((path) => rm(join(top.folder, path), { force: true })));
  // Git says of a full disk only that it couldn't write.
  const isFull = failure === null || /unable to write file/.test(failure);
  throw new Error(isFull && cutOff[0] ? `The disk has no room for ${cutOff[0]}.` : (failure as string));
}

/** What differs from the last that git has staged or checked out. New files aren't among it. */
export function changedFiles(top: Repository): Promise<string[]> {
  return gitFields(top, ['diff', '--name-only', '--no-renames', '-z', '--']);
}

/** A full disk or a crash ends a file at the end of a block; people end theirs anywhere. */
async function isCutOff(top: Repository, path: string, blobs: (string | null)[]): Promise<boolean> {
  const now = await readFile(join(top.folder, path));
  if (now.length % BLOCK !== 0) return false;
  for (const blob of blobs) {
    const whole = blob === null ? null : await gitBytes(top, ['cat-file', '--filters', `--path=${path}`, blob]);
    if (whole?.subarray(0, now.length).equals(now)) return true;
  }
  return false;
}

/** Git knows no empty folders, and leaves none. */
async function removeWithFolder(top: string, path: string): Promise<void> {
  await rm(join(top, path), { force: true });
  try {
    for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) await rmdir(join(top, folder));
  } catch {
    // Others are in it.
  }
}
