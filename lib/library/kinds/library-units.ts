/** What a library needs around its components, as units: one for each entry of its folder and one for `platform.yml`. */
import { basename, dirname, join } from 'node:path';
import { parse } from 'yaml';
import {
  LIBRARY_PREFIX,
  PACKAGE_FILE_UNIT,
  PLATFORM_FILE,
  PLATFORM_FILE_UNIT,
  SOURCES_UNIT,
} from '../../../common/sync/unit-names.ts';
import { yamlMistake } from '../../../common/text/yaml-mistake.ts';
import { mergeBarrels, withAbsentExports } from '../../components/barrel-merge.ts';
import { publicBarrelPath } from '../../components/library-barrel.ts';
import { isWithin } from '../../files/portable-path.ts';
import type { FolderRules } from '../ignored-files.ts';
import { entriesOf, type Reading } from '../unit-content.ts';
import type { UnitKind } from '../unit-files.ts';
import { foldersBetween, manifestKeyPath } from '../unit-paths.ts';
import { holdsFiles, LeftOutError, type UnitPlace } from '../unit-place.ts';
import { joinPackageFiles } from './package-records.ts';

export interface LibraryPlaces {
  /** Holds `platform.yml`. */
  platformRoot: string;
  dsLibDir: string;
  /** What others than this library's units keep in step. */
  excludeDirs: string[];
  /** The project's own files, which a library at the project's root would sweep up. */
  projectOwned: string[];
  onDependenciesChanged(libraryDir: string): void;
}

/** Installed and built anew on each machine, or kept by the system itself. */
const BUILT_IN_EXCLUDES = new Set(
  'node_modules dist dist-ssr build storybook-static coverage .vite .cache .turbo .parcel-cache .git .DS_Store Thumbs.db desktop.ini .corvalen .visual-baselines'.split(
    ' ',
  ),
);
const EXCLUDED_NAME = /(?:\.log|\.local|\.tmp|~)$/;
const DEPENDENCY_FILES = ['package.json', 'package-lock.json', 'npm-shrinkwrap.json'];

export function libraryUnits(places: LibraryPlaces, rules: FolderRules): UnitKind {
  const { platformRoot, dsLibDir, excludeDirs, onDependenciesChanged } = places;
  const isSeparable = !excludeDirs.some((folder) => isWithin(folder, dsLibDir));
  const projectOwned = places.projectOwned.filter((path) => !isWithin(path, dsLibDir));

  const isOthers = (folder: string, path: string) =>
    excludeDirs.some((other) => isWithin(other, path)) ||
    (folder === dsLibDir && projectOwned.some((owned) => isWithin(owned, path)));

  const locate = (name: string): { folder: string; entry: string } | null => {
    if (!isSeparable || !name.startsWith(LIBRARY_PREFIX)) return null;
    if (name === PLATFORM_FILE_UNIT) return { folder: platformRoot, entry: PLATFORM_FILE };
    const entry = name.slice(LIBRARY_PREFIX.length);
    return entry === '' || /[/\\]/.test(entry) || entry === '.' || entry === '..' ? null : { folder: dsLibDir, entry };
  };

  const place = (name: string): UnitPlace | null => {
    const located = locate(name);
    if (!located) return null;
    const { folder, entry } = located;
    return {
      ...entryPlace(name, folder, entry, rules, (path) => isOthers(folder, path)),
      ...(name === PLATFORM_FILE_UNIT && {
        refuse: (version) => requireReadable(name, String(version[PLATFORM_FILE] ?? '')),
      }),
      ...(name === PACKAGE_FILE_UNIT && { merge: (_, sides) => joinPackageFiles(sides) }),
      ...(name === SOURCES_UNIT && exportsOf(dsLibDir, (path) => isOthers(dsLibDir, path))),
      ...(folder === dsLibDir && {
        onWritten: (before: Reading, after: Reading) => {
          const hasChanged = (file: string) => before.get(file)?.sha !== after.get(file)?.sha;
          if (DEPENDENCY_FILES.some(hasChanged)) onDependenciesChanged(dsLibDir);
        },
      }),
    };
  };

  return {
    list: () => {
      const entries = isSeparable ? entriesOf(dsLibDir).map((entry) => LIBRARY_PREFIX + entry.name) : [];
      return [...entries, PLATFORM_FILE_UNIT].filter((name) => holdsFiles(place(name)));
    },
    place,
  };
}

/** One entry of a folder, with all that lies in it. The keys begin with the entry's name. */
export function entryPlace(
  name: string,
  folder: string,
  entry: string,
  rules: FolderRules,
  isOthers: (path: string) => boolean = () => false,
): UnitPlace {
  const isExcludedName = (path: string) => BUILT_IN_EXCLUDES.has(basename(path)) || EXCLUDED_NAME.test(basename(path));
  return {
    name,
    folder,
    keys: () => rules.keysBelow(folder, { entry, isOthers: (path) => isExcludedName(path) || isOthers(path) }),
    pathFor: (key) => {
      const path = manifestKeyPath(folder, key);
      if (path === null || key.split('/')[0] !== entry) {
        throw new LeftOutError(`Refusing library file outside its unit: ${name} → ${key}`);
      }
      if (isOthers(path)) {
        throw new LeftOutError(`Refusing library file owned by another channel: ${name} → ${key}`);
      }
      return foldersBetween(folder, path).some(isExcludedName) || !rules.reaches(folder, key) ? null : path;
    },
    isDropped: () => true,
    isLoose: true,
    ownsFolder: false,
    staysWithLibrary: true,
  };
}

/** The library's file of exports names what lies elsewhere, and has rules of its own. */
function exportsOf(dsLibDir: string, isOthers: (path: string) => boolean): Pick<UnitPlace, 'merge' | 'withDeleted'> {
  const barrelAt = (key: string) => {
    const barrel = publicBarrelPath(dsLibDir);
    return join(dsLibDir, key) === barrel ? barrel : null;
  };
  return {
    merge: (key, { base, ours, theirs, prefers }) => {
      const barrel = barrelAt(key);
      return barrel && mergeBarrels(base, ours, theirs, (module) => isModule(join(dirname(barrel), module)), prefers);
    },
    withDeleted: (key, { ours, theirs }, isComing) => {
      const barrel = barrelAt(key);
      // An export that went with its component was not removed on purpose. The library's own modules are deleted for all.
      const isKept = (path: string) => (isComing ? !isComing(path) : isModule(path) || !isOthers(path));
      return barrel && withAbsentExports(ours, theirs, (module) => isKept(join(dirname(barrel), module)));
    },
  };
}

function isModule(path: string): boolean {
  const name = basename(path);
  return entriesOf(dirname(path)).some((entry) => entry.name === name || entry.name.startsWith(`${name}.`));
}

/** The file says where the library's files belong: with a broken one they would land elsewhere. */
function requireReadable(name: string, text: string | null | undefined): void {
  try {
    if (text) parse(text, { logLevel: 'error' });
  } catch (error) {
    throw new LeftOutError(`${name} was not written: the cloud's version has ${yamlMistake(text ?? '', error)}`);
  }
}
