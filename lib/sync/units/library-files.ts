/**
 * What a library needs around its components, as units: one for each entry of its folder and one for `platform.yml`. One
 * platform of a project carries the project's documents as well.
 */
import { basename, dirname, join } from 'node:path';
import { parse } from 'yaml';
import {
  isInfrastructureSyncName,
  LIBRARY_PREFIX,
  PLATFORM_FILE,
  PLATFORM_FILE_UNIT,
  PROJECT_DOCS,
  PROJECT_PREFIX,
} from '../../../common/sync/unit-names.ts';
import { inLineEndsOf, withLineFeeds } from '../../../common/text/line-ends.ts';
import { yamlMistake } from '../../../common/text/yaml-mistake.ts';
import { mergeBarrels, withAbsentExports } from '../../components/barrel-merge.ts';
import { publicBarrelPath } from '../../components/library-barrel.ts';
import { isWithin } from '../../files/portable-path.ts';
import { withManagedSectionOf, withoutManagedSection } from '../../guidance/managed-sections.ts';
import type { SyncUnitFiles } from './component-files.ts';
import { ComponentIgnore, type IgnoreChain } from './ignored-files.ts';
import { entriesOf } from './unit-content.ts';
import { foldersBetween, manifestKeyPath } from './unit-paths.ts';
import { LeftOutError, landUnit, readTexts, readUnit, requireWritable, type UnitPlace } from './unit-place.ts';

export interface LibraryPlaces {
  projectRoot: string;
  /** Holds `platform.yml`. */
  platformRoot: string;
  /**
   * The top entries of this folder become the library's units, and every key of such a unit is
   * relative to it.
   */
  dsLibDir: string;
  /** What others than this library's units keep in step. */
  excludeDirs: string[];
  /** The project's own files, which a library at the project's root would sweep up. */
  projectOwned: string[];
  /**
   * Where this is false, the documents' names have no place here: they aren't listed, read as
   * empty, and count as written without a file being touched.
   */
  includeProjectDocs: boolean;
  /**
   * Called after a landing that altered a dependency file's hash, so a version that brings the
   * same content doesn't trigger it.
   */
  onDependenciesChanged(libraryDir: string): void;
}

/** Installed and built anew on each machine, or kept by the system itself. */
const BUILT_IN_EXCLUDES = new Set(
  'node_modules dist dist-ssr build storybook-static coverage .vite .cache .turbo .parcel-cache .git .DS_Store Thumbs.db desktop.ini .corvalen'.split(
    ' ',
  ),
);
/**
 * Looks at the end of a name alone: `debug.log` and `notes.md~` are left out, while `catalog`
 * stays for want of the dot.
 */
const EXCLUDED_NAME = /(?:\.log|\.local|\.tmp|~)$/;
const DEPENDENCY_FILES = ['package.json', 'package-lock.json', 'npm-shrinkwrap.json'];

/** Answers all other names by the units that it is given. */
export function withLibraryFiles(components: Omit<SyncUnitFiles, 'travelling'>, places: LibraryPlaces): SyncUnitFiles {
  const { projectRoot, platformRoot, dsLibDir, excludeDirs, includeProjectDocs, onDependenciesChanged } = places;
  // False when the library lies inside a folder that others keep in step. Then it has no units of
  // its own, not even the platform file; only the documents can remain.
  const isSeparable = !excludeDirs.some((folder) => isWithin(folder, dsLibDir));
  // An owned path that contains the library itself is dropped here, since `isOthers` would
  // otherwise count all of the library's files as somebody else's.
  const projectOwned = places.projectOwned.filter((path) => !isWithin(path, dsLibDir));
  // Each `list()` puts a new one in its place, so the helpers below have to read this variable
  // when they run and mustn't hold on to an instance.
  let ignored = new ComponentIgnore(projectRoot);

  // Turns a unit's name into the folder and the one entry in it that the unit consists of. Null
  // means that no place here belongs to the name.
  const locate = (name: string): { folder: string; entry: string } | null => {
    if (name.startsWith(PROJECT_PREFIX)) {
      const entry = PROJECT_DOCS.find((file) => name === PROJECT_PREFIX + file);
      return entry && includeProjectDocs ? { folder: projectRoot, entry } : null;
    }
    if (!isSeparable || !name.startsWith(LIBRARY_PREFIX)) return null;
    // Has to come before the general case, which would look for the platform file in the library's
    // folder instead of the platform's.
    if (name === PLATFORM_FILE_UNIT) return { folder: platformRoot, entry: PLATFORM_FILE };
    const entry = name.slice(LIBRARY_PREFIX.length);
    // An entry is a single name directly in the folder. With a separator in it, or as `.` or `..`,
    // it could point beyond the library.
    return entry === '' || /[/\\]/.test(entry) || entry === '.' || entry === '..' ? null : { folder: dsLibDir, entry };
  };

  const isOthers = (folder: string, path: string) =>
    excludeDirs.some((other) => isWithin(other, path)) ||
    (folder === dsLibDir && projectOwned.some((owned) => isWithin(owned, path)));
  const isExcludedName = (path: string) => BUILT_IN_EXCLUDES.has(basename(path)) || EXCLUDED_NAME.test(basename(path));

  // Lists a unit's files by keys that begin with the entry itself and use forward slashes on every
  // system, such as `src/forms/field.ts`. Without such an entry the list is empty.
  const keysOf = (folder: string, entry: string): string[] => {
    const keys: string[] = [];
    const visit = (key: string, isFolder: boolean, chain: IgnoreChain) => {
      const path = join(folder, key);
      // Asked before a folder is opened, so nothing beneath an excluded one is visited.
      if (isExcludedName(path) || isOthers(folder, path) || ignored.ignores(chain, path, isFolder)) return;
      if (!isFolder) {
        keys.push(key);
        return;
      }
      const nested = ignored.withNested(chain, path);
      // Compares plain strings, not by locale, so that the order is the same on each machine: `B`
      // comes before `a`.
      const entries = entriesOf(path).toSorted((one, other) => (one.name < other.name ? -1 : 1));
      for (const child of entries) {
        if (child.isDirectory() || child.isFile()) visit(`${key}/${child.name}`, child.isDirectory(), nested);
      }
    };
    // Found in the folder's listing rather than by its path, so the spelling has to match exactly
    // even on a disk that ignores capitals.
    const own = entriesOf(folder).find(({ name }) => name === entry);
    if (own?.isDirectory() || own?.isFile()) visit(entry, own.isDirectory(), ignored.chainFor(folder));
    return keys;
  };

  const place = (name: string): UnitPlace | null => {
    const located = locate(name);
    if (!located) return null;
    const { folder, entry } = located;
    const isDocument = name.startsWith(PROJECT_PREFIX);
    return {
      name,
      folder,
      keys: () => keysOf(folder, entry),
      // Has two ways to refuse. A key of another unit or of somebody else's file throws; a path
      // that is excluded or ignored here gives null. In the unit of `src`, `lib/a.ts` throws and
      // `src/dist/a.js` gives null.
      pathFor: (key) => {
        const path = manifestKeyPath(folder, key);
        if (path === null || key.split('/')[0] !== entry) {
          throw new LeftOutError(`Refusing library file outside its unit: ${name} → ${key}`);
        }
        if (isOthers(folder, path)) {
          throw new LeftOutError(`Refusing library file owned by another channel: ${name} → ${key}`);
        }
        return foldersBetween(folder, path).some(isExcludedName) || !ignored.reaches(folder, key) ? null : path;
      },
      isDropped: () => true,
      ownsFolder: false,
      // The section names the project's folder, which each machine calls as it likes.
      ...(isDocument && {
        travelling: (text) => withoutManagedSection(withLineFeeds(text)),
        // The counterpart of `travelling`: the incoming text gets the section that the file here
        // has, and its line ends come last, so that they cover the section too.
        landing: (text, here) => inLineEndsOf(here, withManagedSectionOf(withLineFeeds(text), here)),
      }),
    };
  };

  // A folder that holds nothing but excluded files has no keys, and so isn't listed as a unit.
  const isThere = (name: string) => {
    const unit = place(name);
    try {
      return unit !== null && readUnit(unit).size > 0;
    } catch (error) {
      // Whoever looks at it hears why it can't travel.
      if (error instanceof LeftOutError) return true;
      throw error;
    }
  };

  // Gives a path for one file alone, the public barrel in the unit of `src`. For any other file
  // `merge` and `withDeleted` answer null.
  const barrelOf = (name: string, key: string) => {
    const barrel = publicBarrelPath(dsLibDir);
    return name === `${LIBRARY_PREFIX}src` && join(dsLibDir, key) === barrel ? barrel : null;
  };

  return {
    list: () => {
      // Must precede the filter below, which reads each unit by these rules.
      ignored = new ComponentIgnore(projectRoot);
      const entries = isSeparable ? entriesOf(dsLibDir).map((entry) => LIBRARY_PREFIX + entry.name) : [];
      const documents = PROJECT_DOCS.map((file) => PROJECT_PREFIX + file);
      return [...components.list(), ...[...entries, PLATFORM_FILE_UNIT, ...documents].filter(isThere)];
    },
    look: (name) => {
      const unit = place(name);
      if (unit) return readUnit(unit);
      // An infrastructure name without a place here is answered as empty, here and in the methods
      // below, and isn't passed on to `components`.
      return isInfrastructureSyncName(name) ? new Map() : components.look(name);
    },
    pathOf: (name, key) => {
      const unit = place(name);
      if (unit) return unit.pathFor(key);
      return isInfrastructureSyncName(name) ? null : components.pathOf(name, key);
    },
    read: (name) => {
      const unit = place(name);
      if (unit) return readTexts(unit);
      return isInfrastructureSyncName(name) ? {} : components.read(name);
    },
    check: (name, keys) => {
      const unit = place(name);
      if (unit) requireWritable(unit, keys);
      else if (!isInfrastructureSyncName(name)) components.check(name, keys);
    },
    write: async (name, version, options) => {
      const unit = place(name);
      if (!unit) {
        if (!isInfrastructureSyncName(name)) return components.write(name, version, options);
        // Another platform carries it, or none does here.
        return { isWritten: true, differences: new Map(Object.keys(version).map((key) => [key, null])) };
      }
      // Comes before anything is written, so a broken version leaves the file here as it was.
      if (name === PLATFORM_FILE_UNIT) requireReadable(name, version[PLATFORM_FILE]);
      // Has to be read before the landing, which changes the files that `hasChanged` compares.
      const before = readUnit(unit);
      const landing = await landUnit(unit, version, { projectRoot, ...options });
      const after = landing.isWritten ? readUnit(unit) : before;
      // A file that is missing both times counts as unchanged; one that was added or removed
      // counts as changed. Keys are compared whole, so a `package.json` deeper in a folder doesn't
      // matter.
      const hasChanged = (file: string) => before.get(file)?.sha !== after.get(file)?.sha;
      if (unit.folder === dsLibDir && DEPENDENCY_FILES.some(hasChanged)) onDependenciesChanged(dsLibDir);
      return landing;
    },
    // A branch without these units must not strip a library that works.
    remove: async (name, options) => {
      if (!isInfrastructureSyncName(name)) await components.remove(name, options);
    },
    keep: async (name, options) => {
      if (!isInfrastructureSyncName(name)) await components.keep(name, options);
    },
    travelling: (name, text) => (place(name)?.travelling ?? withLineFeeds)(text),
    merge: (name, key, sides) => {
      if (!isInfrastructureSyncName(name)) return components.merge(name, key, sides);
      const barrel = barrelOf(name, key);
      if (barrel === null) return null;
      // Modules are looked up on the disk at the time of the merge, relative to the barrel's
      // folder.
      const isThere = (module: string) => isModule(join(dirname(barrel), module));
      return mergeBarrels(sides.base, sides.ours, sides.theirs, isThere);
    },
    withDeleted: (name, key, { ours, theirs }) => {
      const barrel = barrelOf(name, key);
      if (barrel === null) return null;
      // The library's own modules are deleted for everybody.
      const isKept = (path: string) => isModule(path) || !isOthers(dsLibDir, path);
      return withAbsentExports(ours, theirs, (module) => isKept(join(dirname(barrel), module)));
    },
  };
}

/**
 * An export names its module without an extension: `Button` is met by a folder `Button` or by
 * `Button.tsx`, but not by `ButtonGroup.tsx`, because a dot has to follow the name.
 */
function isModule(path: string): boolean {
  const name = basename(path);
  return entriesOf(dirname(path)).some((entry) => entry.name === name || entry.name.startsWith(`${name}.`));
}

/** The file says where the library's files belong: with a broken one they would land elsewhere. */
function requireReadable(name: string, text: string | null | undefined): void {
  try {
    // Parsed only to see whether it throws; the result isn't used. Empty or absent text passes
    // unparsed, and mere warnings aren't logged.
    if (text) parse(text, { logLevel: 'error' });
  } catch (error) {
    throw new LeftOutError(`${name} was not written: the cloud's version has ${yamlMistake(text ?? '', error)}`);
  }
}
