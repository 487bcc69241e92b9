import { basename } from 'node:path';
import { isFlatComponentLayout } from '../../../common/components/component-file-names.ts';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { FILES_BESIDE_UNIT } from '../../../common/sync/unit-names.ts';
import { matchComponentFile } from '../../components/component-paths.ts';
import type { FolderRules } from '../ignored-files.ts';
import type { UnitKind } from '../unit-files.ts';
import { manifestKeyPath } from '../unit-paths.ts';
import { holdsFiles, LeftOutError, type UnitPlace } from '../unit-place.ts';

/**
 * What lies among a library's components and in no component's folder, as one unit: components import such files. Folders
 * among them travel under names of their own, unless the components share theirs.
 */
export function filesBeside(componentsDir: string, conventions: PlatformConventions, rules: FolderRules): UnitKind {
  const isFlat = isFlatComponentLayout(conventions);
  const isBeside = (key: string) => (isFlat ? matchComponentFile(conventions, key) === null : !key.includes('/'));
  const unit: UnitPlace = {
    name: FILES_BESIDE_UNIT,
    folder: componentsDir,
    keys: () => (isFlat ? rules.keysBelow(componentsDir).filter(isBeside) : rules.filesIn(componentsDir)),
    pathFor: (key) => {
      const path = manifestKeyPath(componentsDir, key);
      if (path === null || !isBeside(key) || basename(key).startsWith('.')) {
        throw new LeftOutError(`Refusing a file that doesn’t lie beside the components: ${key}`);
      }
      return rules.reaches(componentsDir, key) ? path : null;
    },
    isDropped: () => true,
    isLoose: true,
    ownsFolder: false,
    staysWithLibrary: true,
  };
  return {
    list: () => (holdsFiles(unit) ? [unit.name] : []),
    place: (name) => (name === unit.name ? unit : null),
  };
}
