/** What keeps the work of git through a power cut: by itself it leaves most of it to the system, which takes its time. */
import { existsSync, statSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { flushFiles, flushFolders } from '../../files/flush.ts';
import { runProcess } from '../../process/run-process.ts';
import { stateFiles } from './head-file.ts';
import { type Place, withSettings } from './project-commands.ts';

/** By the numbers of ext4 and XFS. They write out whatever came before a file that is flushed; others, as Btrfs, don't. */
const IN_ORDER = [0xef53, 0x58465342];

/** Whether this git is older than 2.36; undefined while there is none. */
let isOld: Promise<boolean | undefined> | undefined;

/** The environment in which git writes out whatever it writes into its own folder. */
export async function writingOut({ folder, env }: Place): Promise<NodeJS.ProcessEnv> {
  isOld ??= runProcess('git', ['--version'], { env, timeout: 15_000 }).then(
    ({ stdout }) => Number(/ 2\.(\d+)/.exec(stdout)?.[1]) < 36,
    () => {
      // It may be installed by the next time.
      isOld = undefined;
      return undefined;
    },
  );
  // An old git knows nothing else, and later ones complain about it.
  if (await isOld) return withSettings(env, [['core.fsyncObjectFiles', 'true']]);
  return withSettings(env, [
    ['core.fsync', 'all'],
    // One flush for all files of a command takes a fraction of the time.
    ['core.fsyncMethod', (await writesInOrder(folder)) ? 'batch' : 'fsync'],
  ]);
}

async function writesInOrder(folder: string): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  return statfs(folder).then(
    ({ type }) => IN_ORDER.includes(type),
    () => false,
  );
}

/**
 * Writes out what git leaves to the system all the same: the names of its files, its list of stashed changes, and the files
 * that it has put into the project, given by their paths in the repository.
 */
export async function writeOut(folder: string, top = folder, paths: Iterable<string> = []): Promise<void> {
  const files = [...stateFiles(folder), ...[...paths].map((path) => join(top, path))];
  await flushFiles(files.filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile()));
  await flushFolders(files.map(dirname).filter(existsSync));
}
