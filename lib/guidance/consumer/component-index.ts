/** What each library of a project offers to those who use its package, as far as its files prove it. */
import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { conventionText, type PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { filledText } from '../../../common/text/filled-text.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { readImplementationMetadata } from '../../components/component-metadata.ts';
import { componentsIn, listedNames } from '../../components/library-components.ts';
import { publicComponentExports } from '../../components/public-component-exports.ts';
import { renderingFiles } from '../../components/rendering-files.ts';
import { findSpecFile, type SpecIndex } from '../../components/spec-files.ts';
import { readJson } from '../../files/json-file.ts';
import { LibraryRootError, platformSourceDirs } from '../../layout/library-root.ts';
import { readConventions } from '../../layout/platform-context.ts';
import { platformsManifestPath } from '../../layout/platforms-manifest.ts';
import { platformsFolder } from '../../layout/project-paths.ts';

/**
 * One library as the texts need it. The paths in it are for reading files; they become relative to
 * the project only when a link is made.
 */
export interface IndexedPlatform {
  /**
   * Names the folder under the platforms folder and is the key under which a released package is
   * found.
   */
  id: string;
  /** For people. */
  name: string;
  conventions: PlatformConventions;
  libraryDir: string;
  componentsDir: string;
  /**
   * The fields of the library's package.json.
   */
  manifest: Record<string, unknown>;
  /** The source of the package's public entry. */
  entry: string | null;
  components: IndexedComponent[];
}

export interface IndexedComponent {
  /**
   * The name by which the library lists it, which can differ from the names that the package
   * exports.
   */
  name: string;
  source: string;
  /** Under which the package exports it, parts included; empty when it doesn't. */
  publicNames: string[];
  /** The file name in `specs/`. */
  spec: string | null;
}

/** In the order of their ids. A platform without a package is left out; one with an unusable folder is a warning. */
export async function indexPlatforms(
  projectRoot: string,
  specs: SpecIndex,
  warn: (sentence: string) => void,
): Promise<IndexedPlatform[]> {
  const found: IndexedPlatform[] = [];
  for (const id of await platformIds(projectRoot)) {
    // Stands outside the `try`, so a platform.yml with a mistake ends the whole refresh, even for
    // a platform that turns out to have no package.
    const conventions = await readConventions(projectRoot, id);
    const name = conventionText(conventions, 'name') ?? id;
    try {
      const { dsLibDir, componentsDir } = platformSourceDirs(projectRoot, id, conventions);
      const manifest = await readJson(join(dsLibDir, 'package.json'));
      // Undefined means that there is no package.json. One that isn't valid JSON throws instead
      // and is passed on below.
      if (manifest === undefined) continue;
      const members = fieldsOf(manifest);
      const entry = await publicEntry(dsLibDir, members);
      const components = await indexComponents(id, conventions, componentsDir, entry, specs);
      found.push({ id, name, conventions, libraryDir: dsLibDir, componentsDir, manifest: members, entry, components });
    } catch (error) {
      // Only a library folder that can't be used is turned into a warning, and the next platform
      // follows. Anything else would leave the index incomplete without a word.
      if (!(error instanceof LibraryRootError)) throw error;
      warn(`${name}: ${error.message}`);
    }
  }
  return found;
}

/**
 * A platform that doesn't state its framework is taken to be named after it, as in `vue`.
 */
export const frameworkOf = (id: string, conventions: PlatformConventions) =>
  conventionText(conventions, 'framework') ?? id;

export async function isFile(path: string): Promise<boolean> {
  // Follows symlinks. Whatever keeps the path from being looked at counts as no file.
  return (await stat(path).catch(() => null))?.isFile() ?? false;
}

async function platformIds(projectRoot: string): Promise<string[]> {
  const manifest = await readJson(platformsManifestPath(projectRoot));
  const listed = isRecord(manifest) && Array.isArray(manifest.platforms) ? manifest.platforms : null;
  // A list in the manifest wins even when it is empty; the folders are read only where there is
  // none.
  const ids = listed ?? (await foldersIn(platformsFolder(projectRoot)));
  // The manifest is written by hand or by tools, so duplicates and values that aren't strings are
  // dropped. The pattern allows no dot or slash, which keeps an id such as `../x` from naming a
  // folder elsewhere.
  return [...new Set(ids)].filter((id) => typeof id === 'string' && /^[A-Za-z0-9_-]+$/.test(id)).sort();
}

async function foldersIn(directory: string): Promise<string[]> {
  const entries = await readdir(directory, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}

async function publicEntry(libraryDir: string, { source }: Record<string, unknown>): Promise<string | null> {
  const declared = typeof source === 'string' && source ? [source] : [];
  // The package's own `source` field goes first. If it names a file that doesn't exist, the usual
  // places are still tried.
  for (const file of [...declared, 'src/index.ts', 'src/index.tsx', 'src/index.js']) {
    const path = resolve(libraryDir, file);
    if (await isFile(path)) return path;
  }
  return null;
}

async function indexComponents(
  id: string,
  conventions: PlatformConventions,
  componentsDir: string,
  entry: string | null,
  specs: SpecIndex,
): Promise<IndexedComponent[]> {
  // Starting inside `then` brings an error thrown at once to the same `catch` as a rejected
  // promise. A components folder that can't be read gives an empty list.
  const found = await Promise.resolve()
    .then(() => componentsIn(conventions, componentsDir))
    .catch(() => []);
  // Without an entry nothing can be proven to be public, so the components are kept but have no
  // public names.
  const exported = entry === null ? [] : await publicComponentExports(entry, frameworkOf(id, conventions));
  const components = await Promise.all(
    listedNames(found).map(async (name) => {
      const { source, record } = renderingFiles(conventions, componentsDir, name, found);
      // A listed name without its rendering file has nothing to link to and is left out.
      if (!(await isFile(source))) return null;
      // Paths are compared as plain text. A file that exports `Card` and `CardHeader` gives its
      // one component both names.
      const publicNames = exported.filter((entry) => entry.source === source).map((entry) => entry.name);
      const metadata = await readImplementationMetadata(record);
      // The id from the component's metadata goes along with its name, so a spec can be found by
      // either.
      return { name, source, publicNames, spec: findSpecFile(specs, name, filledText(metadata?.componentId)) };
    }),
  );
  return components.filter((component) => component !== null);
}
