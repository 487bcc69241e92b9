/** The component library that a project brings along, as a clone or an unpacked package does. */
import { readdir } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { type FoundLibrary, USABLE_LIBRARIES } from '../../common/platforms/found-library.ts';
import { isRecord } from '../../common/values/records.ts';
import type { ComponentEntry } from '../components/component-listing.ts';
import { holdsStories } from '../components/grouped-components.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { setConfigValue } from '../layout/config-edit.ts';
import { readPlatformsManifest, updatePlatformsManifest } from '../layout/platforms-manifest.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { componentsIn, hasStories, type LibraryLayout, layoutsIn } from './library-layout.ts';

/** Output, and what is no part of a library's source. */
const PASSED_OVER = new Set(
  'node_modules dist es esm cjs umd build out coverage storybook-static public platforms __tests__ __mocks__'.split(
    ' ',
  ),
);
/** Someone may open a folder that holds half a disk. */
const MAX_FOLDERS = 20_000;

/** Paths are relative to the project, with "/"; its own is ".". */
interface LibraryPlace {
  /** Where the library's `package.json` lies. */
  root: string;
  componentsFolder: string;
  /** Where `.storybook` lies, if there is one. */
  storybookFolder: string | null;
  layout: LibraryLayout;
  components: string[];
}

/** The project's largest one for the platform, or the one whose components lie in the given folder. */
export async function findLibrary(
  projectRoot: string,
  platformId: string,
  componentsFolder?: string,
): Promise<FoundLibrary | null> {
  if (!USABLE_LIBRARIES.includes(platformId)) return null;
  const place = await findPlace(projectRoot, componentsFolder);
  if (!place) return null;
  const before = await readTextFile(settingsPath(projectRoot, platformId));
  const text = settingsFor(before, place);
  const known = new Set(before?.split('\n'));
  const lines = text.split('\n').filter((line) => line !== '' && !known.has(line));
  const { componentsFolder: folder, components } = place;
  return { platformId, componentsFolder: folder, components, lines };
}

/** Has the platform use the library whose components lie in that folder. Changes nothing but what the platform says. */
export async function adoptLibrary(projectRoot: string, platformId: string, componentsFolder: string): Promise<void> {
  const place = await findPlace(projectRoot, componentsFolder);
  if (!place)
    throw new Error(`There are no React components in ${componentsFolder}. Choose the folder that holds them.`);
  await updateFile(settingsPath(projectRoot, platformId), (text) => settingsFor(text, place));
  const { platformsManifestPath } = resolveProjectPaths(projectRoot);
  const { active, platforms } = await readPlatformsManifest(platformsManifestPath);
  if (active === platformId && platforms.includes(platformId)) return;
  await updatePlatformsManifest(platformsManifestPath, (manifest) => ({
    ...manifest,
    active: platformId,
    platforms: [...new Set([...manifest.platforms, platformId])],
  }));
}

const settingsPath = (projectRoot: string, platformId: string) =>
  join(resolveProjectPaths(projectRoot).platformsDir, platformId, 'platform.yml');

/** The text of `platform.yml`. What else it says stays. */
function settingsFor(before: string | null, { root, componentsFolder, storybookFolder, layout }: LibraryPlace): string {
  const { componentDir, ...output } = layout;
  const fromRoot = (folder: string) => posix.relative(root, folder) || '.';
  const storybook = fromRoot(storybookFolder ?? root);
  // A new key comes first in its block.
  const values: [block: string, key: string, value: string | undefined][] = [
    ['paths', 'componentDir', componentDir],
    ['paths', 'componentsDir', fromRoot(componentsFolder)],
    ['paths', 'libraryRoot', root],
    ['output', 'storyPattern', output.storyPattern],
    ['output', 'stylePattern', output.stylePattern],
    ['output', 'filePattern', output.filePattern],
    ['storybook', 'cwd', storybook === '.' ? undefined : storybook],
  ];
  return values.reduce(
    (text, [block, key, value]) => (value === undefined ? text : setConfigValue(text, block, key, value)),
    before?.trim() ? before : 'name: React\nframework: react\n',
  );
}

async function findPlace(projectRoot: string, componentsFolder?: string): Promise<LibraryPlace | null> {
  const folders = await readFolders(projectRoot);
  const answers = new Map<string, Promise<boolean>>();
  const isForReact = (folder: string) => {
    const answer = answers.get(folder) ?? dependsOnReact(join(projectRoot, folder));
    answers.set(folder, answer);
    return answer;
  };
  const holds = (folder: string, name: string) => folders.get(folder)?.some((entry) => entry.name === name);
  const wanted = componentsFolder === undefined ? null : posix.join(componentsFolder.replaceAll('\\', '/'), '.');
  let best: { rank: number; place: LibraryPlace } | null = null;
  for (const [folder, entries] of folders) {
    if (wanted !== null && folder !== wanted.replace(/\/$/, '')) continue;
    const below = holds(folder, 'package.json') ? new Map() : sortingIn(folders, folder);
    const all = [...entries, ...[...below.values()].flat()];
    for (const layout of layoutsIn(all)) {
      const components = componentsIn(entries, layout, below);
      const shown = components.filter((name) => hasStories(all, layout, name)).length;
      const lieDeeper = layout.componentDir !== '' && components.some((name) => !holds(folder, name));
      // Where a single folder below has them all, that one is better.
      const rank = components.length + 3 * shown - (lieDeeper ? 1 : 0);
      // An application has a page or two that look like components.
      if (rank <= (best?.rank ?? (wanted === null ? 2 : 0))) continue;
      const above = upwards(folder);
      const packages = above.filter((one) => holds(one, 'package.json'));
      const [root] = packages;
      // The packages of a repository often leave React to the one above them.
      if (root === undefined || !(await Promise.all(packages.map(isForReact))).includes(true)) continue;
      const storybookFolder = above.find((one) => holds(one, '.storybook')) ?? null;
      best = { rank, place: { root, componentsFolder: folder, storybookFolder, layout, components } };
    }
  }
  return best?.place ?? null;
}

async function readFolders(projectRoot: string): Promise<Map<string, ComponentEntry[]>> {
  const folders = new Map<string, ComponentEntry[]>();
  let open = ['.'];
  while (open.length > 0 && folders.size < MAX_FOLDERS) {
    const read = open.map(async (folder) => {
      const entries = await readdir(join(projectRoot, folder), { withFileTypes: true }).catch(() => []);
      const within = entries.map((entry) => ({ name: entry.name, isDirectory: entry.isDirectory(), files: [] }));
      folders.set(folder, within);
      return within.flatMap(({ name, isDirectory }) =>
        isDirectory && !name.startsWith('.') && !PASSED_OVER.has(name) ? posix.join(folder, name) : [],
      );
    });
    open = (await Promise.all(read)).flat();
  }
  const namesIn = (folder: string) => folders.get(folder)?.map(({ name }) => name) ?? [];
  for (const [folder, entries] of folders) {
    for (const entry of entries) {
      const own = posix.join(folder, entry.name);
      // Many libraries keep a component's stories one folder further down.
      entry.files = namesIn(own).flatMap((name) =>
        name === 'stories' ? [name, ...namesIn(posix.join(own, name)).map((story) => `${name}/${story}`)] : name,
      );
    }
  }
  return folders;
}

/** What lies in the folders that may only sort components. One for components is no part of another. */
function sortingIn(folders: ReadonlyMap<string, ComponentEntry[]>, folder: string): Map<string, ComponentEntry[]> {
  const names = folders.get(folder)?.flatMap(({ name }) => (/^components?$/i.test(name) ? [] : name)) ?? [];
  const below = names.map((name) => {
    const entries = folders.get(posix.join(folder, name)) ?? [];
    return [name, entries.filter(({ files }) => holdsStories(files))] as const;
  });
  return new Map(below.filter(([, entries]) => entries.length > 0));
}

/** The folder itself and all above it, up to the project's. */
function upwards(folder: string): string[] {
  return folder === '.' ? ['.'] : [folder, ...upwards(posix.dirname(folder))];
}

async function dependsOnReact(folder: string): Promise<boolean> {
  const manifest = await readJsonLeniently(join(folder, 'package.json'));
  const { dependencies, devDependencies, peerDependencies } = isRecord(manifest) ? manifest : {};
  return [dependencies, devDependencies, peerDependencies].some((all) => isRecord(all) && Object.hasOwn(all, 'react'));
}
