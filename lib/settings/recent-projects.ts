import { basename } from 'node:path';
import {
  RECENT_PROJECTS_MAX,
  type RecentProject,
  type RecentProjectView,
  type Settings,
} from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { askForFolder, isFolder } from '../files/folders.ts';
import { updateSettings } from './settings-store.ts';

/** An entry as stored: only its path is certain. */
type StoredEntry = Partial<Record<keyof RecentProject, unknown>> & { path: string };

/** The window stays empty until the settings are read. */
const PATIENCE_MS = 1000;

export async function listRecentProjectsForRenderer(
  settings: Settings,
  isThere = isFolder,
): Promise<RecentProjectView[]> {
  return Promise.all(
    storedEntries(settings).map(async ({ path, name, lastOpenedAt, cloudSlug, cloudProject }) => ({
      path,
      name: filledText(name) ?? nameOf(path),
      lastOpenedAt: filledText(lastOpenedAt),
      cloudSlug: typeof cloudSlug === 'string' ? cloudSlug : null,
      cloudProject: typeof cloudProject === 'string' ? cloudProject : null,
      exists: (await askForFolder(path, PATIENCE_MS, isThere)) === true,
    })),
  );
}

/**
 * Puts a project first in the list. Call it before storing the new `projectRoot`: without a list, the
 * project that is being left becomes the second entry.
 */
export async function recordRecentProject(
  projectRoot: string,
  cloud: Pick<RecentProject, 'cloudSlug' | 'cloudProject'> = {},
): Promise<void> {
  await updateSettings((settings) => {
    const entries = storedEntries(settings);
    const previous = entries.find(({ path }) => path === projectRoot);
    const cloudSlug = cloud.cloudSlug || filledText(previous?.cloudSlug);
    const cloudProject = cloud.cloudProject || filledText(previous?.cloudProject);
    const opened: RecentProject = {
      path: projectRoot,
      name: nameOf(projectRoot),
      lastOpenedAt: new Date().toISOString(),
      ...(cloudSlug && { cloudSlug }),
      ...(cloudProject && { cloudProject }),
    };
    const others = entries.filter(({ path }) => path !== projectRoot) as RecentProject[];
    return { recentProjects: [opened, ...others].slice(0, RECENT_PROJECTS_MAX) };
  });
}

/** With the open one, which its user may have taken off the list. */
export const recentFolders = (settings: Settings): string[] =>
  [...storedEntries(settings).map(({ path }) => path), filledText(settings.projectRoot)].filter(
    (path) => path !== null,
  );

/** An installation without a list has one project, the open one. An empty list stays empty. */
function storedEntries({ recentProjects, projectRoot }: Settings): StoredEntry[] {
  if (Array.isArray(recentProjects)) {
    return (recentProjects as unknown[]).filter(
      (entry): entry is StoredEntry => isRecord(entry) && typeof entry.path === 'string',
    );
  }
  const open = filledText(projectRoot);
  return open ? [{ path: open, name: nameOf(open), lastOpenedAt: '' }] : [];
}

function nameOf(path: string): string {
  return basename(path) || path;
}
