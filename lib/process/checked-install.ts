/** npm ends with success on a full disk as well, so what it has installed is looked at. */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { rm } from '../files/held-files.ts';
import { ProcessFailure } from './run-process.ts';

/** How npm tells of a file that it couldn't write. */
const UNWRITTEN = /\bTAR_ENTRY_ERROR (.*)/;

/**
 * Says that npm is at work. An npm that is killed leaves half a package here and there, which the next one takes for whole
 * ones. It lies where npm doesn't look, or its list of what is there would count as outdated.
 */
const AT_WORK = join('node_modules', '.cache', 'corvalen-installing');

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
  const mark = join(folder, AT_WORK);
  if (existsSync(mark)) await remove();
  const isNew = !existsSync(packages);
  await mkdir(dirname(mark), { recursive: true });
  await writeFile(mark, '');
  const output = await install().catch(async (error) => {
    if (isNew) await remove();
    // Over an earlier installation npm puts back what there was.
    else if (!wasKilled(error)) await rm(mark, { force: true });
    throw error;
  });
  await rm(mark, { force: true });
  // A workspace has its packages elsewhere.
  if (isNew && (await readdir(packages).catch(() => [])).every((name) => name === dirname(relative(packages, mark))))
    await remove();
  const fault = UNWRITTEN.exec(output.stderr)?.[1] ?? (await firstMissing(folder));
  if (fault === null) return output;
  await remove();
  throw new Error(`Not all packages could be written (${fault}). Make room on the disk, then install them again.`);
}

/** On Windows nothing is asked to end, and a killed npm differs from one that failed only by what it didn't say. */
function wasKilled(error: unknown, platform = process.platform): boolean {
  if (!(error instanceof ProcessFailure)) return false;
  if (platform !== 'win32') return error.signal === 'SIGKILL';
  return error.killed || (typeof error.code === 'number' && !/^npm err/im.test(error.stderr));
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
