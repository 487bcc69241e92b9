import { dirname } from 'node:path';
import { UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { getActivePlatformContext } from '../../layout/platform-context.ts';
import { TEXT_FILES } from '../../layout/root-files.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { openLibrary, projectDocsPlatform } from '../../library/library.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import { isFile } from '../../process/search-path.ts';
import type { LocalCopy } from '../copy.ts';
import { findTokenPlaces } from '../tokens/token-scopes.ts';
import { usableBase } from '../units/unit-decision.ts';

export interface TeamFiles {
  /** Whether the sync brings the file to everybody, as this copy last heard: also what was deleted here alone. */
  isTeams(path: string): boolean;
  /** Whether it lies where a component has its files, and is none of them. */
  isDropped(path: string): boolean;
}

/** Tells of paths in the project. */
export async function teamFiles({ projectRoot, index, replaced }: LocalCopy): Promise<TeamFiles> {
  const paths = new Set(Object.values(TEXT_FILES));
  const folders: string[] = [];
  const add = (path: string | null) => path !== null && paths.add(portableRelative(projectRoot, path));
  const { renderings, platform: owner } = index.slice();
  const docsPlatform = await projectDocsPlatform(projectRoot);
  for (const [named, units] of Object.entries(renderings)) {
    const unnamed = owner ?? (await getActivePlatformContext(projectRoot)).id;
    const platform = named === UNQUALIFIED_PLATFORM ? unnamed : named;
    await passingOver(async () => {
      const { files, specs } = await openLibrary({ projectRoot, replaced }, platform, docsPlatform);
      for (const [name, stored] of Object.entries(units)) {
        const base = usableBase(stored);
        if (!base?.baseVersion) continue;
        await passingOver(async () => {
          // Also the pictures that stay beside a version of a text studio.
          for (const key of Object.keys({ ...base.files, ...base.here })) add(files.pathOf(name, key));
          const file = isInfrastructureSyncName(name) ? null : files.pathOf(name, 'index.ts');
          if (file) folders.push(`${portableRelative(projectRoot, dirname(file))}/`);
          if (base.specSha) add(await specs.pathOf(name));
        });
      }
    });
  }
  // A project without brands would get its first one by the question.
  if (isFile(resolveTokenLayout(projectRoot).brandsManifestPath)) {
    for (const { path } of (await findTokenPlaces(projectRoot)).listed) add(path);
  }
  const isTeams = (path: string) => paths.has(path);
  return { isTeams, isDropped: (path) => !isTeams(path) && folders.some((folder) => path.startsWith(folder)) };
}

/** What can't be read here is nobody's deletion either, and stays in the list as it is. */
async function passingOver(work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (!(error instanceof LeftOutError)) throw error;
  }
}
