/** npm ends with success on a full disk as well, so what it has installed is looked at. */
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '../files/held-files.ts';

/** How npm tells of a file that it couldn't write. */
const UNWRITTEN = /\bTAR_ENTRY_ERROR (.*)/;

/**
 * Runs an installation, and fails unless all is there that it was to bring. No part of it is left then: every tool would
 * fail over it in its own way, and nobody would offer to install the packages.
 */
export async function checkedInstall<Output extends { stderr: string }>(
  folder: string,
  install: () => Promise<Output>,
): Promise<Output> {
  const packages = join(folder, 'node_modules');
  const remove = () => rm(packages, { recursive: true, force: true }).catch(() => {});
  const isNew = !existsSync(packages);
  const output = await install().catch(async (error) => {
    // Over an earlier installation npm puts back what there was.
    if (isNew) await remove();
    throw error;
  });
  const fault = UNWRITTEN.exec(output.stderr)?.[1] ?? (await firstMissing(folder));
  if (fault === null) return output;
  await remove();
  throw new Error(`Not all packages could be written (${fault}). Make room on the disk, then install them again.`);
}

/** Goes by the list that npm leaves of what it has installed; another tool, or a workspace, leaves none there. */
async function firstMissing(folder: string): Promise<string | null> {
  const list = await readFile(join(folder, 'node_modules', '.package-lock.json'), 'utf8').catch(() => '{}');
  const packages = Object.entries<{ link?: boolean }>(JSON.parse(list).packages ?? {});
  const missing = await Promise.all(
    packages.map(async ([path, { link }]) => {
      const found = link ? null : await stat(join(folder, path, 'package.json')).catch(() => ({ size: 0 }));
      return found?.size === 0 ? [path] : [];
    }),
  );
  return missing.flat()[0] ?? null;
}
