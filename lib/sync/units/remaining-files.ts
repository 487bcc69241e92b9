/** The files of a unit that don't travel, or that were damaged on their way, in sentences for the user. */
import type { ComponentSyncResult, Manifest } from '../../../common/sync/components.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { damagedFiles } from './damaged-files.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { UnitState } from './unit-decision.ts';

/** What is wrong with a file that stays behind, and the way out. */
const CAUSES = {
  size: ['is larger than 10 MB', 'Make it smaller.'],
  name: ['has a name that is too long', 'Give it a shorter one.'],
  place: ['is a link or ignored by git', 'Delete it to remove it for all.'],
} as const;

/**
 * Both lists are present in the answer, empty when there is nothing to tell.
 */
export function remainingFiles(
  { platform, library, projectRoot }: PlatformCopy,
  unit: UnitState,
): Required<Pick<ComponentSyncResult, 'damaged' | 'leftBehind'>> {
  const { name, found, stays, base } = unit;
  const { leftBehind = [] } = found;
  const damaged = damagedFiles(unit).map((key) => ({
    name,
    platform,
    message: `${key} is damaged, since an older version of Corvalen took it for text. Whoever has the original adds it again, in an up-to-date one.`,
  }));
  const isTold = (key: string) => leftBehind.some((file) => file.key === key);
  // A key that `leftBehind` already explains is dropped, or the user would read two messages about
  // one file. Without a `base.here`, `stays` is checked against itself, so that test lets every
  // key through.
  const others = Object.keys(stays).filter((key) => !isTold(key) && Object.hasOwn(base?.here ?? stays, key));
  // These keys come without a cause of their own, so all get `place`; `as const` keeps it a
  // literal that can index `CAUSES`.
  const hidden = library.files.inUse(name, others).map((key) => ({ key, cause: 'place' as const }));
  const told = [...leftBehind, ...hidden].map(({ key, cause }) => {
    const [fault, remedy] = CAUSES[cause];
    const path = library.files.pathOf(name, key);
    // For a `size` cause with the key in `stays`, this reads "a.png is larger than 10 MB, so your
    // team keeps the last version that it got. Make it smaller." A null path leaves `file` out
    // altogether.
    return {
      name,
      platform,
      message: `${key} ${fault}, so ${teamsVersion(key, stays)}. ${remedy}`,
      ...(path !== null && { file: portableRelative(projectRoot, path) }),
    };
  });
  return { damaged, leftBehind: told };
}

const teamsVersion = (key: string, stays: Manifest) =>
  Object.hasOwn(stays, key) ? 'your team keeps the last version that it got' : 'your team doesn’t get it';
