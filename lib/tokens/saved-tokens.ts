/** Tokens may be saved without a build. Whoever passes the files on has the stylesheets follow first. */
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { rebuildTokensAllPlatforms } from './token-build.ts';

/** The projects whose tokens were saved since their last build. */
const unbuilt = new Set<string>();

export const noteSaved = (projectRoot: string): void => void unbuilt.add(projectRoot);

export const noteBuilt = (projectRoot: string): void => void unbuilt.delete(projectRoot);

/** Never fails: tokens that can't be built are passed on as well. A build of the project's own is the user's to start. */
export async function buildSavedTokens(projectRoot: string): Promise<void> {
  if (!unbuilt.has(projectRoot)) return;
  try {
    if (resolveTokenLayout(projectRoot).build) return;
    await rebuildTokensAllPlatforms(projectRoot);
    noteBuilt(projectRoot);
  } catch (error) {
    console.warn('The saved tokens could not be built:', error);
  }
}
