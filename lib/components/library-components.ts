/**
 * Which components a library has, told by the paths of its files alone: those of the disk, of a version in the cloud or of a
 * release. Whoever wants to know of several asks once.
 */
import { type Dirent, readdirSync } from 'node:fs';
import { join, posix } from 'node:path';
import { isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { componentNameKey, isSafeComponentName, namesMatch } from '../../common/components/component-names.ts';
import { isModule, isStory, isStoryFolder, isStylesheet, storySubject } from '../../common/components/file-kinds.ts';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { namesIn } from '../files/folders.ts';
import {
  canonicalComponentName,
  innerFolders,
  isComponentDirectory,
  matchComponentFile,
  sharesFolder,
} from './component-paths.ts';

export interface LibraryComponent {
  name: string;
  /** Below that of all components, at any depth; empty where they share that one. */
  folder: string;
  /** By their paths below that of all components. */
  files: string[];
  /** Of one that lies with others in a folder, as "OrderedList" in "list". */
  grouped: GroupedFiles | null;
  /** In a folder that sorts others, it may be no more than a part of those: no stories tell that it is a component. */
  isPart: boolean;
}

/** By their names in the folder, as far as they are there. */
export interface GroupedFiles {
  source: string;
  style: string | null;
  story: string;
}

/** As in "Button.module.css". */
const STYLE = /^(\.module|\.styles?)?$/;

/** `paths` are relative to the folder of all components. Those that lie least deep come first. */
export function componentsAmong(conventions: PlatformConventions, paths: readonly string[]): LibraryComponent[] {
  if (isFlatComponentLayout(conventions)) return flatComponents(conventions, paths);
  const folders = foldersOf(paths);
  const deeper = innerFolders(conventions);
  const areStoriesElsewhere = hasStoriesElsewhere(conventions);
  const found: Omit<LibraryComponent, 'files'>[] = [];
  const lookIn = (parent: string, isWithinComponent = false): void => {
    for (const name of folders.get(parent) ?? []) {
      const folder = posix.join(parent, name);
      const own = folders.get(folder);
      if (!own || name.startsWith('.') || name === 'node_modules') continue;
      const within = deeper.flatMap((inner) =>
        [...(folders.get(posix.join(folder, inner)) ?? [])].map((file) => `${inner}/${file}`),
      );
      const names = [...own, ...within];
      const [hasSource, hasStories] = [isComponentDirectory(conventions, name, names), holdsStories(names)];
      // Where each component is a package, so are the hooks.
      const isOther = isHook(name) && (deeper.length > 0 || parent !== '');
      const isComponent = isWithinComponent ? hasSource && hasStories : hasStories || (hasSource && !isOther);
      if (isComponent) {
        const grouped = sharesFolder(conventions) ? [] : [...groupedComponents(name, names)];
        const isPart = parent !== '' && !hasStories && !areStoriesElsewhere;
        if (hasSource || grouped.length === 0) found.push({ name, folder, grouped: null, isPart });
        found.push(...grouped.map(([one, files]) => ({ name: one, folder, grouped: files, isPart })));
      }
      // A package beside those of the components sorts none.
      const mayHoldMore = isComponent || !isComponentDirectory(conventions, name, [...own]);
      if (mayHoldMore && !sharesFolder(conventions)) lookIn(folder, isWithinComponent || isComponent);
    }
  };
  lookIn('');
  // One in a folder of its own comes before one of the same name that lies with others.
  const rank = ({ folder, grouped }: (typeof found)[number]) => 2 * folder.split('/').length + (grouped ? 1 : 0);
  return withFiles(
    found.sort((one, other) => rank(one) - rank(other)),
    paths,
  );
}

/** Those that users know, each by its name once. */
export function listedNames(components: readonly LibraryComponent[]): string[] {
  return [...new Set(components.flatMap(({ name, isPart }) => (isPart ? [] : name)))].sort();
}

/** The one that is meant by a name, or by another spelling of it. Of several, it is the one that lies least deep. */
export function componentNamed(
  conventions: PlatformConventions,
  components: readonly LibraryComponent[],
  name: string,
): LibraryComponent | undefined {
  const spellings = [name, canonicalComponentName(conventions, name)];
  const found = spellings.map((one) => components.find((component) => component.name === one && !component.isPart));
  return found.find((one) => one !== undefined);
}

/** As they lie on the disk. A folder that isn't there yet holds none. */
export function componentsIn(conventions: PlatformConventions, componentsDir: string): LibraryComponent[] {
  return componentsAmong(conventions, pathsBelow(componentsDir));
}

/** As many of them as tell where the one of that name lies: its own folder alone, if it has one there. */
export function componentsAround(
  conventions: PlatformConventions,
  componentsDir: string,
  name: string,
): LibraryComponent[] {
  if (sharesFolder(conventions)) return [];
  // Some disks would open "button" as "Button", too.
  if (namesIn(componentsDir).includes(name)) {
    const here = componentsAmong(conventions, pathsBelow(componentsDir, name));
    if (here.some((one) => one.folder === name && !one.grouped)) return here;
  }
  return componentsIn(conventions, componentsDir);
}

/** Without what packages and tools have put there. Links aren't followed. */
export function pathsBelow(directory: string, folder = ''): string[] {
  return entriesIn(directory, folder).flatMap((entry) => {
    const path = posix.join(folder, entry.name);
    if (!entry.isDirectory()) return path;
    return entry.name.startsWith('.') || entry.name === 'node_modules' ? [] : pathsBelow(directory, path);
  });
}

function entriesIn(directory: string, folder: string): Dirent[] {
  try {
    return readdirSync(join(directory, folder), { withFileTypes: true });
  } catch (error) {
    if (folder !== '' || (error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

/** By folder, the names in it. */
function foldersOf(paths: readonly string[]): Map<string, Set<string>> {
  const folders = new Map<string, Set<string>>();
  for (const path of paths) {
    for (let [rest, isKnown] = [path, false]; rest !== '' && !isKnown; ) {
      const cut = rest.lastIndexOf('/');
      const [folder, name] = [cut < 0 ? '' : rest.slice(0, cut), rest.slice(cut + 1)];
      const names = folders.get(folder);
      isKnown = names !== undefined;
      if (names) names.add(name);
      else folders.set(folder, new Set([name]));
      rest = folder;
    }
  }
  return folders;
}

/** A file belongs to the nearest component above it, or to the one among several there that it is named after. */
function withFiles(found: readonly Omit<LibraryComponent, 'files'>[], paths: readonly string[]): LibraryComponent[] {
  const components = found.map((component): LibraryComponent => ({ ...component, files: [] }));
  const byFolder = Map.groupBy(components, ({ folder }) => folder);
  for (const path of paths) {
    let folder = posix.dirname(path);
    while (folder !== '.' && !byFolder.has(folder)) folder = posix.dirname(folder);
    const here = byFolder.get(folder) ?? [];
    const stem = posix.basename(path).replace(/\..*/, '');
    for (const { name, files } of here) if (here.length === 1 || namesMatch(stem, name)) files.push(path);
  }
  return components;
}

function flatComponents(conventions: PlatformConventions, paths: readonly string[]): LibraryComponent[] {
  const files = paths.filter((path) => !path.includes('/') && !path.startsWith('.'));
  const matches = files.map((file) => matchComponentFile(conventions, file));
  const names = matches.flatMap((match) => (match?.role === 'source' && match.name !== 'index' ? match.name : []));
  // A folder of icons has thousands.
  const alike = Map.groupBy(files, (_, index) => componentNameKey(matches[index]?.name ?? ''));
  return [...new Set(names)].map((name) => {
    const own = flatComponentFiles(conventions, alike.get(componentNameKey(name)) ?? [], name);
    return { name, folder: '', files: own, grouped: null, isPart: false };
  });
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

/** What a folder holds beside the component that it is named after, by the names of its files. */
export function groupedComponents(folder: string, files: readonly string[]): Map<string, GroupedFiles> {
  const found = new Map<string, GroupedFiles>();
  for (const story of files) {
    const name = posix.basename(storySubject(story) ?? '');
    if (!isSafeComponentName(name) || namesMatch(name, folder) || name === 'index') continue;
    const own = (isMeant: (path: string) => boolean, beside = /^$/) =>
      files.find((path) => {
        const stem = posix.basename(path).replace(/\.[^.]+$/, '');
        // What lies among stories is only there for them.
        const isPart = isStoryFolder(posix.basename(posix.dirname(path)));
        return !isPart && isMeant(path) && stem.startsWith(name) && beside.test(stem.slice(name.length));
      });
    const source = own(isModule);
    if (source) found.set(name, { source, style: own(isStylesheet, STYLE) ?? null, story });
  }
  return found;
}

/** A folder that tells by its stories alone that it holds a component: its source may bear any name. */
export function holdsStories(files: readonly string[]): boolean {
  return files.some((file) => isStory(file) || isStoryFolder(file));
}

/** The library's Storybook is a package of its own, and has the stories. */
const hasStoriesElsewhere = (conventions: PlatformConventions) =>
  /^(\.\.[\\/])+[^.\\/]/.test(conventionText(conventions, 'storybook', 'cwd') ?? '');

/** As "useToggle" and "use-toggle". */
const isHook = (name: string) => /^use(-|[A-Z])/.test(name);
