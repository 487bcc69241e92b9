/*
 * Finds components of one library that would claim the same exported name. Grouping by name gives
 * the candidates, and the indexes on disk then decide which of them really export it. Each
 * platform is looked at by itself, so equal names on two platforms are no clash.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { NameTwice } from '../../common/components/components.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { publicBarrelPath } from './library-barrel.ts';
import { componentsIn, type LibraryComponent } from './library-components.ts';
import { moduleExports } from './module-exports.ts';

export function namesTwice(components: readonly LibraryComponent[]): NameTwice[] {
  // Parts are left out, so they can't clash with a component.
  const byName = Map.groupBy(
    components.filter(({ isPart }) => !isPart),
    ({ name }) => name,
  );
  const places = [...byName].map(([name, alike]) => ({ name, folders: alike.map(({ folder }) => folder) }));
  return places.filter(({ folders }) => folders.length > 1);
}

/**
 * The names that several components export, in sentences: a package can have none of those, unless the library's own list
 * of exports says which one is meant.
 */
export async function sharedNames(projectRoot: string): Promise<string[]> {
  const found: string[] = [];
  for (const platform of await listSyncablePlatforms(projectRoot)) {
    const { conventions, componentsDir, dsLibDir } = await getPlatformContext(projectRoot, platform);
    for (const { name, folders } of namesTwice(componentsIn(conventions, componentsDir))) {
      // The library's own list already settles this name.
      if (await exportsName(publicBarrelPath(dsLibDir), name)) continue;
      const indexes = folders.map((folder) => indexFileIn(join(componentsDir, folder)));
      // A component without an index gets one in the package.
      const exporting = await Promise.all(indexes.map(async (path) => !existsSync(path) || exportsName(path, name)));
      // With three folders of which one exports another name, two remain and are reported; with
      // only one left there is no clash.
      const alike = folders.filter((_, place) => exporting[place]);
      if (alike.length > 1) found.push(`${alike.join(' and ')} have the same name. Rename or delete one of them.`);
    }
  }
  return found;
}

/**
 * A module that is absent or can't be analysed counts as not exporting the name, so it doesn't
 * stop the search.
 */
const exportsName = async (path: string, name: string): Promise<boolean> =>
  existsSync(path) && (await moduleExports(path).catch(() => new Map())).has(name);
