import { readdir } from 'node:fs/promises';
import { conventionText, type PlatformConventions } from '../../common/platform-conventions.ts';
import { BUILTIN_PLATFORM_IDS } from '../../common/platform-ids.ts';
import type { PlatformSummary } from '../../common/platforms.ts';
import { isPlatformInitialized, LibraryRootError, platformSourceDirs } from '../layout/library-root.ts';

type ReadConventions = (platformId: string) => Promise<PlatformConventions>;

/** The project's platforms in its manifest's order, then the built-in ones that it could add. */
export function offeredPlatformIds(manifestIds: readonly string[]): string[] {
  return [...new Set([...manifestIds, ...BUILTIN_PLATFORM_IDS])];
}

export function summarizePlatforms(
  platformsDir: string,
  ids: readonly string[],
  read: ReadConventions,
): Promise<PlatformSummary[]> {
  return Promise.all(ids.map((id) => summarizePlatform(platformsDir, id, read)));
}

export async function summarizePlatform(
  platformsDir: string,
  id: string,
  read: ReadConventions,
): Promise<PlatformSummary> {
  const conventions = await read(id).catch(() => ({}));
  return {
    id,
    name: conventionText(conventions, 'name') ?? id,
    framework: conventionText(conventions, 'framework') ?? id,
    customElementPrefix: conventionText(conventions, 'componentPattern', 'customElementPrefix'),
    ...(await setUpState(platformsDir, id, conventions)),
  };
}

async function setUpState(platformsDir: string, id: string, conventions: PlatformConventions) {
  try {
    const { dsLibDir, componentsDir } = platformSourceDirs(platformsDir, id, conventions);
    const initialized = await isPlatformInitialized(dsLibDir, conventions);
    const components = initialized ? [] : await readdir(componentsDir).catch(() => []);
    return { initialized, awaitingSetup: components.length > 0 };
  } catch (error) {
    if (error instanceof LibraryRootError) return { initialized: false, awaitingSetup: false };
    throw error;
  }
}
