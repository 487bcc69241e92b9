import { readdir } from 'node:fs/promises';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { BUILTIN_PLATFORM_IDS } from '../../common/platforms/platform-ids.ts';
import type { PlatformSummary } from '../../common/platforms/platforms.ts';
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
    ...platformLabel(id, conventions),
    customElementPrefix: conventionText(conventions, 'componentPattern', 'customElementPrefix'),
    ...(await setUpState(platformsDir, id, conventions)),
  };
}

export function platformLabel(id: string, conventions: PlatformConventions): { name: string; framework: string } {
  return {
    name: conventionText(conventions, 'name') ?? id,
    framework: conventionText(conventions, 'framework') ?? id,
  };
}

/** The operations that use an unusable library folder report it; a listing shows the other platforms. */
export function sourceDirsOrNull(platformsDir: string, id: string, conventions: PlatformConventions) {
  try {
    return platformSourceDirs(platformsDir, id, conventions);
  } catch (error) {
    if (error instanceof LibraryRootError) return null;
    throw error;
  }
}

async function setUpState(platformsDir: string, id: string, conventions: PlatformConventions) {
  const folders = sourceDirsOrNull(platformsDir, id, conventions);
  if (!folders) return { initialized: false, awaitingSetup: false };
  const initialized = await isPlatformInitialized(folders.dsLibDir, conventions);
  const components = initialized ? [] : await readdir(folders.componentsDir).catch(() => []);
  return { initialized, awaitingSetup: components.length > 0 };
}
