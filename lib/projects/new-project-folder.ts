import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, rmdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { hasUnbuildableCharacter } from '../../common/project/project-directory.ts';
import { inTurn } from '../files/atomic-file.ts';
import { flushFolders, flushTree } from '../files/flush.ts';
import { rename, rm } from '../files/held-files.ts';
import { mergeScaffoldWithoutOverwriting } from '../platforms/create-library.ts';

/** When a folder counts as empty, and what is said of another one. */
interface Emptiness {
  besides: readonly string[];
  refusal: string;
}

const FOR_NEW_PROJECT: Emptiness = {
  besides: ['.git', '.DS_Store', 'Thumbs.db', '.gitkeep'],
  refusal: 'Directory is not empty. Please choose an empty directory for a new project.',
};
/** In the project's own folder, so that the finished files only have to be renamed. */
const STAGING = ['.corvalen', 'new-project'] as const;

/** Folders in which a project is being made. */
const underway = new Set<string>();

/**
 * The folder of a project in the making. Everything is written to a staging folder first: an attempt that fails, or
 * ends with the application, leaves no half of a project and can be repeated.
 */
export class NewProjectFolder {
  readonly directory: string;
  readonly staging: string;
  private readonly isNew: boolean;

  private constructor(directory: string) {
    this.isNew = !existsSync(directory);
    this.directory = directory;
    this.staging = join(directory, ...STAGING);
  }

  static async open(directory: string, { besides, refusal } = FOR_NEW_PROJECT): Promise<NewProjectFolder> {
    if (hasUnbuildableCharacter(directory)) {
      throw new Error(
        `A component library can't be built in ${directory}: choose a folder whose path is free of #, %, [ and ].`,
      );
    }
    if (underway.has(directory)) throw new Error(refusal);
    underway.add(directory);
    try {
      if ((await stat(directory).catch(() => null))?.isFile()) {
        throw new Error(`${directory} is a file. Choose another folder, or another name for the project.`);
      }
      if (!(await isEmpty(directory, besides))) throw new Error(refusal);
      const folder = new NewProjectFolder(directory);
      await rm(folder.staging, { recursive: true, force: true });
      await mkdir(folder.staging, { recursive: true });
      return folder;
    } catch (error) {
      underway.delete(directory);
      throw error;
    }
  }

  /** Quitting waits for such work, which can so remove what it leaves unfinished. */
  make<Result>(work: () => Promise<Result>): Promise<Result> {
    return inTurn(dirname(this.staging), work);
  }

  /** Puts the finished project into its place. What has appeared there meanwhile stays as it is. */
  async finish(): Promise<void> {
    // Its packages can be installed again.
    await flushTree(this.staging, ['node_modules']);
    const [from, to] = [this.staging, this.directory].map((folder) => join(folder, 'platforms')) as [string, string];
    // First, since on Windows it can't be moved while a virus scanner still reads the new packages.
    const copy = () => cp(from, to, { recursive: true, force: false, verbatimSymlinks: true });
    if (existsSync(from)) await rename(from, to).catch(copy);
    await mergeScaffoldWithoutOverwriting(this.staging, this.directory);
    await flushFolders([dirname(this.directory), this.directory]);
    await this.discard();
  }

  /** Removes what isn't finished. */
  async discard(): Promise<void> {
    await rm(this.staging, { recursive: true, force: true }).catch(() => {});
    // A folder that isn't empty stays.
    await rmdir(dirname(this.staging)).catch(() => {});
    if (this.isNew) await rmdir(this.directory).catch(() => {});
    underway.delete(this.directory);
  }
}

/** True, too, when there is no such folder yet. */
async function isEmpty(directory: string, besides: readonly string[]): Promise<boolean> {
  const entries = await readdir(directory).catch(() => []);
  const others = entries.filter((name) => !besides.includes(name));
  if (others.length === 0) return true;
  const [own, leftBehind] = STAGING;
  if (others.some((name) => name !== own)) return false;
  return (await readdir(join(directory, own)).catch(() => [])).every((name) => name === leftBehind);
}
