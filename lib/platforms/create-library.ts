import { existsSync } from 'node:fs';
import { lstat, mkdir, readdir } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { rename, rm } from '../files/held-files.ts';
import { requireWritable } from '../files/outward-links.ts';
import { portableRelative } from '../files/portable-path.ts';
import { DEFAULT_LIBRARY_DIR } from '../layout/library-root.ts';
import { packageNameFor } from './library-name.ts';
import { describeAsLibrary } from './library-surroundings.ts';
import { pushJobEvent, type RunningJob, runCommand } from './platform-job.ts';

/** Makes the library a Vite project, or goes on with the one that is there. Nothing that exists is replaced. */
export async function createLibrary(
  job: RunningJob,
  libraryDir: string,
  { viteTemplate, projectName }: { viteTemplate: string; projectName: string },
): Promise<void> {
  const platformsDir = dirname(dirname(libraryDir));
  // What makes it knows of no links.
  requireWritable(join(libraryDir, 'package.json'));
  const isEmpty = (await readdir(libraryDir).catch(() => [])).length === 0;
  // Files that are there are a teammate's, whose library has its name already.
  const packageName = isEmpty ? await packageNameFor(projectName, libraryDir) : DEFAULT_LIBRARY_DIR;
  const step = (name: string) => pushJobEvent(job, { type: 'step', step: name });
  const create = async (directory: string) => {
    const target = portableRelative(platformsDir, directory);
    await runCommand(job, 'create_vite', 'npm', ['create', 'vite@9', target, '--', '--template', viteTemplate], {
      cwd: platformsDir,
      // With "no" as the user's own setting npm would skip the command and report success.
      env: { npm_config_yes: 'true' },
    });
    if (hasPackage(directory)) await describeAsLibrary(directory, packageName);
  };

  // Where Vite's scaffolder puts a library that it is given by its absolute path.
  const misplaced = join(platformsDir, libraryDir.slice(parse(libraryDir).root.length));
  const isRecovered = async (name: string) => {
    if (!hasPackage(misplaced)) return false;
    step(name);
    return move(misplaced, libraryDir);
  };

  if (hasPackage(libraryDir)) return step('resume_existing_scaffold');
  if (await isRecovered('recover_misplaced_scaffold')) return;

  if (isEmpty) {
    await create(libraryDir);
  } else {
    const staging = `${dirname(libraryDir)}-scaffold-tmp`;
    try {
      await rm(staging, { recursive: true, force: true });
      await create(staging);
      step('merge_scaffold_over_synced_library');
      await mergeScaffoldWithoutOverwriting(staging, libraryDir);
    } finally {
      await rm(staging, { recursive: true, force: true });
    }
  }

  if (hasPackage(libraryDir) || (await isRecovered('fix_misplaced_scaffold'))) return;
  throw new Error('Vite scaffold did not produce a package.json');
}

/** Moves what the target lacks. */
export async function mergeScaffoldWithoutOverwriting(from: string, to: string): Promise<void> {
  const entries = await readdir(from, { withFileTypes: true });
  // A library with a package counts as created, so that comes last.
  entries.sort((one, other) => Number(one.name === 'package.json') - Number(other.name === 'package.json'));
  for (const entry of entries) {
    const source = join(from, entry.name);
    const target = join(to, entry.name);
    const existing = await lstat(target).catch(() => null);
    if (!existing) await rename(source, target);
    else if (entry.isDirectory() && existing.isDirectory()) await mergeScaffoldWithoutOverwriting(source, target);
  }
}

async function move(from: string, to: string): Promise<boolean> {
  try {
    await mkdir(dirname(to), { recursive: true });
    await rename(from, to);
    return true;
  } catch {
    return false;
  }
}

function hasPackage(directory: string): boolean {
  return existsSync(join(directory, 'package.json'));
}
