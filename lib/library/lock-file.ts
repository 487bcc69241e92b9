import { join } from 'node:path';
import { LIBRARY_PREFIX, PACKAGE_FILE_UNIT } from '../../common/sync/unit-names.ts';
import { isFile } from '../process/search-path.ts';
import { execNpm, NPM_GRACE_MS, QUIETLY } from '../process/spawn-utils.ts';

/** As npm names them. */
const LOCK_FILES = ['package-lock.json', 'npm-shrinkwrap.json'];
const MOST_MS = 60_000;

export const isLockFile = (key: string): boolean => LOCK_FILES.includes(key);
export const isLockUnit = (name: string): boolean => LOCK_FILES.some((file) => name === LIBRARY_PREFIX + file);
export const isDependencyUnit = (name: string): boolean => isLockUnit(name) || name === PACKAGE_FILE_UNIT;

/**
 * Has npm write a library's lock file anew after its `package.json` was joined: two of them can't be. Answers whether it
 * fits by now, which nobody knows without the registry.
 */
export async function renewLock(libraryDir: string): Promise<boolean> {
  if (!LOCK_FILES.some((file) => isFile(join(libraryDir, file)))) return true;
  const quietly = ['--no-audit', '--no-fund', '--fetch-retries=1'];
  const options = { cwd: libraryDir, env: { ...process.env, ...QUIETLY }, timeout: MOST_MS, grace: NPM_GRACE_MS };
  return execNpm(['install', '--package-lock-only', ...quietly], options).then(
    () => true,
    (error) => {
      console.warn(`[sync] the lock file in ${libraryDir} could not be renewed`, error);
      return false;
    },
  );
}
