/** The whole folder as its bytes, for copies that begin anew. */
import { existsSync, lstatSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Cloud, shaOf } from './cloud-requests.ts';
import { replaceFile } from './sync-file.ts';

/**
 * Matched against single names at every depth, and whole: ".env.local" is left out, ".envrc" is
 * not.
 */
const LEFT_OUT =
  /^(?:\.build|\.git|\.corvalen|\.turbo|\.vite|coverage|dist|node_modules|storybook-static|\.DS_Store|\.dev\.vars|\.npmrc|Thumbs\.db|\.env|\.env\..*)$/;

export async function publish(root: string, cloud: Cloud): Promise<void> {
  // Comes first because .gitignore is itself among the files that are read next.
  ignoreOwnFiles(root);
  const contents = new Map(filesOf(root).map((path) => [path, readFileSync(join(root, path))]));
  const entries = [...contents].map(([path, bytes]) => {
    // Any of the three execute bits counts: mode 755 gives true, 644 gives false.
    const executable = (lstatSync(join(root, path)).mode & 0o111) !== 0;
    return [path, { sha: shaOf(bytes), size: bytes.length, executable }] as const;
  });
  // Covers paths, hashes, sizes and execute bits, so a changed mode alone also leads to a new
  // upload.
  const fingerprint = shaOf(JSON.stringify(entries));
  const seen = join(root, '.corvalen/checkout-snapshot.json');
  if (existsSync(seen) && JSON.parse(readFileSync(seen, 'utf8')).fingerprint === fingerprint) return;
  const blobs = await cloud.store(contents.values());
  await cloud.json('PUT', '/checkout', { branch: 'main', manifest: Object.fromEntries(entries), blobs });
  // Noted only after the cloud has taken both blobs and manifest. A pass that fails before this is
  // done again in full.
  replaceFile(seen, JSON.stringify({ fingerprint }));
}

function filesOf(root: string, above = ''): string[] {
  const names = readdirSync(join(root, above)).filter((name) => !LEFT_OUT.test(name));
  // Sorted, since the fingerprint depends on the order of the entries. Links are neither folders
  // nor files to lstat and are left out.
  return names.sort().flatMap((name) => {
    const status = lstatSync(join(root, above, name));
    if (status.isDirectory()) return filesOf(root, `${above}${name}/`);
    return status.isFile() ? [above + name] : [];
  });
}

function ignoreOwnFiles(root: string): void {
  const path = join(root, '.gitignore');
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  const missing = ['.corvalen/', 'tokens/.build/'].filter((line) => !text.includes(line));
  if (missing.length > 0) writeFileSync(path, `${text}${missing.join('\n')}\n`);
}
