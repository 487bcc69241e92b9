import { BUILTIN_PLATFORM_IDS } from '../../common/platforms/platform-ids.ts';
import type { PlatformList } from '../../common/platforms/platforms.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { readPlatformsManifest, updatePlatformsManifest } from '../layout/platforms-manifest.ts';
import { runStyleDictionaryBuild } from '../tokens/token-build.ts';
import { declareEnabledPlatforms, readEnabledPlatforms, resolveEnabledPlatforms } from './platform-choices.ts';
import { summarizePlatform } from './platform-summary.ts';

export async function listPlatforms(projectRoot: string): Promise<PlatformList> {
  const manifest = await readPlatformsManifest(projectRoot);
  // After its own the built-in ones that it could add.
  const ids = new Set([...manifest.platforms, ...BUILTIN_PLATFORM_IDS]);
  const platforms = await Promise.all([...ids].map((id) => summarizePlatform(projectRoot, id)));
  const declared = readEnabledPlatforms(projectRoot);
  return {
    active: manifest.active,
    platforms,
    enabled: resolveEnabledPlatforms(declared, manifest.active, platforms),
    enabledDeclared: declared !== null,
  };
}

export async function setEnabledPlatforms(projectRoot: string, requested: string[]): Promise<PlatformList> {
  const { active, platforms } = await listPlatforms(projectRoot);
  const offered = platforms.map(({ id }) => id);
  const unknown = requested.find((id) => !offered.includes(id));
  if (unknown !== undefined) throw new Error(`Platform "${unknown}" not found`);
  if (!requested.includes(active)) throw new Error('The active platform cannot be turned off.');
  await declareEnabledPlatforms(
    projectRoot,
    offered.filter((id) => requested.includes(id)),
  );
  return listPlatforms(projectRoot);
}

/**
 * Makes a platform the active one. Its stylesheets follow in the background, since the tokens may have changed;
 * `whenBuilt` is called after that, whether the build succeeded or not.
 */
export async function switchPlatform(
  projectRoot: string,
  platformId: string,
  whenBuilt: () => unknown = () => {},
): Promise<void> {
  await updatePlatformsManifest(projectRoot, (manifest) => {
    if (!manifest.platforms.includes(platformId)) throw new Error(`Platform "${platformId}" not found`);
    return { ...manifest, active: platformId };
  });
  const { dsLibDir } = await getPlatformContext(projectRoot, platformId);
  // A library that isn't set up has no token build.
  void runStyleDictionaryBuild(projectRoot, undefined, dsLibDir).then(whenBuilt, whenBuilt);
}
