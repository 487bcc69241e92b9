/** What keeps the work of git through a power cut: by itself it leaves most of it to the system, which takes its time. */
import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { flushFiles, flushFolders } from '../../files/flush.ts';
import { runProcess } from '../../process/run-process.ts';
import { stateFiles } from './head-file.ts';
import { withSettings } from './project-commands.ts';

type Settings = Parameters<typeof withSettings>[1];

const FLUSHING: Settings = [
  ['core.fsync', 'all'],
  ['core.fsyncMethod', 'batch'],
];
/** Git before 2.36 knows nothing else. Later ones complain about it. */
const FLUSHING_BEFORE: Settings = [['core.fsyncObjectFiles', 'true']];

let settings: Promise<Settings> | undefined;

/** The environment in which git writes out whatever it writes into its own folder. */
export async function writingOut(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  settings ??= runProcess('git', ['--version'], { env, timeout: 15_000 }).then(
    ({ stdout }) => {
      const [, minor] = / 2\.(\d+)/.exec(stdout) ?? [];
      return Number(minor) < 36 ? FLUSHING_BEFORE : FLUSHING;
    },
    () => {
      // It may be installed by the next time.
      settings = undefined;
      return [];
    },
  );
  return withSettings(env, await settings);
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
