import { readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { parse } from 'yaml';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { isValidPlatformId } from '../../common/platforms/platform-ids.ts';
import { readRefusal } from '../../common/project/file-rule.ts';
import { yamlMistake } from '../../common/text/yaml-mistake.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { passOver } from '../files/expected-failure.ts';
import { resolveInsideThroughLinks, whereItLies } from '../files/resolve-inside.ts';
import { isPlatformInitialized, platformSourceDirs } from './library-root.ts';
import { readPlatformsManifest } from './platforms-manifest.ts';
import { platformsFolder } from './project-paths.ts';

/** The places of one platform. All paths are absolute. */
export interface PlatformContext {
  id: string;
  /** Holds `platform.yml`. */
  root: string;
  /** The component library. */
  dsLibDir: string;
  componentsDir: string;
  recipesDir: string;
  /** What the agent's file operations start from. */
  fileRootDir: string;
  conventions: PlatformConventions;
  /** The text of `platform.yml`; empty when it can't be read or parsed. */
  conventionsRaw: string;
  /** Why an existing `platform.yml` counts for nothing. */
  conventionsProblem: string | null;
}

/** The root of the platform's project. */
export const projectOf = ({ root }: Pick<PlatformContext, 'root'>) => dirname(dirname(root));

/** Fails when the file is missing, or with the line that doesn't parse. One that holds no mapping declares nothing. */
export async function readPlatformYaml(
  projectRoot: string,
  platformId: string,
): Promise<{ text: string; conventions: PlatformConventions }> {
  const file = join(platformRoot(projectRoot, platformId), 'platform.yml');
  await requireOwnFile(projectRoot, file, `platforms/${platformId}/platform.yml`);
  const text = await readFile(file, 'utf8');
  let parsed: unknown;
  try {
    parsed = parse(text, { logLevel: 'error' });
  } catch (error) {
    throw new Error(`platforms/${platformId}/platform.yml has ${yamlMistake(text, error)}`, { cause: error });
  }
  return { text, conventions: fieldsOf(parsed) };
}

/** For what must not go by a guess: empty only where there is no `platform.yml`. */
export async function readConventions(projectRoot: string, platformId: string): Promise<PlatformConventions> {
  const read = await readPlatformYaml(projectRoot, platformId).catch(passOver('ENOENT'));
  return read?.conventions ?? {};
}

/** The conventions are empty for a platform without a readable `platform.yml`. */
export function readConventionsLeniently(projectRoot: string, platformId: string): Promise<PlatformConventions> {
  return readPlatformYaml(projectRoot, platformId).then(
    ({ conventions }) => conventions,
    () => ({}),
  );
}

/** A platform without a readable `platform.yml` gets the default places. Fails with a `LibraryRootError`. */
export async function getPlatformContext(projectRoot: string, platformId: string): Promise<PlatformContext> {
  const root = platformRoot(projectRoot, platformId);
  const { text, conventions, problem } = await readPlatformYaml(projectRoot, platformId).then(
    (read) => ({ ...read, problem: null }),
    (error: NodeJS.ErrnoException) => ({
      text: '',
      conventions: {},
      problem: error.code === 'ENOENT' ? null : error.message,
    }),
  );
  const folders = platformSourceDirs(projectRoot, platformId, conventions);
  return {
    id: platformId,
    root,
    ...folders,
    fileRootDir: resolve(folders.dsLibDir, conventionText(conventions, 'paths', 'fileRoot') ?? ''),
    conventions,
    conventionsRaw: text,
    conventionsProblem: problem,
  };
}

export async function getActivePlatformContext(projectRoot: string): Promise<PlatformContext> {
  const { active } = await readPlatformsManifest(projectRoot);
  return getPlatformContext(projectRoot, active);
}

/** For the library's files: a `platform.yml` that can't be read doesn't tell where they lie. */
export async function requireActivePlatform(projectRoot: string, known?: string): Promise<PlatformContext> {
  const platform = await getActivePlatformContext(projectRoot);
  if (known !== undefined && known !== platform.id) {
    throw new Error(`The project's active platform is "${platform.id}" by now, not "${known}". Nothing was changed.`);
  }
  if (platform.conventionsProblem === null) return platform;
  throw new Error(`${platform.conventionsProblem} Correct it first: it says where the library's files belong.`);
}

/** The platforms whose libraries exist, in the manifest's order; always the active one, set up or not. */
export async function listSyncablePlatforms(projectRoot: string): Promise<string[]> {
  const manifest = await readPlatformsManifest(projectRoot);
  const { active } = manifest;
  const candidates = manifest.platforms.filter(isValidPlatformId);
  const present = await Promise.all(candidates.map((id) => id === active || hasLibrary(projectRoot, id)));
  const found = candidates.filter((_, index) => present[index]);
  return found.includes(active) ? found : [active, ...found];
}

/** The operations that use a platform with an unusable library folder report it; here it is just absent. */
export async function hasLibrary(projectRoot: string, platformId: string): Promise<boolean> {
  try {
    const { dsLibDir, conventions } = await getPlatformContext(projectRoot, platformId);
    return await isPlatformInitialized(dsLibDir, conventions);
  } catch {
    return false;
  }
}

/** The agent reads it, and releases carry it: a cloned one may be a link to a private file. */
async function requireOwnFile(projectRoot: string, file: string, name: string): Promise<void> {
  const isInside = (await resolveInsideThroughLinks(file, projectRoot)) !== null;
  if (isInside && readRefusal((await whereItLies(file)) ?? file) === null) return;
  throw new Error(`${name} is a link to a file that isn't the project's own. Put a copy of the settings in its place.`);
}

/** Ids come from the manifest and from callers outside; one that leads elsewhere names no platform. */
function platformRoot(projectRoot: string, platformId: string): string {
  const folder = platformsFolder(projectRoot);
  const root = join(folder, platformId);
  // A backslash leads elsewhere on Windows only, but a project is shared between systems.
  if (dirname(root) !== folder || /\\|\.\./.test(platformId)) throw new Error('Invalid platform id');
  return root;
}
