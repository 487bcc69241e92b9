import { join } from 'node:path';
import { isSource } from '../../common/components/file-kinds.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { componentsIn } from './library-components.ts';
import { leadsToFile, relativeImports } from './module-exports.ts';

/** The components whose sources import a file that isn't there, in sentences: no package can be built with them. */
export async function missingImports(projectRoot: string): Promise<string[]> {
  const found: string[] = [];
  for (const platform of await listSyncablePlatforms(projectRoot)) {
    const { conventions, componentsDir } = await getPlatformContext(projectRoot, platform);
    for (const { name, files } of componentsIn(conventions, componentsDir)) {
      for (const file of files.filter(isSource)) {
        const path = join(componentsDir, file);
        // One that can't be read, or compiled, has other faults.
        const requests = await relativeImports(path).catch(() => []);
        const missing = requests.filter((request) => !leadsToFile(path, request));
        found.push(...missing.map((request) => `${name} imports “${request}”, and there is no such file.`));
      }
    }
  }
  return [...new Set(found)];
}
