/** Which story files a project has, and which of its Storybooks shows them. Nothing of the project runs for it. */
import { join, posix } from 'node:path';
import { componentNameKey } from '../../common/components/component-names.ts';
import { isStoryFolder, storySubject } from '../../common/components/file-kinds.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { storybookSettings } from '../layout/storybook-settings.ts';
import { holds, type ProjectFolders, upwards } from './project-folders.ts';

const SOURCE_ENDINGS = ['tsx', 'jsx', 'ts', 'js', 'vue', 'svelte'];

export interface StoryFile {
  path: string;
  /** Of the component that it shows, as far as the file's own name tells: "date-picker". */
  name: string;
  /** The component lies beside it. */
  hasSource: boolean;
}

/** Which of the components in a folder the stories show. */
export type ShownComponents = (folder: string, components: readonly string[]) => string[];

export interface FoundStorybook {
  /** Where it runs. */
  folder: string;
  shown: ShownComponents;
}

export function storyFilesIn(folders: ProjectFolders): StoryFile[] {
  return [...folders].flatMap(([folder, entries]) =>
    entries.flatMap(({ name: file, isDirectory }): StoryFile[] => {
      const name = storySubject(file);
      if (isDirectory || name === null) return [];
      const home = isStoryFolder(posix.basename(folder)) ? posix.dirname(folder) : folder;
      const hasSource = SOURCE_ENDINGS.some((ending) => holds(folders, home, `${name}.${ending}`));
      return [{ path: posix.join(folder, file), name: componentNameKey(name), hasSource }];
    }),
  );
}

/** Stories show what lies with them, and what is called like them, unless that lies beside them. */
export function shownBy(stories: readonly StoryFile[]): ShownComponents {
  const anywhere = new Set(stories.flatMap(({ name, hasSource }) => (hasSource ? [] : name)));
  const inFolder = new Map<string, Set<string>>();
  for (const { path, name } of stories) {
    const names = [name];
    for (const folder of upwards(posix.dirname(path))) {
      const known = inFolder.get(folder) ?? new Set();
      inFolder.set(folder, known);
      for (const one of names) known.add(one);
      names.push(componentNameKey(posix.basename(folder)));
    }
  }
  return (folder, components) =>
    components.filter((component) => {
      const name = componentNameKey(component);
      return anywhere.has(name) || inFolder.get(folder)?.has(name);
    });
}

export async function findStorybooks(
  projectRoot: string,
  folders: ProjectFolders,
  stories: readonly StoryFile[],
): Promise<FoundStorybook[]> {
  const owners = [...folders.keys()].filter((folder) =>
    ['.storybook', 'package.json'].some((name) => holds(folders, folder, name)),
  );
  const found = owners.map(async (folder) => {
    const settings = await storybookSettings(join(projectRoot, folder));
    if (settings.main === null) return [];
    const main = (await readTextFile(settings.main).catch(() => null)) ?? '';
    const patterns = pathsIn(main).map((path) => posix.join(portableRelative(projectRoot, settings.folder), path));
    const beginnings = patterns.map((pattern) => pattern.split(/[*?[{(]|[!+@]\(/, 1).join());
    const own = stories.filter(({ path }) => beginnings.some((beginning) => path.startsWith(beginning)));
    return [{ folder, shown: shownBy(own) }];
  });
  return (await Promise.all(found)).flat();
}

/** The patterns for stories can stand anywhere in the file. What else is quoted there leads to none. */
function pathsIn(source: string): string[] {
  const quoted = [...source.matchAll(/(["'`])([^\s"'`]*[/*][^\s"'`]*)\1/g)].map(([, , path = '']) => path);
  return quoted.filter((path) => /[^./]/.test(path));
}
