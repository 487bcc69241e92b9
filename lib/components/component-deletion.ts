import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { componentCodeName, isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { isSafeComponentName, namesMatch, pascalComponentName } from '../../common/components/component-names.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { rm } from '../files/held-files.ts';
import { portableRelative } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { flatComponentFiles, listEachComponent, readComponentEntries } from './component-listing.ts';
import { readImplementationMetadata } from './component-metadata.ts';
import { canonicalComponentName, componentDirFor, componentMetadataPath, sharesFolder } from './component-paths.ts';
import { formerPlacesOf } from './former-places.ts';
import { componentHome } from './grouped-components.ts';
import { publicBarrelPath, removeComponentFromBarrel } from './library-barrel.ts';
import { renderingFiles, requireInside } from './rendering-files.ts';
import { specPathForWriting } from './spec-files.ts';
import { isSpecInUse } from './spec-renderings.ts';

/**
 * Answers what was removed. The spec stays as long as another component follows it. `platform` is the active one as the
 * user sees it: others can change that with the project's files.
 */
export async function deleteComponent(projectRoot: string, name: string, platform?: string): Promise<string[]> {
  if (!isSafeComponentName(name)) throw new Error('Invalid component name');
  return throughGate(projectRoot, () => deleteWhole(projectRoot, name, platform));
}

async function deleteWhole(projectRoot: string, name: string, platform: string | undefined): Promise<string[]> {
  const { id, conventions, componentsDir, dsLibDir } = await requireActivePlatform(projectRoot);
  if (platform !== undefined && platform !== id) {
    throw new Error(`The project's active platform is "${id}" by now, not "${platform}". Nothing was deleted.`);
  }
  const { specsDir } = resolveProjectPaths(projectRoot);
  const home = componentHome(conventions, componentsDir, name);
  const barrels = [...new Set([home, componentsDir])].map(indexFileIn).concat(publicBarrelPath(dsLibDir));
  await Promise.all([componentsDir, specsDir, ...barrels].map((path) => requireInside(projectRoot, path)));

  const { directory } = renderingFiles(conventions, componentsDir, name);
  const folder = portableRelative(home, directory);
  const companions = sharesFolder(conventions) ? [] : await companionsIn(conventions, directory, name);
  const specs = [name, ...companions].map(async (one) => {
    const record = await readImplementationMetadata(renderingFiles(conventions, componentsDir, one).record);
    return specPathForWriting(specsDir, one, componentIdOf(record, one));
  });
  const specPaths = new Set(await Promise.all(specs));
  const isGrouped = directory !== componentDirFor(conventions, home, name);
  const former = sharesFolder(conventions) ? [] : formerPlacesOf(componentsDir, directory);
  const removed = await deleteComponentFiles(conventions, home, isGrouped ? folder : name);
  for (const place of former) await rm(place, { recursive: true, force: true });
  const spellings = [name, ...companions, ...(isGrouped ? [folder] : [])].flatMap((one) => {
    const listedName = canonicalComponentName(conventions, one);
    return [one, listedName, pascalComponentName(componentCodeName(conventions, listedName))];
  });
  const gone = [directory, ...former];
  await Promise.all(barrels.map((barrel) => removeComponentFromBarrel(barrel, [...new Set(spellings)], gone)));

  for (const spec of specPaths) {
    if (await isSpecInUse(projectRoot, basename(spec))) continue;
    await rm(spec, { force: true });
    removed.push(spec);
  }
  return removed;
}

/** The other components that lie in the same folder, and go with it. */
async function companionsIn(conventions: PlatformConventions, directory: string, name: string): Promise<string[]> {
  const beside = await readComponentEntries(conventions, dirname(directory)).catch(() => []);
  const own = beside.filter((entry) => entry.name === basename(directory));
  const listed = listEachComponent(conventions, own);
  return listed.filter((other) => !namesMatch(other, name));
}

/** Removes a component's own files and its conformance record; answers their paths. */
export async function deleteComponentFiles(
  conventions: PlatformConventions,
  componentsDir: string,
  name: string,
): Promise<string[]> {
  if (!isSafeComponentName(name)) throw new Error('Invalid component name');
  if (isFlatComponentLayout(conventions)) return deleteFlatFiles(conventions, componentsDir, name);

  const directory = componentDirFor(conventions, componentsDir, name);
  if (directory === componentsDir || sharesFolder(conventions)) return [];
  // A link in the folder's own place is only unlinked; one above it would have its target emptied.
  await requireInside(componentsDir, dirname(directory));
  await rm(directory, { recursive: true, force: true });
  return [directory];
}

async function deleteFlatFiles(conventions: PlatformConventions, folder: string, name: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  const paths = flatComponentFiles(conventions, files, name).map((file) => join(folder, file));
  const record = componentMetadataPath(conventions, folder, name);
  await requireInside(folder, record);
  for (const path of paths) await rm(path);
  try {
    await rm(record);
    return [...paths, record];
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return paths;
    throw error;
  }
}
