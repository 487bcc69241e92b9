/*
 * Decides at start-up whether this copy can update itself, and keeps the updater for the rest of
 * the process. setUpUpdater has to finish first, since the other functions read the two variables
 * that it fills; until then they answer null or do nothing. When a packaged copy can't update
 * itself, the reason goes to updater.log.
 */
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { DesktopShell } from '../../common/desktop/desktop-shell.ts';
import type { UpdateSource } from '../../common/desktop/updates.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { closeAtQuit, runAfterQuit } from '../process/quitting.ts';
import { Installation } from './installation.ts';
import type { FeedSettings } from './release-feed.ts';
import { Updater } from './updater.ts';

/** After the main window has appeared, so that the check delays nothing. */
const START_UP_CHECK_MS = 5000;

/**
 * Stays null in a checkout, without an installation or feed, and where the folder can't be
 * written.
 */
let updater: Updater | null = null;
/**
 * Also set when there is no updater but an administrator updates the folder, so the two can
 * differ.
 */
let source: UpdateSource = null;

/** A checkout has no updater. */
export async function setUpUpdater({ isPackaged, version, folders }: DesktopShell, root: string): Promise<void> {
  if (!isPackaged) return;
  const log = writeLog(folders.logs);
  const installation = Installation.around(root);
  const feed = await releaseFeed(root);
  if (!installation || !feed) return log('This copy was not installed from a release and is not updated');
  if (!installation.isWritable) {
    source = { by: 'administrator', folder: installation.root };
    return log(`${installation.root} can't be changed by this user and is updated by its administrator`);
  }
  source = { by: 'itself', folder: installation.root };
  // Not awaited: set-up goes on meanwhile, and a failure is only logged.
  installation.tidy().catch((error: Error) => log(`What earlier updates left stays: ${error.message}`));
  const updates = new Updater({ version, installation, log, feed });
  closeAtQuit(() => updates.install());
  runAfterQuit(() => updates.restart());
  updater = updates;
}

export function applicationUpdater(): Updater | null {
  return updater;
}

export function updateSource(): UpdateSource {
  return source;
}

/** The answer of a failed check reaches the window as an event. */
export function checkForUpdatesNow(): void {
  // Without an updater the whole chain is skipped. The empty catch keeps a failed check from
  // becoming an unhandled rejection.
  updater?.check().catch(() => {});
}

export function checkForUpdatesOnStartup(): void {
  // unref lets the process end without waiting for the timer.
  if (updater) setTimeout(checkForUpdatesNow, START_UP_CHECK_MS).unref();
}

/** Written when the release was made, with where its successors are to be found. */
async function releaseFeed(root: string): Promise<FeedSettings | null> {
  const release = await readJsonLeniently(join(root, 'release.json'));
  // Both strings are needed; if either is missing, set-up ends without an updater.
  if (!isRecord(release) || typeof release.feed !== 'string' || typeof release.publicKey !== 'string') return null;
  return { address: release.feed, publicKey: release.publicKey };
}

function writeLog(folder: string): (line: string) => void {
  return (line) => {
    try {
      mkdirSync(folder, { recursive: true });
      appendFileSync(join(folder, 'updater.log'), `${new Date().toISOString()} [info] (updater) ${line}\n`);
    } catch {
      // An update doesn't depend on its log.
    }
  };
}
