/**
 * Whose programs run: a project's folder is known, or it isn't. Storybook, Vite, Style Dictionary and npm run whatever a
 * folder holds, so one that was neither made here nor opened before waits for the user's word.
 */
import { readFileSync, realpathSync } from 'node:fs';
import { join } from 'node:path';
import { PROGRAMS_WAIT } from '../../common/project/project-commands.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { parseJson } from '../files/json-file.ts';
import { heedLinksOf } from '../files/outward-links.ts';
import { isWithin } from '../files/portable-path.ts';
import { runAfterQuit } from '../process/quitting.ts';
import { guardStartsWith } from '../process/run-process.ts';
import { recentFolders } from '../settings/recent-projects.ts';
import { readSettings, SETTINGS_FILE, userFolder } from '../settings/settings-store.ts';
import { foldersWithFilesOfAgent } from './agent-files.ts';
import { type Approval, approvedIn, approvedInSync, foldersWithApprovals, keepApprovals } from './approvals.ts';

export const RUNS: Approval = { programs: 'run' };
/** The user has only looked so far. They are asked again when they wish. */
export const WAITS: Approval = { programs: 'wait' };

/** False where nobody brings folders from elsewhere, as in a build of the cloud. */
let areHeeded = false;
/** What is being made here, where it isn't yet in its place. */
const inTheMaking = new Set<string>();

/**
 * From now on a folder has to be known. All that this machine has worked in before this was asked is, which the studio's
 * own folder stands for in the record.
 */
export async function heedFolders(): Promise<void> {
  if ((await approvedIn(userFolder())).length === 0) {
    const former = [
      ...recentFolders(await readSettings()),
      ...(await foldersWithApprovals()),
      ...(await foldersWithFilesOfAgent()),
    ];
    for (const folder of new Set([...former, userFolder()])) await knowFolder(folder);
  }
  areHeeded = true;
  heedLinksOf(openProject);
  // Without a window nobody could be asked.
  runAfterQuit(() => {
    areHeeded = false;
  });
  // Whoever starts a program asks first. One that forgets to ask starts nothing.
  guardStartsWith((folder) => (isHeldBack(folder) ? PROGRAMS_WAIT : null));
}

/** For a project that was made here. */
export const knowFolder = (projectRoot: string): Promise<void> => keepApprovals(projectRoot, [RUNS]);
export const knowWhileMaking = (folder: string): void => void inTheMaking.add(folder);

/** Whether the folder's programs have to be asked about at all. */
export const isHeeded = (projectRoot: string): boolean => areHeeded && !inTheMaking.has(projectRoot);

/** Whether a place belongs to the open project, and its programs wait. At once: a child is about to start. */
export function isHeldBack(place: string): boolean {
  if (!areHeeded) return false;
  const project = openProject();
  return (
    project !== null && lies(place, project) && !approvedInSync(project).some(({ programs }) => programs === 'run')
  );
}

function openProject(): string | null {
  try {
    return filledText(fieldsOf(parseJson(readFileSync(join(userFolder(), SETTINGS_FILE), 'utf8'))).projectRoot);
  } catch {
    return null;
  }
}

/** Some tools name a folder by where its links lead. */
function lies(place: string, folder: string): boolean {
  if (isWithin(folder, place)) return true;
  try {
    return isWithin(realpathSync(folder), realpathSync(place));
  } catch {
    return false;
  }
}
