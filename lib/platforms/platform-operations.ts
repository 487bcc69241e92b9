import { readFile } from 'node:fs/promises';
import { parse } from 'yaml';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';
import type { PlatformList } from '../../common/platforms/platforms.ts';
import { getPlatformContext, readPlatformYaml } from '../layout/platform-context.ts';
import { readPlatformsManifest, updatePlatformsManifest } from '../layout/platforms-manifest.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { runStyleDictionaryBuild } from '../tokens/token-build.ts';
import { declareEnabledPlatforms, readEnabledPlatforms, resolveEnabledPlatforms } from './platform-choices.ts';
import { offeredPlatformIds, summarizePlatforms } from './platform-summary.ts';

export async function listPlatforms(projectRoot: string): Promise<PlatformList> {
  const { platformsDir, platformsManifestPath } = resolveProjectPaths(projectRoot);
  const manifest = await readPlatformsManifest(platformsManifestPath);
  const platforms = await summarizePlatforms(platformsDir, offeredPlatformIds(manifest.platforms), (id) =>
    readPlatformYaml(platformsDir, id).then(({ conventions }) => conventions, orTemplate(id)),
  );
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
  await updatePlatformsManifest(resolveProjectPaths(projectRoot).platformsManifestPath, (manifest) => {
    if (!manifest.platforms.includes(platformId)) throw new Error(`Platform "${platformId}" not found`);
    return { ...manifest, active: platformId };
  });
  const { dsLibDir } = await getPlatformContext(projectRoot, platformId);
  // A library that isn't set up has no token build.
  void runStyleDictionaryBuild(projectRoot, undefined, dsLibDir).then(whenBuilt, whenBuilt);
}

/** A built-in platform that the project hasn't added is described by its template. */
function orTemplate(id: string) {
  return async (error: unknown): Promise<PlatformConventions> => {
    if (!isBuiltinPlatform(id)) throw error;
    return parse(await readFile(resolveTemplatePath('platforms', id, 'platform.yml'), 'utf8'));
  };
}
