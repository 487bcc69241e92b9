/** The files that a sync replaces or removes here while no version in the cloud holds them. */
import { cp, lstat, mkdir, readdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { KeepSaved } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { flushTree } from '../files/flush.ts';
import { rename, rm } from '../files/held-files.ts';
import { requireOwn } from '../files/outward-links.ts';
import { portableRelative } from '../files/portable-path.ts';

const KEPT_MS = 30 * 24 * 60 * 60_000;

/** Keeps what is replaced. Each pass, checkout or resolution has one of its own, so that all of it lies together. */
export class ReplacedFiles {
  readonly #projectRoot: string;
  readonly #now: () => number;
  #opened: Promise<string> | undefined;
  #folder: string | null = null;

  constructor(projectRoot: string, now: () => number = Date.now) {
    this.#projectRoot = projectRoot;
    this.#now = now;
  }

  /** For the message that follows, as a path in the project. Null while nothing had to be copied. */
  get folder(): string | null {
    return this.#folder;
  }

  /** For a text that gives way in the cloud, under the name of its file. */
  async keepText(inProject: string, text: string): Promise<void> {
    this.#opened ??= this.#openFolder();
    const place = await freeName(join(await this.#opened, inProject));
    await mkdir(dirname(place), { recursive: true });
    await writeFile(place, text);
    await flushTree(place);
  }

  /** Belongs on the line above the replacement, which must not happen when this fails. A missing file needs none. */
  async keep(path: string): Promise<void> {
    if (!(await isThere(path))) return;
    const inProject = portableRelative(this.#projectRoot, path);
    if (inProject.startsWith('../')) throw new Error(`${path} lies outside the project and is not replaced.`);
    this.#opened ??= this.#openFolder();
    const place = await freeName(join(await this.#opened, inProject));
    await cp(path, place, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true });
    await flushTree(place);
  }

  /** For what somebody has saved in a file's place while that was replaced. It lies apart, and may still be written to. */
  readonly take: KeepSaved = async (path, saved) => {
    const inProject = portableRelative(this.#projectRoot, path);
    this.#opened ??= this.#openFolder();
    const place = await freeName(join(await this.#opened, inProject));
    await mkdir(dirname(place), { recursive: true });
    await rename(saved, place);
    await flushTree(place);
  };

  async #openFolder(): Promise<string> {
    const all = join(this.#projectRoot, '.corvalen', 'replaced');
    // Folders beside the project may have such names as well.
    requireOwn(this.#projectRoot, all);
    await mkdir(all, { recursive: true });
    await removeOlder(all, folderName(this.#now() - KEPT_MS));
    const name = folderName(this.#now());
    for (let count = 1; ; count++) {
      const folder = join(all, count === 1 ? name : `${name}-${count}`);
      const isOurs = await mkdir(folder).then(() => true, passOver('EEXIST'));
      if (!isOurs) continue;
      this.#folder = portableRelative(this.#projectRoot, folder);
      return folder;
    }
  }
}

async function removeOlder(all: string, oldest: string): Promise<void> {
  const outdated = (await readdir(all)).filter((name) => /^\d{4}-/.test(name) && name < oldest);
  const removals = outdated.map((name) => rm(join(all, name), { recursive: true, force: true }));
  for (const { reason } of (await Promise.allSettled(removals)).filter((removal) => removal.status === 'rejected')) {
    console.warn(`[sync] an old folder was not removed: ${reason}`);
  }
}

/** The names of all systems' folders can hold it, and sort by time. */
function folderName(millis: number): string {
  return new Date(millis).toISOString().slice(0, 19).replaceAll(':', '-');
}

/** What is replaced a second time, as by a pass that had to begin again, lies beside the first. */
async function freeName(path: string): Promise<string> {
  let free = path;
  while (await isThere(free)) free += '~';
  return free;
}

async function isThere(path: string): Promise<boolean> {
  return (await lstat(path).catch(passOver('ENOENT', 'ENOTDIR'))) !== undefined;
}
