/** The components and recipes of one platform's library, as units. */
import { basename, dirname, join } from 'node:path';
import { isFlatComponentLayout } from '../../../common/components/component-file-names.ts';
import { namesMatch } from '../../../common/components/component-names.ts';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { componentLocation, RECIPE_PREFIX } from '../../../common/sync/unit-names.ts';
import { flatComponentFiles, listComponentNames } from '../../components/component-listing.ts';
import { componentDirFor } from '../../components/component-paths.ts';
import { mergeRecords, RECORD_FILE } from '../../layout/conformance-record.ts';
import { ComponentIgnore, type IgnoreChain } from './ignored-files.ts';
import { entriesOf, type Reading } from './unit-content.ts';
import { manifestKeyPath } from './unit-paths.ts';
import {
  type Keeping,
  keepUnit,
  type Landing,
  type LandingOptions,
  LeftOutError,
  landUnit,
  readTexts,
  readUnit,
  removeUnit,
  requireWritable,
  spelling,
  type UnitPlace,
} from './unit-place.ts';

/** What a sync, a checkout or a build does with the units of one library. Their names tell the kinds apart. */
export interface SyncUnitFiles {
  /** The units on the disk: components first, then recipes, then what the library needs around them. */
  list(): string[];
  /** What a unit holds, by the SHAs of its files. Fails with a `LeftOutError` for one that can't travel. */
  look(name: string): Reading;
  /** Where a file of a unit lies here; null for one that isn't kept. */
  pathOf(name: string, key: string): string | null;
  /** The texts by the keys of their files, as they travel. */
  read(name: string): Record<string, string>;
  /** Fails with a `LeftOutError` when a version with these files can't be written here: before its texts are fetched. */
  check(name: string, keys: readonly string[]): void;
  /** Makes a unit the mirror of a version. A text that is null stays as it is. */
  write(name: string, version: Readonly<Record<string, string | null>>, options: UnitWrite): Promise<Landing>;
  remove(name: string, options: Omit<UnitWrite, 'expected'>): Promise<void>;
  /** Copies what a component or a recipe holds and the cloud doesn't, for others who are going to write over it. */
  keep(name: string, options: Keeping): Promise<void>;
  /** A text of a unit without what belongs to this machine only. */
  travelling(name: string, text: string): string;
  /** One file that this copy and the cloud have both changed; null for a conflict. `base` is what both began from. */
  merge(name: string, key: string, sides: MergedSides): string | null;
  /** `ours` with what `theirs` says of components that were deleted here only; null for a file that names none. */
  withDeleted(name: string, key: string, sides: Omit<MergedSides, 'base'>): string | null;
}

export interface MergedSides {
  base: string | null;
  ours: string;
  theirs: string;
}

export type UnitWrite = Omit<LandingOptions, 'projectRoot'>;

export interface LibraryFolders {
  /** The outermost folder whose `.gitignore` counts, and out of which nothing is written. */
  projectRoot: string;
  componentsDir: string;
  recipesDir: string;
  conventions: PlatformConventions;
}

export function fileComponents({
  projectRoot,
  componentsDir,
  recipesDir,
  conventions,
}: LibraryFolders): Omit<SyncUnitFiles, 'travelling'> {
  const isFlat = isFlatComponentLayout(conventions);
  const namesIn = (folder: string) => listComponentNames(conventions, listEntries(folder));
  let ignored = new ComponentIgnore(projectRoot);

  const folderOf = (base: string, dirName: string) => {
    try {
      return componentDirFor(conventions, base, dirName);
    } catch (error) {
      throw new LeftOutError((error as Error).message);
    }
  };

  const place = (name: string): UnitPlace => {
    const { dirName, isRecipe } = componentLocation(name);
    const folder = folderOf(isRecipe ? recipesDir : componentsDir, dirName);
    const requirePath = (key: string) => {
      const path = manifestKeyPath(folder, key);
      if (path !== null) return path;
      throw new LeftOutError(`Refusing component file outside its directory: ${name}/${key}`);
    };
    return {
      name,
      folder,
      keys: () => {
        const keys = isFlat ? flatKeys(folder, dirName) : nestedKeys(ignored, folder);
        // Some systems allow a backslash in a name, which on others leads elsewhere.
        keys.forEach(requirePath);
        return keys;
      },
      pathFor: (key) => {
        const path = requirePath(key);
        const isOwn = !isFlat || flatComponentFiles(conventions, [key], dirName).length > 0;
        return isOwn && ignored.reaches(folder, key) ? path : null;
      },
      // Versions from before subfolders travelled say nothing of them.
      isDropped: (key, version) => {
        const [top, ...deeper] = key.split('/');
        return deeper.length === 0 || version.some((kept) => kept.startsWith(`${top}/`));
      },
      ownsFolder: !isFlat,
    };
  };

  const flatKeys = (folder: string, dirName: string) => {
    const chain = ignored.chainFor(folder);
    const files = entriesOf(folder).filter((entry) => entry.isFile());
    const names = files.map((entry) => entry.name).filter((name) => !ignored.ignores(chain, join(folder, name), false));
    return flatComponentFiles(conventions, names, dirName);
  };

  /** "Button" and "button" are one folder on macOS and Windows, and each would remove the other's files. */
  const refuseOtherSpelling = ({ name, folder }: UnitPlace) => {
    const { dirName, isRecipe } = componentLocation(name);
    const others = isFlat
      ? namesIn(isRecipe ? recipesDir : componentsDir).filter((other) => namesMatch(other, dirName))
      : entriesOf(dirname(folder)).map((entry) => entry.name);
    const own = isFlat ? dirName : basename(folder);
    const other = others.find((found) => found !== own && (isFlat || spelling(found) === spelling(own)));
    if (other === undefined || others.includes(own)) return;
    throw new LeftOutError(
      `${name} was not written: this library already has "${other}", which is the same name on macOS and Windows. Rename one of them.`,
    );
  };

  const check = (name: string, keys: readonly string[]) => {
    const unit = place(name);
    requireWritable(unit, keys);
    refuseOtherSpelling(unit);
  };

  return {
    list: () => {
      ignored = new ComponentIgnore(projectRoot);
      return [...namesIn(componentsDir), ...namesIn(recipesDir).map((name) => RECIPE_PREFIX + name)];
    },
    look: (name) => readUnit(place(name)),
    pathOf: (name, key) => place(name).pathFor(key),
    read: (name) => readTexts(place(name)),
    check,
    write: async (name, version, options) => {
      check(name, Object.keys(version));
      return landUnit(place(name), version, { projectRoot, ...options });
    },
    remove: (name, options) => removeUnit(place(name), { projectRoot, ...options }),
    keep: (name, options) => keepUnit(place(name), options),
    withDeleted: () => null,
    merge: (_name, key, { ours, theirs }) => (basename(key) === RECORD_FILE ? mergeRecords(ours, theirs) : null),
  };
}

function nestedKeys(ignored: ComponentIgnore, folder: string): string[] {
  const keys: string[] = [];
  const walk = (below: string, prefix: string, chain: IgnoreChain) => {
    for (const entry of entriesOf(below)) {
      const path = join(below, entry.name);
      if (ignored.ignores(chain, path, entry.isDirectory())) continue;
      if (entry.isDirectory()) walk(path, `${prefix}${entry.name}/`, ignored.withNested(chain, path));
      else keys.push(prefix + entry.name);
    }
  };
  walk(folder, '', ignored.chainFor(folder));
  return keys.sort();
}

function listEntries(folder: string) {
  return entriesOf(folder).map((entry) => {
    const isDirectory = entry.isDirectory();
    const files = isDirectory ? entriesOf(join(folder, entry.name)).map(({ name }) => name) : [];
    return { name: entry.name, isDirectory, files };
  });
}
