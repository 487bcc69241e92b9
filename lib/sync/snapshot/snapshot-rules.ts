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
