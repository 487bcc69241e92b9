import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { requireInside } from '../components/rendering-files.ts';
import { isFolder, moveFolder } from '../files/folders.ts';
import { isWithin } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { getPlatformContext, type PlatformContext } from '../layout/platform-context.ts';

/**
 * For a `platform.yml` that has just arrived: where a teammate has moved the library or its components, this copy's move
 * along. Left behind, they would count as removed here, and as files of the library.
 */
export async function followMovedFolders(projectRoot: string, before: PlatformContext): Promise<void> {
  const after = await getPlatformContext(projectRoot, before.id);
  if (after.conventionsProblem !== null) return;
  for (const key of ['dsLibDir', 'componentsDir', 'recipesDir'] as const) {
    const [from, to] = [before[key], after[key]];
    if (isWithin(from, to) || existsSync(to) || !(await isFolder(from))) continue;
    await requireInside(projectRoot, from);
    await requireInside(projectRoot, to);
    await throughGate(projectRoot, async () => {
      await mkdir(dirname(to), { recursive: true });
      await moveFolder(from, to);
    });
  }
}
