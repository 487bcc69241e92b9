/** What a project's folders hold. Paths are relative to the project, with "/"; its own is ".". */
import { readdir } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { isStoryFolder } from '../../common/components/file-kinds.ts';

/** What lies in a folder that may hold components. */
export interface ComponentEntry {
  name: string;
  /** False for a link to a folder. */
  isDirectory: boolean;
  /** The names in the folder itself, and some of those below: "src/Button.tsx". */
  files: string[];
}

export type ProjectFolders = ReadonlyMap<string, ComponentEntry[]>;

/** Output, and what is no part of a library's source. */
const PASSED_OVER = new Set(
  'node_modules dist es esm cjs umd build out coverage storybook-static public platforms __tests__ __mocks__'.split(
    ' ',
  ),
);
/** Someone may open a folder that holds half a disk. */
const MAX_FOLDERS = 20_000;

/** In the order of their names, so that of two equal libraries the same one is found each time. */
export async function readFolders(projectRoot: string): Promise<ProjectFolders> {
  const folders = new Map<string, ComponentEntry[]>();
  let open = ['.'];
  while (open.length > 0 && folders.size < MAX_FOLDERS) {
    const read = open.map(async (folder): Promise<[string, ComponentEntry[]]> => {
      const entries = await readdir(join(projectRoot, folder), { withFileTypes: true }).catch(() => []);
      const within = entries.map((entry) => ({ name: entry.name, isDirectory: entry.isDirectory(), files: [] }));
      return [folder, within.sort((one, other) => one.name.localeCompare(other.name, 'en'))];
    });
    const level = await Promise.all(read);
    for (const [folder, entries] of level) folders.set(folder, entries);
    open = level.flatMap(([folder, entries]) =>
      entries.flatMap(({ name, isDirectory }) =>
        isDirectory && !name.startsWith('.') && !PASSED_OVER.has(name) ? posix.join(folder, name) : [],
      ),
    );
  }
  const namesIn = (folder: string) => folders.get(folder)?.map(({ name }) => name) ?? [];
  const below = (folder: string, name: string, depth = 1): string[] => {
    const files = namesIn(posix.join(folder, name)).map((file) => `${name}/${file}`);
    return depth === 1 ? files : [...files, ...files.flatMap((file) => below(folder, file, depth - 1))];
  };
  for (const [folder, entries] of folders) {
    for (const entry of entries) {
      const own = posix.join(folder, entry.name);
      const names = namesIn(own);
      // Many libraries keep a component's stories one folder further down, and some its source.
      const stories = names.filter(isStoryFolder).flatMap((name) => below(own, name));
      entry.files = [...names, ...stories, ...below(own, 'src', 3)];
    }
  }
  return folders;
}

export function holds(folders: ProjectFolders, folder: string, name: string): boolean {
  return folders.get(folder)?.some((entry) => entry.name === name) ?? false;
}

/** What lies in the folders that may only sort components. One for components is no part of another, nor is a package. */
export function sortingIn(folders: ProjectFolders, folder: string): Map<string, ComponentEntry[]> {
  const isApart = ({ name, files }: ComponentEntry) => /^components?$/i.test(name) || files.includes('package.json');
  const names = folders.get(folder)?.flatMap((entry) => (isApart(entry) ? [] : entry.name)) ?? [];
  return new Map(names.map((name) => [name, folders.get(posix.join(folder, name)) ?? []]));
}

/** The folder itself and all above it, up to the project's. */
export function upwards(folder: string): string[] {
  return folder === '.' ? ['.'] : [folder, ...upwards(posix.dirname(folder))];
}

export const isInside = (folder: string, path: string) => folder === '.' || `${path}/`.startsWith(`${folder}/`);
