/** Writes a snapshot into an empty folder. The list of its files comes from outside and is checked before the first one. */

import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { SnapshotEntry, SnapshotManifest } from '../../common/sync/snapshots.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { blobSha, isBlobSha } from '../files/content.ts';
import { passOver } from '../files/expected-failure.ts';
import { rename } from '../files/held-files.ts';
import { fitsHere, isBelow, portableRelative } from '../files/portable-path.ts';
import { isExcluded, snapshotLimits } from './snapshot/snapshot-rules.ts';

const DOWNLOADS_AT_ONCE = 8;

export const NOT_EMPTY = 'Choose an empty destination for the cloud project.';
/** What a folder may hold and still count as empty. */
export const PASSED_OVER = ['.DS_Store'];

/**
 * A destination that doesn't exist yet counts as empty, since ENOENT leaves no names to look at.
 */
async function assertEmptyCheckoutDestination(destination: string): Promise<void> {
  const names = (await readdir(destination).catch(passOver('ENOENT'))) ?? [];
  if (names.some((name) => !PASSED_OVER.includes(name))) throw new Error(NOT_EMPTY);
}

/**
 * Answers what was written, and a sentence for each file that was left out. `download` gets a digest, and may answer any
 * bytes.
 */
export async function materializeProjectSnapshot(
  destination: string,
  manifest: SnapshotManifest,
  download: (sha: string) => Promise<Uint8Array>,
): Promise<{ written: SnapshotManifest; warnings: string[] }> {
  await assertEmptyCheckoutDestination(destination);
  // The whole list is judged before the folder is made, so a refused one leaves no trace on the
  // disk.
  const { files, warnings } = placesOf(destination, manifest);
  await mkdir(destination, { recursive: true });
  const failures: unknown[] = [];
  // What is under way has to end before the caller hears of a failure, and removes what was written.
  await inParallel(DOWNLOADS_AT_ONCE, files, async (file) => {
    // Failures are gathered instead of thrown: files not yet begun are then skipped, while those
    // under way run to their end.
    if (failures.length === 0) await writeChecked(file, download).catch((error) => failures.push(error));
  });
  if (failures.length > 0) throw failures[0];
  // Keyed by the place on the disk: `./src/a.ts` in the manifest comes back as `src/a.ts`.
  const written = files.map(({ target, entry }) => [portableRelative(destination, target), entry] as const);
  return { written: Object.fromEntries(written), warnings };
}

interface PlacedFile {
  path: string;
  target: string;
  entry: SnapshotEntry;
}

async function writeChecked(
  { path, target, entry: { sha, size, executable } }: PlacedFile,
  download: (sha: string) => Promise<Uint8Array>,
): Promise<void> {
  const bytes = await download(sha);
  // The size is compared too, because the limits were applied to the size that the manifest
  // states.
  if (bytes.length !== size || blobSha(bytes) !== sha) {
    throw new Error(`Cloud checkout integrity check failed for ${path}.`);
  }
  await mkdir(dirname(target), { recursive: true });
  // Written beside its target and renamed once complete, so that the final name doesn't stand for
  // half a file.
  const unfinished = `${target}.corvalen-tmp`;
  await writeFile(unfinished, bytes, { mode: executable ? 0o755 : 0o644 });
  await rename(unfinished, target);
}

function placesOf(destination: string, manifest: SnapshotManifest): { files: PlacedFile[]; warnings: string[] } {
  // One `take` serves the whole manifest, and it is called for files that are left out further
  // down as well.
  const take = snapshotLimits();
  const taken = new Map<string, string>();
  const files: PlacedFile[] = [];
  const warnings: string[] = [];
  for (const [path, entry] of Object.entries(manifest)) {
    const { sha, size } = fieldsOf(entry);
    // Zero is allowed, for an empty file; 1.5 and -1 are not.
    if (!isBlobSha(sha) || !Number.isSafeInteger(size) || (size as number) < 0) {
      throw new Error(`Cloud checkout contains invalid metadata for ${path}.`);
    }
    const target = safeTarget(destination, path);
    take(path, entry.size);
    if (!fitsHere(portableRelative(destination, target))) {
      warnings.push(`${path} was left out: Windows can't have a file of that name.`);
      continue;
    }
    // Disks of macOS and Windows have one place for both.
    const place = relative(destination, target).normalize().toLowerCase();
    // `src/Button.ts` and `src/button.ts` share the key `src/button.ts`, and the one listed first
    // keeps it. Normalizing does the same for an accented letter written as one character or as
    // two.
    const first = taken.get(place);
    if (first === undefined) {
      taken.set(place, path);
      files.push({ path, target, entry });
    } else {
      warnings.push(`${path} was left out: its name differs from ${first} only in upper and lower case.`);
    }
  }
  return { files, warnings };
}

function safeTarget(destination: string, path: string): string {
  // Backslashes part folders on every platform here, so `src\..\..\a.ts` falls into `src`, `..`,
  // `..` and `a.ts`, and is refused on Linux too.
  const segments = path.replaceAll('\\', '/').split('/');
  // A leading or doubled slash shows up as an empty segment. `isExcluded` gets true for the
  // folders of the path and false for its last segment.
  const isUnsafe =
    /^[a-z]:/i.test(path) ||
    segments.some(
      (segment, index) => segment === '' || segment === '..' || isExcluded(segment, index < segments.length - 1),
    );
  if (isUnsafe) throw new Error(`Cloud checkout contains an unsafe path: ${path}`);
  const target = join(destination, ...segments);
  // Catches what no single segment gives away: `.` passes the checks above, yet joined it is the
  // destination itself.
  if (!isBelow(destination, target)) throw new Error(`Cloud checkout path escapes the destination: ${path}`);
  return target;
}
