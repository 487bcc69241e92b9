/*
 * Deletes a component from a project: its files, its exports in the surrounding barrels, and the
 * specs that no other component follows. The name is checked first, and the rest runs through the
 * project's gate. Everything that depends on the files still being there, such as the list of
 * components and the spec paths named in their records, is worked out before the first removal.
 * Files go next, then exports, then specs. The list of removed paths starts with the component's
 * own and grows by each deleted spec.
 */
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { componentCodeName, isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { isSafeComponentName, namesMatch, pascalComponentName } from '../../common/components/component-names.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { rm } from '../files/held-files.ts';
import { isWithin } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { readImplementationMetadata } from './component-metadata.ts';
import { canonicalComponentName, recordIn, sharesFolder } from './component-paths.ts';
import { formerPlacesOf } from './former-places.ts';
import { barrelsAround, removeComponentFromBarrel } from './library-barrel.ts';
import { componentsIn, flatComponentFiles } from './library-components.ts';
import { renderingFiles, requireInside } from './rendering-files.ts';
import { specPathForWriting } from './spec-files.ts';
import { isSpecInUse } from './spec-renderings.ts';

/** Where the component lies. */
interface Place {
  platform?: string | undefined;
  /** Among the components, where several have its name. */
  folder?: string | undefined;
}

/**
 * Answers what was removed. The spec stays as long as another component follows it. `platform` is the active one as the
 * user sees it: others can change that with the project's files.
 */
export async function deleteComponent(projectRoot: string, name: string, place: Place = {}): Promise<string[]> {
  if (!isSafeComponentName(name)) throw new Error('Invalid component name');
  return throughGate(projectRoot, () => deleteWhole(projectRoot, name, place));
}

async function deleteWhole(projectRoot: string, name: string, { platform, folder }: Place): Promise<string[]> {
  const { conventions, componentsDir, dsLibDir } = await requireActivePlatform(projectRoot, platform);
  const specsDir = specsFolder(projectRoot);
  const found = componentsIn(conventions, componentsDir);
  const components = found.filter((one) => folder === undefined || isWithin(folder, one.folder));
  // Ends the deletion while everything is still in place, rather than falling back to a component
  // of the same name in another folder.
  if (folder !== undefined && components.length === 0) throw new Error(`${folder} holds no component any more.`);
  const { directory } = renderingFiles(conventions, componentsDir, name, components);
  const isShared = sharesFolder(conventions);
  const barrels = barrelsAround(componentsDir, directory, dsLibDir);
  // All folders and barrels are checked before anything is removed, so a path that leads out of
  // the project fails the deletion as a whole.
  await Promise.all([componentsDir, specsDir, ...barrels].map((path) => requireInside(projectRoot, path)));

  // Those that lie in the same folder go with it.
  const within = components.filter(
    (one) => !isShared && !one.isPart && isWithin(directory, join(componentsDir, one.folder)),
  );
  // The requested name comes first and isn't repeated: deleting "Card" from a folder that also
  // holds "CardHeader" gives ["Card", "CardHeader"].
  const names = [name, ...within.map((one) => one.name).filter((other) => !namesMatch(other, name))];
  // Has to happen before the removal, because the record that leads to the spec goes with the
  // folder. Neighbours are looked up only among those in this folder, so that a namesake elsewhere
  // isn't taken for them.
  const specs = names.map(async (one) => {
    const { record } = renderingFiles(conventions, componentsDir, one, one === name ? components : within);
    return specPathForWriting(specsDir, one, componentIdOf(await readImplementationMetadata(record), one));
  });
  // Components that share a spec give the same path, which is then handled once.
  const specPaths = new Set(await Promise.all(specs));
  const former = isShared ? [] : formerPlacesOf(componentsDir, directory);
  const removed = isShared
    ? await deleteFlatFiles(conventions, componentsDir, name)
    : await deleteFolder(componentsDir, directory);
  for (const place of former) await rm(place, { recursive: true, force: true });
  // A barrel may spell an export differently from the name that was asked for, or use the folder's
  // name, so each spelling is tried.
  const spellings = [...names, ...(isShared ? [] : [basename(directory)])].flatMap((one) => {
    const listedName = canonicalComponentName(conventions, one);
    return [one, listedName, pascalComponentName(componentCodeName(conventions, listedName))];
  });
  const gone = [directory, ...former];
  await Promise.all(barrels.map((barrel) => removeComponentFromBarrel(barrel, [...new Set(spellings)], gone)));

  for (const spec of specPaths) {
    // Asked only after the component's own files are gone, so that they can't count as a use.
    if (await isSpecInUse(projectRoot, basename(spec))) continue;
    await rm(spec, { force: true });
    removed.push(spec);
  }
  return removed;
}

async function deleteFolder(componentsDir: string, directory: string): Promise<string[]> {
  // A link in the folder's own place is only unlinked; one above it would have its target emptied.
  await requireInside(componentsDir, dirname(directory));
  await rm(directory, { recursive: true, force: true });
  return [directory];
}

async function deleteFlatFiles(conventions: PlatformConventions, folder: string, name: string): Promise<string[]> {
  if (!isFlatComponentLayout(conventions)) return [];
  // A folder that can't be read counts as empty; the record is still tried below.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  const paths = flatComponentFiles(conventions, files, name).map((file) => join(folder, file));
  const record = recordIn(conventions, folder, name);
  // Comes before the first removal, so that a record outside the folder leaves the sources
  // untouched.
  await requireInside(folder, record);
  for (const path of paths) await rm(path);
  try {
    await rm(record);
    return [...paths, record];
  } catch (error) {
    // A component without a record is no failure: the answer then names just its other files. Any
    // other error is passed on, though those files are already gone.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return paths;
    throw error;
  }
}
