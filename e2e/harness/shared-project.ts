import { existsSync } from 'node:fs';
import { cp, mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { inject } from 'vitest';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { writeJson } from '../../lib/files/json-file.ts';
import { setResourcesFolder } from '../../lib/process/node-paths.ts';
import { applicationFolders } from '../../main/folders.ts';
import { PROJECT_FILES, setUpPlatform } from './platform-project.ts';
import { freshProject, Project } from './project.ts';

/** Where tests lay libraries of their own, which then find the packages of the shared one. They come and go. */
export const GUESTS = 'platforms/react/ds-lib/guests';

/**
 * A project whose library is really set up, once for the whole run: whoever asks first does it, the others wait. Add
 * components of your own names to it and leave the rest as it is. Answers also what the set-up reported.
 */
export async function sharedProject(platformId = 'react'): Promise<{ project: Project; events: PlatformJobEvent[] }> {
  setResourcesFolder(applicationFolders().resources);
  const project = new Project(join(inject('sharedFolder'), platformId));
  const report = `${project.root}.json`;
  while (!existsSync(report)) {
    const isFirst = await mkdir(project.root).then(
      () => true,
      () => false,
    );
    if (isFirst) await setUpShared(project, platformId, report);
    else await sleep(100);
  }
  return { project, events: JSON.parse(await readFile(report, 'utf8')) };
}

/** Leaves nothing when it fails, so that the next one to ask tries again instead of using half a library. */
async function setUpShared(project: Project, platformId: string, report: string): Promise<void> {
  try {
    await project.lay(PROJECT_FILES);
    const events = await setUpPlatform(project.root, platformId);
    const end = events.at(-1);
    if (end?.type === 'error') {
      const log = events.flatMap((event) => (event.type === 'log' ? [event.message] : []));
      throw new Error(`The tests’ shared library could not be set up: ${end.message}\n${log.slice(-20).join('')}`);
    }
    await writeJson(report, events);
  } catch (error) {
    await rm(project.root, { recursive: true, force: true });
    throw error;
  }
}

/** A project of the test's own with the same library: through a link out of a project nothing is read or written. */
export async function copyOfSharedProject(): Promise<Project> {
  const { project: shared } = await sharedProject();
  const project = await freshProject();
  // Caches and what other tests have laid there change while they are copied.
  const changes = (path: string) => /node_modules\/\.(cache|vite)/.test(path) || path === shared.at(GUESTS);
  await cp(shared.root, project.root, {
    recursive: true,
    verbatimSymlinks: true,
    filter: (path) => !changes(path),
  });
  return project;
}
