/**
 * A project may bring links along, and whoever has sent it says where they lead: to a shell's start-up file, or to folders
 * beside the project. What is installed, and git's own folder, are linked for good reasons.
 */
import { lstatSync, readlinkSync, realpathSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { folderWith } from './own-saves.ts';
import { isBelow, isWithin, portableRelative } from './portable-path.ts';

const LINKED_BY_TOOLS = ['node_modules', '.git'];

/** Which project is open. Null where nobody brings any from elsewhere, as in a build of the cloud. */
let openProject: () => string | null = () => null;

export function heedLinksOf(project: () => string | null): void {
  openProject = project;
}

/** Fails, and names the link, where one leads to a place of the open project from outside of the repository that tracks it. */
export function requireWritable(path: string): void {
  const project = openProject();
  if (project !== null) requireOwnWay(project, path, 'written');
}

/**
 * As `requireWritable`, for what is to go. A folder may not even go through a link that leads out of the project. The link
 * itself may go.
 */
export function requireRemovable(path: string, { isFolder }: { isFolder: boolean }): void {
  const project = openProject();
  if (project !== null && isBelow(project, path)) requireOwnWay(project, dirname(path), 'removed', !isFolder);
}

/** For whoever sends what lies there: nothing but the project itself leaves the machine. */
export const requireOwn = (project: string, path: string): void => requireOwnWay(project, path, 'sent');

/** For whoever publishes a copy of what lies there. */
export function leadsOut(path: string): boolean {
  const project = openProject();
  return project !== null && outwardLink(project, path, folderWith('.git', project) ?? project) !== null;
}

function requireOwnWay(
  project: string,
  path: string,
  doing: 'written' | 'removed' | 'sent',
  isFreeInRepository = doing === 'written',
): void {
  const repository = isFreeInRepository ? folderWith('.git', project) : null;
  const link = outwardLink(project, path, repository ?? project);
  if (link === null) return;
  const around = repository === null ? 'project' : 'repository';
  throw new Error(
    `${portableRelative(project, link)} is a link that leads out of the ${around}, so nothing is ${doing} through it. Put the file or folder itself in its place.`,
  );
}

/** The first link on the way from the project to a place in it that leads out of a folder. */
function outwardLink(project: string, path: string, folder: string): string | null {
  if (!isBelow(project, path)) return null;
  const names = relative(project, resolve(path)).split(sep);
  if (names.some((name) => LINKED_BY_TOOLS.includes(name))) return null;
  const links = names.map((_, index) => join(project, ...names.slice(0, index + 1))).filter(isLink);
  if (links.length === 0) return null;
  const own = realpathSync(folder);
  return links.find((one) => !isWithin(own, endOf(one))) ?? null;
}

function isLink(place: string): boolean {
  try {
    return lstatSync(place).isSymbolicLink();
  } catch {
    return false;
  }
}

/** Also of a link to what isn't there yet. */
function endOf(link: string): string {
  try {
    return realpathSync(link);
  } catch {
    return resolve(realpathSync(dirname(link)), readlinkSync(link));
  }
}
