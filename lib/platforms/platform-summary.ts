/*
 * Builds the entry that a platform gets in the project's list: its label, its tag prefix and how
 * far it is set up. The conventions are read first, from the project's `platform.yml` or else from
 * the built-in template, and all the rest is derived from them. Trouble with one platform's
 * settings or library folder turns into plainer values, so that it doesn't fail the list of all
 * platforms.
 */
import { readdir } from 'node:fs/promises';
import { parse } from 'yaml';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';
import type { PlatformSummary } from '../../common/platforms/platforms.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { isPlatformInitialized, LibraryRootError, platformSourceDirs } from '../layout/library-root.ts';
import { readPlatformYaml } from '../layout/platform-context.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';

export async function summarizePlatform(projectRoot: string, id: string): Promise<PlatformSummary> {
  // Any failure to read the project's file leads to the template, a file that doesn't parse
  // included. A file that can be read replaces the template as a whole: a name missing there is
  // not looked up in the template.
  const conventions = await readPlatformYaml(projectRoot, id).then(
    (read) => read.conventions,
    () => templateOf(id),
  );
  return {
    id,
    ...platformLabel(id, conventions),
    customElementPrefix: conventionText(conventions, 'componentPattern', 'customElementPrefix'),
    ...(await setUpState(projectRoot, id, conventions)),
  };
}

/**
 * Both fall back to the id one by one: `name: Tags` alone in Lit's file gives the name "Tags" and
 * the framework "lit".
 */
export function platformLabel(id: string, conventions: PlatformConventions): { name: string; framework: string } {
  return {
    name: conventionText(conventions, 'name') ?? id,
    framework: conventionText(conventions, 'framework') ?? id,
  };
}

/** Describes a built-in platform that the project hasn't added. */
async function templateOf(id: string): Promise<PlatformConventions> {
  // A platform of the project's own has no template, so its label becomes its id.
  if (!isBuiltinPlatform(id)) return {};
  return fieldsOf(parse((await readTextFile(resolveTemplatePath('platforms', id, 'platform.yml'))) ?? ''));
}

/** The operations that use an unusable library folder report it; a listing shows the other platforms. */
export function sourceDirsOrNull(projectRoot: string, id: string, conventions: PlatformConventions) {
  try {
    return platformSourceDirs(projectRoot, id, conventions);
  } catch (error) {
    if (error instanceof LibraryRootError) return null;
    throw error;
  }
}

async function setUpState(projectRoot: string, id: string, conventions: PlatformConventions) {
  const folders = sourceDirsOrNull(projectRoot, id, conventions);
  if (!folders) return { initialized: false, awaitingSetup: false };
  const initialized = await isPlatformInitialized(folders.dsLibDir, conventions);
  // `awaitingSetup` means that components are there before the library is. Any entry counts, even
  // a `.keep`, and a folder that can't be read counts as empty.
  const components = initialized ? [] : await readdir(folders.componentsDir).catch(() => []);
  return { initialized, awaitingSetup: components.length > 0 };
}
