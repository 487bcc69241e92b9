import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { publicBarrelPath } from '../components/library-barrel.ts';
import { moduleExports } from '../components/module-exports.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { getActivePlatformContext, getPlatformContext } from '../layout/platform-context.ts';
import { holdingsOf, unitsOn } from '../sync/unit-components.ts';

/**
 * The names that several components of the shared copy export, in sentences: a package can have none of those, unless the
 * library's own list of exports says which one is meant. What was only deleted here is in the next version all the same.
 */
export async function sharedNames(projectRoot: string, config: TransportConfig): Promise<string[]> {
  const found: string[] = [];
  for (const [key, units] of Object.entries(await unitsOn(projectRoot, { ...config, branch: DEFAULT_BRANCH }))) {
    const { components } = await holdingsOf(projectRoot, { [key]: units });
    const { dsLibDir, componentsDir } =
      key === UNQUALIFIED_PLATFORM
        ? await getActivePlatformContext(projectRoot)
        : await getPlatformContext(projectRoot, key);
    for (const [name, { folders }] of components) {
      if (folders.size < 2 || (await exportsName(publicBarrelPath(dsLibDir), name))) continue;
      const alike: string[] = [];
      for (const folder of folders) {
        const index = indexFileIn(join(componentsDir, folder));
        // A component without an index gets one in the package.
        if (!existsSync(index) || (await exportsName(index, name))) alike.push(folder);
      }
      if (alike.length > 1) found.push(`${alike.join(' and ')} have the same name. Rename one of them.`);
    }
  }
  return found;
}

const exportsName = async (path: string, name: string): Promise<boolean> =>
  existsSync(path) && (await moduleExports(path).catch(() => new Map())).has(name);
