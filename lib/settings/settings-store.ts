import { writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Settings } from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { updateFile } from '../files/atomic-file.ts';
import { isFolder } from '../files/folders.ts';
import { formatJson, parseJson, readJsonLeniently } from '../files/json-file.ts';

/** For files that are nobody else's business: the settings hold credentials. */
export const OWNER_ONLY = { mode: 0o600, folderMode: 0o700 };

export const SETTINGS_FILE = 'settings.json';

/** The folder of everything that Corvalen keeps for the user beside projects. */
export function userFolder(): string {
  return join(homedir(), '.loom-desk');
}

/** The whole record, read afresh. A missing, unreadable or broken file reads as an empty one. */
export async function readSettings(): Promise<Settings> {
  return fieldsOf(await readJsonLeniently(settingsFile()));
}

/** Replaces the patch's keys and keeps all others. A key given as undefined is removed. */
export async function writeSettings(patch: Partial<Settings>): Promise<void> {
  await updateSettings(() => patch);
}

/**
 * Writes what `change` makes of the stored record, with no other write in between; answers the new record.
 * For every change that depends on what is stored: a list, a map, an id made on first use.
 */
export async function updateSettings(
  change: (current: Settings) => Partial<Settings> | Promise<Partial<Settings>>,
): Promise<Settings> {
  let next: Settings = {};
  await updateFile(
    settingsFile(),
    async (text) => {
      const stored = (await readOrSetAside(text)) ?? {};
      next = { ...stored, ...(await change(stored)) };
      return formatJson(next);
    },
    OWNER_ONLY,
  );
  return next;
}

let tellOfCopy: (copy: string) => void = () => {};

/**
 * Puts an empty record in the place of a file that can't be parsed. `tell` hears where a copy of it lies, now and when
 * a later write finds another: people edit the file while the studio runs.
 */
export async function setAsideBrokenSettings(tell: (copy: string) => void): Promise<void> {
  tellOfCopy = tell;
  await updateFile(
    settingsFile(),
    async (text) => ((await readOrSetAside(text)) === null ? formatJson({}) : null),
    OWNER_ONLY,
  );
}

/** The folder of the open project, which is there. */
export async function getProjectRoot(): Promise<string> {
  const projectRoot = filledText((await readSettings()).projectRoot);
  if (!projectRoot) throw new Error('No project root configured. Open Settings to select your project directory.');
  // Writes make the folders that they miss: an empty project would take the place of one that was moved away.
  if (!(await isFolder(projectRoot))) {
    throw new Error(`There is no folder ${projectRoot} any more. Move it back, or open the project where it lies now.`);
  }
  return projectRoot;
}

export async function getApiKey(): Promise<string | null> {
  return filledText((await readSettings()).apiKey);
}

function settingsFile(): string {
  return join(userFolder(), SETTINGS_FILE);
}

/** Null for a broken file. It is about to be replaced: a copy keeps what it still holds, the user's keys among it. */
async function readOrSetAside(text: string | null): Promise<Settings | null> {
  if (text === null || text.trim() === '') return {};
  try {
    const stored = parseJson(text);
    if (isRecord(stored)) return stored;
  } catch {
    // Set aside below.
  }
  const copy = `${settingsFile()}.broken-${Date.now()}`;
  await writeFile(copy, text, { mode: OWNER_ONLY.mode });
  tellOfCopy(copy);
  return null;
}
