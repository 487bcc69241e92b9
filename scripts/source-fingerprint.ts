/*
 * Feeds file names and bytes into one SHA-256, so that a rename changes the result as much as an
 * edit does.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** A digest of the names and contents below the given files and folders. */
export function sourceFingerprint(root: string, paths: string[]): string {
  const digest = createHash('sha256');
  for (const path of paths) {
    const files = statSync(join(root, path)).isDirectory()
      ? readdirSync(join(root, path), { recursive: true, encoding: 'utf8' }).map((file) => join(path, file))
      : [path];
    // The order of a folder listing isn't guaranteed, and the digest depends on order. The given
    // paths themselves count in the order they come.
    for (const file of files.sort()) {
      const full = join(root, file);
      if (statSync(full).isFile()) digest.update(`${file}\0`).update(readFileSync(full)).update('\0');
    }
  }
  return digest.digest('hex');
}
