import { join } from 'node:path';
import { blobSha } from '../files/content.ts';
import { isWithin, portableRelative } from '../files/portable-path.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { readCorvalenConfig } from '../layout/corvalen-config.ts';
import { builtFromTokens } from '../layout/library-root.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { areApproved } from '../permissions/approved-commands.ts';
import { tokenBuildCommands } from '../permissions/project-commands.ts';
import { rebuildTokensAllPlatforms } from '../tokens/token-build.ts';
import type { LocalCopy } from './copy.ts';
import { copyNotes, noteOnCopy } from './state/sync-notes.ts';

/**
 * For what a copy was opened for, which may take several passes and checkouts: the stylesheets are built once, however it
 * ends. The answer also names the folder of what was replaced, and the files that a power cut had emptied.
 */
export async function undertake<End extends object>(
  copy: LocalCopy,
  work: () => Promise<End>,
): Promise<End & { replacedIn?: string; refilled?: string[] }> {
  try {
    const end = await work();
    const { folder } = copy.replaced;
    const refilled = [...copy.refilled].map((path) => portableRelative(copy.projectRoot, path));
    return { ...end, ...(folder !== null && { replacedIn: folder }), ...(refilled.length > 0 && { refilled }) };
  } finally {
    if (haveSettingsChanged(copy) || copy.stylesheets.areOld) {
      copy.stylesheets.areOld = false;
      await rebuildStylesheets(copy.projectRoot);
    }
  }
}

/** Whoever has changed `corvalen.yml`, the stylesheets follow from it: an editor builds nothing. */
function haveSettingsChanged({ projectRoot, index }: LocalCopy): boolean {
  const { config, fault } = readCorvalenConfig(projectRoot);
  if (fault !== null || !index.readFile()) return false;
  const { cloud: _, ...settings } = config;
  const now = blobSha(JSON.stringify(settings));
  const { settings: before } = copyNotes(index);
  if (now !== before) noteOnCopy(index, { settings: now });
  return before !== undefined && now !== before;
}

/** Which of the files, by their paths in the project, a build of the stylesheets writes. */
export async function builtAmong(projectRoot: string, files: readonly string[]): Promise<string[]> {
  const layout = resolveTokenLayout(projectRoot);
  const places: string[] = [];
  for (const platform of await listSyncablePlatforms(projectRoot)) {
    places.push(...builtFromTokens(layout, (await getPlatformContext(projectRoot, platform)).dsLibDir));
  }
  return files.filter((file) => places.some((place) => isWithin(place, join(projectRoot, file))));
}

/** After a pull. A failed build is told in the log alone: the next pass writes nothing, and so doesn't try again. */
export async function rebuildStylesheets(projectRoot: string): Promise<void> {
  const rebuild = () =>
    rebuildTokensAllPlatforms(projectRoot).catch((error) => console.warn('[token-sync] token rebuild failed:', error));
  const layout = resolveTokenLayout(projectRoot);
  // A build also writes beside the tokens, and a teammate's settings may place them anywhere.
  if ((await resolveInsideThroughLinks(layout.baseDir, projectRoot)) === null) return;
  // A teammate's build waits until the user has seen it, and nobody waits for that.
  if (await areApproved(projectRoot, tokenBuildCommands(layout))) await rebuild();
  else void rebuild();
}
