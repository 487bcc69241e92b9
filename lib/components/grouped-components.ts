/**
 * Components that lie deeper than their library's others: "list" may hold OrderedList and UnorderedList, and "atoms" the
 * folders of Button and Badge. Their stories say what is a component there, and what only a part of one.
 */
import { readdirSync } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { isSafeComponentName, namesMatch } from '../../common/components/component-names.ts';
import { isModule, isStory, isStoryFolder, isStylesheet, storySubject } from '../../common/components/file-kinds.ts';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { namesIn } from '../files/folders.ts';
import { componentDirFor, innerFolders, isComponentDirectory, sharesFolder } from './component-paths.ts';

/** As in "Button.module.css". */
const STYLE = /^(\.module|\.styles?)?$/;

/** The files of one of them, as far as they are there. */
export interface GroupedFiles {
  source: string;
  style: string | null;
  story: string;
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
export const isHook = (name: string) => /^use(-|[A-Z])/.test(name);

/** Whether a folder in one that only sorts others holds a component, and not just a part of one. */
export function isSortedComponent(conventions: PlatformConventions, name: string, files: readonly string[]): boolean {
  if (holdsStories(files)) return true;
  return hasStoriesElsewhere(conventions) && !isHook(name) && isComponentDirectory(conventions, name, files);
}

/** The folder among the components that one of them lies in, and its files. */
export function findGrouped(
  conventions: PlatformConventions,
  componentsDir: string,
  name: string,
): { folder: string; files: GroupedFiles } | null {
  const deeper = innerFolders(conventions);
  for (const entry of namesIn(componentsDir)) {
    const folder = join(componentsDir, entry);
    const within = deeper.flatMap((inner) => namesIn(join(folder, inner)).map((file) => `${inner}/${file}`));
    const files = groupedComponents(entry, [...namesIn(folder), ...within]).get(name);
    if (files) return { folder: entry, files };
  }
  return null;
}

/** Whether a folder among the components only sorts those below it, as "atoms" and "molecules" do. */
export function sortsComponents(conventions: PlatformConventions, folder: string, files: readonly string[]): boolean {
  const isPassedOver = folder.startsWith('.') || folder === 'node_modules' || sharesFolder(conventions);
  // A package beside those of the components, such as one of hooks, sorts none.
  const own = files.filter((file) => !file.includes('/'));
  return !isPassedOver && !isComponentDirectory(conventions, folder, own) && !holdsStories(files);
}

export function holdsComponent(conventions: PlatformConventions, folder: string): boolean {
  const names = namesIn(folder);
  return holdsStories(names) || isComponentDirectory(conventions, basename(folder), names);
}

/** The folder that the component's own lies in: the library's for components, or one there that sorts some of them. */
export function componentHome(conventions: PlatformConventions, componentsDir: string, name: string): string {
  // After a move, only a module stays there that hands the component on.
  if (sharesFolder(conventions) || holdsComponent(conventions, componentDirFor(conventions, componentsDir, name))) {
    return componentsDir;
  }
  const sorting = foldersIn(componentsDir).flatMap((folder) => {
    const home = join(componentsDir, folder);
    return sortsComponents(conventions, folder, namesIn(home)) ? home : [];
  });
  return (
    sorting.find((home) => isSortedComponent(conventions, name, namesIn(componentDirFor(conventions, home, name)))) ??
    [componentsDir, ...sorting].find((home) => findGrouped(conventions, home, name)) ??
    componentsDir
  );
}

function foldersIn(directory: string): string[] {
  try {
    return readdirSync(directory, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));
  } catch {
    return [];
  }
}
