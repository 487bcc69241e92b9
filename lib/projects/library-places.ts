/** Where a project has component libraries. */
import { join, posix } from 'node:path';
import { isStory, isStoryFolder } from '../../common/components/file-kinds.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import {
  componentsIn,
  type LibraryLayout,
  type LibraryPlatform,
  layoutsIn,
  storyPatternLike,
} from './library-layout.ts';
import { type ComponentEntry, holds, type ProjectFolders, readFolders, sortingIn, upwards } from './project-folders.ts';
import {
  type FoundStorybook,
  findStorybooks,
  type ShownComponents,
  type StoryFile,
  shownBy,
  storyFilesIn,
} from './project-stories.ts';

/** Paths are relative to the project, with "/"; its own is ".". */
export interface LibraryPlace {
  platformId: LibraryPlatform;
  /** Where the library's `package.json` lies. */
  root: string;
  componentsFolder: string;
  layout: LibraryLayout;
  components: string[];
  /** Rather than a few parts of an application. */
  isLibrary: boolean;
}

/** The package that tells what components are written for, and the platform, or the name of what has none. */
const FRAMEWORKS: [packageName: string, platform: { id: LibraryPlatform } | string][] = [
  ['react', { id: 'react' }],
  ['vue', { id: 'vue' }],
  ['svelte', { id: 'svelte' }],
  ['lit', { id: 'lit' }],
  ['lit-element', { id: 'lit' }],
  ['@angular/core', 'Angular'],
  ['solid-js', 'Solid'],
  ['preact', 'Preact'],
  ['@stencil/core', 'Stencil'],
  ['@builder.io/qwik', 'Qwik'],
  ['ember-source', 'Ember'],
];
type Framework = (typeof FRAMEWORKS)[number][1];

/** Storybook's own set-up puts it beside a few components to try. */
const TRIAL_PAGE = 'Configure.mdx';

/** The likeliest first. The wanted platform comes before others that have stories too. */
export async function findPlaces(
  projectRoot: string,
  wanted: string,
): Promise<{ places: LibraryPlace[]; unknownFramework: string | undefined }> {
  const folders = await readFolders(projectRoot);
  const stories = storyFilesIn(folders);
  const [storybooks, frameworks] = await Promise.all([
    findStorybooks(projectRoot, folders, stories),
    readFrameworks(projectRoot, folders),
  ]);
  const project = { folders, stories, storybooks, shownIn: shownBy(stories), wanted };
  const found = [...folders].flatMap(([folder, entries]) => {
    const above = upwards(folder);
    const root = above.find((one) => frameworks.has(one));
    if (root === undefined) return [];
    // The packages of a repository often leave the framework to the one above them, or that to them.
    const named = above.map((one) => frameworks.get(one) ?? []).find(({ length }) => length > 0);
    const own = named ?? entries.flatMap(({ name }) => frameworks.get(posix.join(folder, name)) ?? []);
    const platforms = own.flatMap((framework) => (typeof framework === 'string' ? [] : framework.id));
    return [...new Set(platforms)].flatMap((platformId) => placesIn(project, root, folder, platformId));
  });
  const named = [...frameworks.values()].flat();
  return {
    places: found.sort((one, other) => compareRanks(other.rank, one.rank)).map(({ place }) => place),
    unknownFramework: named.every((framework) => typeof framework === 'string') ? named[0] : undefined,
  };
}

/** The first numbers count most. */
function compareRanks(one: number[], other: number[]): number {
  const differences = one.map((value, place) => value - (other[place] ?? 0));
  return differences.find((difference) => difference !== 0) ?? 0;
}

const mayHoldComponents = ({ name, isDirectory, files }: ComponentEntry) =>
  !isDirectory || !(isStoryFolder(name) || files.every(isStory));

interface ProjectToSearch {
  folders: ProjectFolders;
  stories: StoryFile[];
  storybooks: FoundStorybook[];
  shownIn: ShownComponents;
  /** The platform that somebody looks for. */
  wanted: string;
}

/** The folder in each of the ways in which it can be read as one of components. */
function placesIn(
  { folders, stories, storybooks, shownIn, wanted }: ProjectToSearch,
  root: string,
  folder: string,
  platformId: LibraryPlatform,
): { place: LibraryPlace; rank: number[] }[] {
  const isShown = (name: string) => shownIn(folder, [name]).length > 0;
  const entries = folders.get(folder)?.filter(mayHoldComponents) ?? [];
  const below = holds(folders, folder, 'package.json') ? new Map() : sortingIn(folders, folder);
  // Parts of components are called in other ways.
  const sorted = [...below.values()].flat().filter(({ name, isDirectory }) => isDirectory && isShown(name));
  const names = [...entries, ...sorted].map(({ name }) => name.replace(/\..*/, ''));
  const storybookCwd = posix.relative(root, storybookFor(folder, names, storybooks) ?? root) || undefined;
  return layoutsIn(platformId, entries, sorted, isShown).flatMap((read) => {
    const layout = { ...read, storyPattern: read.storyPattern ?? storyPatternLike(stories, read), storybookCwd };
    const components = componentsIn(entries, layout, below);
    if (components.length === 0) return [];
    const shown = shownIn(folder, components).length;
    // An application has a page or two that look like components.
    const isLibrary = shown > 0 || components.length > 2;
    const isTrial = holds(folders, folder, TRIAL_PAGE);
    // Where a single folder below has them all, that one is better.
    const lieDeeper = layout.componentDir !== '' && components.some((name) => !holds(folders, folder, name));
    // Many packages have in "lib" what was made of "src".
    const mayBeCompiled = layout.filePattern.endsWith('.js');
    const rank = [!isTrial, shown > 0, platformId === wanted, shown, components.length, !lieDeeper, !mayBeCompiled];
    const place = { platformId, root, componentsFolder: folder, layout, components, isLibrary };
    return { place, rank: rank.map(Number) };
  });
}

/** The nearest above the components that shows any of them, else the one that shows most, wherever it lies. */
function storybookFor(folder: string, components: string[], storybooks: FoundStorybook[]): string | null {
  const counted = storybooks.map((one) => ({ folder: one.folder, count: one.shown(folder, components).length }));
  const above = upwards(folder).flatMap((one) => counted.find((storybook) => storybook.folder === one) ?? []);
  const [most] = counted.filter(({ count }) => count > 0).sort((one, other) => other.count - one.count);
  // Patterns that are put together by code lead to nothing here.
  return (above.find(({ count }) => count > 0) ?? most ?? above[0])?.folder ?? null;
}

/** By folder, for all that have a `package.json`. */
async function readFrameworks(projectRoot: string, folders: ProjectFolders): Promise<Map<string, Framework[]>> {
  const packages = [...folders.keys()].filter((folder) => holds(folders, folder, 'package.json'));
  const read = packages.map(async (folder) => {
    const manifest = await readJsonLeniently(join(projectRoot, folder, 'package.json'));
    const { dependencies, devDependencies, peerDependencies } = fieldsOf(manifest);
    const namedIn = (...lists: unknown[]) =>
      FRAMEWORKS.filter(([name]) => lists.some((list) => isRecord(list) && Object.hasOwn(list, name)));
    const used = namedIn(dependencies, peerDependencies);
    const tried = namedIn(devDependencies);
    // Libraries for other frameworks have React for their Storybook.
    const forStorybook = tried.length > 1 ? 'react' : null;
    const named = used.length > 0 ? used : tried.filter(([name]) => name !== forStorybook);
    return [folder, named.map(([, framework]) => framework)] as const;
  });
  return new Map(await Promise.all(read));
}
