/** Which components a folder holds, and which files belong to each. */
import { readdir } from 'node:fs/promises';
import { extname, join, posix } from 'node:path';
import { isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { namesMatch } from '../../common/components/component-names.ts';
import type { ExtraComponentFile } from '../../common/components/components.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { readSmallTextFile } from '../files/atomic-file.ts';
import { innerFolders, isComponentDirectory, matchComponentFile, sharesFolder } from './component-paths.ts';
import { groupedComponents, holdsStories, isHook, isSortedComponent, sortsComponents } from './grouped-components.ts';

export interface ComponentEntry {
  name: string;
  /** False for a link to a folder. */
  isDirectory: boolean;
  /** The names in the folder itself, and in the `innerFolders`: "src/Button.tsx". */
  files: string[];
}

/** A component's further files are read into a prompt, so there have to be limits. */
const MAX_EXTRA_FILES = 30;
const MAX_EXTRA_FILE_BYTES = 100 * 1024;
const MAX_EXTRA_FILE_DEPTH = 3;
const EXTRA_SOURCE_EXTENSIONS = new Set(
  '.ts .tsx .js .jsx .mjs .cjs .vue .svelte .css .scss .sass .less .html .json .yaml .yml .md'.split(' '),
);

/** Fails when the folder itself can't be read. */
export async function readComponentEntries(
  conventions: PlatformConventions,
  directory: string,
): Promise<ComponentEntry[]> {
  const entries = await readdir(directory, { withFileTypes: true });
  const deeper = innerFolders(conventions);
  const namesIn = (...folder: string[]) => readdir(join(directory, ...folder)).catch(() => []);
  return Promise.all(
    entries.map(async (entry) => {
      const { name } = entry;
      if (!entry.isDirectory()) return { name, isDirectory: false, files: [] };
      const within = deeper.map(async (inner) => (await namesIn(name, inner)).map((file) => `${inner}/${file}`));
      return { name, isDirectory: true, files: [...(await namesIn(name)), ...(await Promise.all(within)).flat()] };
    }),
  );
}

/**
 * The components' names as they stand on disk. A folder counts as one, whatever it holds: what lies in it belongs
 * together, and travels together.
 */
export function listComponentNames(conventions: PlatformConventions, entries: readonly ComponentEntry[]): string[] {
  const visible = entries.filter(({ name }) => !name.startsWith('.'));
  if (!isFlatComponentLayout(conventions)) {
    // Where each component is a package, so are the hooks.
    const isOther = (name: string) => innerFolders(conventions).length > 0 && isHook(name);
    return visible
      .filter(({ isDirectory }) => isDirectory)
      .filter(({ name, files }) => {
        return holdsStories(files) || (isComponentDirectory(conventions, name, files) && !isOther(name));
      })
      .map(({ name }) => name);
  }
  const matches = visible.map(({ name, isDirectory }) => (isDirectory ? null : matchComponentFile(conventions, name)));
  const names = matches.flatMap((match) => (match?.role === 'source' && match.name !== 'index' ? match.name : []));
  return [...new Set(names)];
}

/** As users know them: those that lie in one folder are named one by one. */
export function listEachComponent(conventions: PlatformConventions, entries: readonly ComponentEntry[]): string[] {
  const listed = listComponentNames(conventions, entries);
  if (sharesFolder(conventions)) return listed;
  const names = listed.flatMap((folder) => {
    const files = entries.find(({ name }) => name === folder)?.files ?? [];
    const grouped = [...groupedComponents(folder, files).keys()];
    return grouped.length === 0 || isComponentDirectory(conventions, folder, files) ? [folder, ...grouped] : grouped;
  });
  return [...new Set(names)];
}

/**
 * Also those in folders that only sort them, of which `below` has what each holds.
 */
export function listSortedComponents(
  conventions: PlatformConventions,
  entries: readonly ComponentEntry[],
  below: ReadonlyMap<string, readonly ComponentEntry[]>,
): string[] {
  const sorted = entries.flatMap(({ name, files }) => {
    const found = sortsComponents(conventions, name, files) ? (below.get(name) ?? []) : [];
    return listEachComponent(
      conventions,
      found.filter((entry) => entry.isDirectory && isSortedComponent(conventions, entry.name, entry.files)),
    );
  });
  // In the order in which folders are read.
  return [...new Set([...listEachComponent(conventions, entries), ...sorted])].sort();
}

/** The components of one folder among them, each with its own files, told by the paths of all files in it. */
export function componentsOfFolder(
  conventions: PlatformConventions,
  folder: string,
  paths: readonly string[],
): Map<string, string[]> {
  if (sharesFolder(conventions)) return new Map([[folder, [...paths]]]);
  const whole = entryOf(conventions, folder, paths);
  const found = new Map<string, string[]>();
  const add = (names: readonly string[], within: readonly string[]) => {
    for (const name of names.filter((one) => !found.has(one))) {
      const own = within.filter((path) => namesMatch(posix.basename(path).replace(/\..*/, ''), name));
      found.set(name, names.length > 1 ? own : [...within]);
    }
  };
  add(listEachComponent(conventions, [whole]), paths);
  for (const [name = '', within] of Map.groupBy(paths, (path) => path.split('/', 1)[0])) {
    const inside = within.flatMap((path) => (path === name ? [] : path.slice(name.length + 1)));
    const below = new Map([[folder, [entryOf(conventions, name, inside)]]]);
    if (inside.length > 0) add(listSortedComponents(conventions, [whole], below), within);
  }
  return found;
}

/** As if the folder had been read. */
function entryOf(conventions: PlatformConventions, name: string, paths: readonly string[]): ComponentEntry {
  const deeper = innerFolders(conventions);
  const all = paths.flatMap((path) => path.split('/').map((_, index, steps) => steps.slice(0, index + 1).join('/')));
  const files = all.filter((path) => !path.includes('/') || deeper.includes(posix.dirname(path)));
  return { name, isDirectory: true, files: [...new Set(files)] };
}

/** A folder that isn't there yet holds no components. */
export async function listComponentsIn(conventions: PlatformConventions, directory: string): Promise<string[]> {
  try {
    const entries = await readComponentEntries(conventions, directory);
    const sorting = entries.filter(
      ({ name, isDirectory, files }) => isDirectory && sortsComponents(conventions, name, files),
    );
    const below = sorting.map(async ({ name }) => {
      return [name, await readComponentEntries(conventions, join(directory, name)).catch(() => [])] as const;
    });
    return listSortedComponents(conventions, entries, new Map(await Promise.all(below)));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

/** The files of one component among all in a folder. */
export function flatComponentFiles(
  conventions: PlatformConventions,
  fileNames: readonly string[],
  name: string,
): string[] {
  const matches = fileNames.flatMap((file) => {
    const match = matchComponentFile(conventions, file);
    return match && namesMatch(match.name, name) ? [{ file, ...match }] : [];
  });
  // "Card" and "card" are two components where both have a source.
  const sources = matches.filter(({ role }) => role === 'source').map((match) => match.name);
  const isOther = (spelling: string) => spelling !== name && sources.includes(name) && sources.includes(spelling);
  return matches.filter((match) => !isOther(match.name)).map(({ file }) => file);
}

/** The component's source files beside those that were read already. What can't be read is left out. */
export async function collectExtraComponentFiles(
  componentDir: string,
  alreadyRead: readonly string[],
): Promise<ExtraComponentFile[]> {
  const skipped = new Set(alreadyRead.map((path) => path.replaceAll('\\', '/').replace(/^(\.?\/)+/, '')));
  const found: ExtraComponentFile[] = [];

  const walk = async (folder: string, depth: number): Promise<void> => {
    if (depth > MAX_EXTRA_FILE_DEPTH) return;
    const entries = await readdir(join(componentDir, folder), { withFileTypes: true }).catch(() => []);
    for (const entry of entries.sort((one, other) => one.name.localeCompare(other.name))) {
      if (found.length >= MAX_EXTRA_FILES) return;
      if (entry.name.startsWith('.') || entry.name === 'node_modules') continue;
      const path = folder + entry.name;
      if (entry.isDirectory()) await walk(`${path}/`, depth + 1);
      else if (entry.isFile() && !skipped.has(path) && EXTRA_SOURCE_EXTENSIONS.has(extname(path).toLowerCase())) {
        const content = await readSmallTextFile(join(componentDir, path), MAX_EXTRA_FILE_BYTES);
        if (content !== null) found.push({ path, content });
      }
    }
  };
  await walk('', 0);
  return found;
}
