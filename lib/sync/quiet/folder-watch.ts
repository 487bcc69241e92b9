/** Hears of changes in a project's folder, so that nobody has to walk through it to learn that there are none. */
import { type FSWatcher, watch } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { inParallel } from '../../../common/values/in-parallel.ts';
import { FolderRules, type IgnoreChain } from '../../library/ignored-files.ts';
import { closeAtQuit } from '../../process/quitting.ts';
import { isExcluded } from '../snapshot/snapshot-rules.ts';

/** The system has a limit for all programs together. */
const MAX_FOLDERS = 10_000;
const FOLDERS_AT_ONCE = 4;

export class FolderWatch {
  readonly #root: string;
  readonly #watchers = new Map<string, FSWatcher>();
  readonly #isClosed: () => void;
  #changes = 0;
  /** There may be folders that nobody watches. */
  #isIncomplete = true;
  #isDeaf = false;

  constructor(root: string) {
    this.#root = root;
    this.#isClosed = closeAtQuit(() => this.close());
  }

  /** The same number for as long as nothing changes; null where changes can't be heard. */
  async changes(): Promise<number | null> {
    if (this.#isIncomplete && !this.#isDeaf) {
      this.#isIncomplete = false;
      await this.#watchAll().catch(() => this.#giveUp());
    }
    return this.#isDeaf ? null : this.#changes;
  }

  close(): void {
    this.#isClosed();
    this.#giveUp();
  }

  #giveUp(): void {
    this.#isDeaf = true;
    for (const watcher of this.#watchers.values()) watcher.close();
    this.#watchers.clear();
  }

  async #watchAll(): Promise<void> {
    // Linux watches single folders, and Node.js would watch each file to make up for it.
    if (process.platform !== 'linux') {
      this.#watch(this.#root, true);
      return;
    }
    const ignored = new FolderRules(this.#root);
    const walk = async (folder: string, chain: IgnoreChain): Promise<void> => {
      // First, or what is made in between would be missed.
      this.#watch(folder);
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
      const below = entries.filter((entry) => entry.isDirectory() && !isExcluded(entry.name, true));
      const meant = below.map(({ name }) => join(folder, name)).filter((path) => !ignored.ignores(chain, path, true));
      await inParallel(FOLDERS_AT_ONCE, meant, (path) => walk(path, ignored.withNested(chain, path)));
    };
    await walk(this.#root, ignored.chainFor(this.#root));
  }

  #watch(folder: string, recursive = false): void {
    if (this.#isDeaf || this.#watchers.has(folder)) return;
    if (this.#watchers.size === MAX_FOLDERS) throw new Error('There are too many folders to watch.');
    const watcher = watch(folder, { recursive, persistent: false }, (event, name) => {
      if (name?.split(sep).some((part) => isExcluded(part, true))) return;
      this.#changes += 1;
      if (event !== 'rename') return;
      this.#isIncomplete = true;
      // A folder that has moved is heard under its old name.
      const path = name && join(folder, name);
      if (path) this.#forget(path);
    });
    watcher.on('error', () => this.#giveUp());
    this.#watchers.set(folder, watcher);
  }

  #forget(folder: string): void {
    if (!this.#watchers.has(folder)) return;
    for (const [path, watcher] of this.#watchers) {
      if (path !== folder && !path.startsWith(folder + sep)) continue;
      watcher.close();
      this.#watchers.delete(path);
    }
  }
}
