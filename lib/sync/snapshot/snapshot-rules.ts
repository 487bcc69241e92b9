/** What belongs into a snapshot, for whoever makes one and for whoever is given one. */

/** Made anew on each machine, or this machine's own. */
const EXCLUDED_DIRECTORIES = [
  '.build',
  '.corvalen',
  '.turbo',
  '.vite',
  'coverage',
  'dist',
  'node_modules',
  'storybook-static',
];
const MAX_FILES = 5000;
export const MAX_FILE_SIZE = 10 * 1024 * 1024;
const MAX_TOTAL_SIZE = 100 * 1024 * 1024;

/** Secret files and what git ignores are left out besides. */
export function isExcluded(name: string, isFolder: boolean): boolean {
  // A worktree has a file of that name, which leads to a folder of one machine. Some disks take `.GIT` and `.git.` for
  // the same, and git runs what lies in there.
  return /^\.git[. ]*$/i.test(name) || (isFolder && EXCLUDED_DIRECTORIES.includes(name));
}

/** A project that can't be published until it has fewer or smaller files. */
export class SnapshotLimitError extends Error {
  override readonly name = 'SnapshotLimitError';
}

/** Fails for more than a snapshot has room for, and names where most of it lies. */
export function requireRoom(files: Readonly<Record<string, { size: number }>>): void {
  const take = snapshotLimits();
  try {
    for (const [path, { size }] of Object.entries(files)) take(path, size);
  } catch (error) {
    const paths = Object.keys(files);
    const weigh = paths.length > MAX_FILES ? () => 1 : (path: string) => files[path]?.size ?? 0;
    const folder = heaviestFolder(paths, weigh);
    const place = folder === '' ? '' : ` Most of it lies in ${folder}.`;
    throw new SnapshotLimitError(
      `${(error as Error).message}${place} Name what new copies can do without in a .gitignore.`,
    );
  }
}

/** The innermost one that holds more than half of all; empty where no single one does. */
function heaviestFolder(paths: readonly string[], weigh: (path: string) => number): string {
  const weightOf = (own: readonly string[]) => own.reduce((sum, path) => sum + weigh(path), 0);
  const half = weightOf(paths) / 2;
  let folder = '';
  for (let own = paths; ; ) {
    const below = Map.groupBy(
      own.filter((path) => path.indexOf('/', folder.length) !== -1),
      (path) => path.slice(0, path.indexOf('/', folder.length) + 1),
    );
    const heavy = [...below].find(([, inside]) => weightOf(inside) > half);
    if (!heavy) return folder.slice(0, -1);
    [folder, own] = heavy;
  }
}

/** Hears of the files one after the other and fails at the first that a snapshot has no room for. */
export function snapshotLimits(): (path: string, size: number) => void {
  let files = 0;
  let total = 0;
  return (path, size) => {
    if (size > MAX_FILE_SIZE) throw new Error(`${path} exceeds the 10 MB cloud checkout file limit.`);
    total += size;
    if (total > MAX_TOTAL_SIZE) throw new Error('The project exceeds the 100 MB cloud checkout source limit.');
    if (files === MAX_FILES) throw new Error('The project exceeds the 5,000-file cloud checkout limit.');
    files += 1;
  };
}
