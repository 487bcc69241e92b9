/*
 * Reads, changes and rebuilds the tokens and fonts of the open project. Both writing handlers note
 * the save before they write, and a rebuild notes that it has built, so a new handler that writes
 * tokens has to note its save, too.
 */
import { tokens } from '../common/contract/tokens.ts';
import { findTokenUses } from '../lib/components/token-uses.ts';
import { followTokenModes } from '../lib/platforms/preview-modes.ts';
import { saveFonts } from '../lib/tokens/font-support.ts';
import { noteBuilt, noteSaved } from '../lib/tokens/saved-tokens.ts';
import { rebuildTokensAllPlatforms } from '../lib/tokens/token-build.ts';
import { saveTokens } from '../lib/tokens/token-changes.ts';
import { readTokenLayers, writeTokenLayer } from '../lib/tokens/token-documents.ts';
import { changingProject, inProject, ok, serve } from './serve.ts';

export const registerTokenHandlers = () =>
  serve(tokens, {
    readTokenFiles: inProject(readTokenLayers),
    writeTokenLayer: inProject(async (projectRoot, request) => {
      noteSaved(projectRoot);
      // A request is either a list of changes, answered by `saveTokens` itself, or the whole
      // content of one layer.
      if ('changes' in request) return saveTokens(projectRoot, request);
      await writeTokenLayer(projectRoot, request.layer, request.content, request.mode);
      return { ok: true };
    }),
    findTokenUses: inProject(async (projectRoot, { layer, path }) => ({
      uses: await findTokenUses(projectRoot, layer, path),
    })),
    writeFontConfig: inProject((projectRoot, { content }) => {
      noteSaved(projectRoot);
      return ok(saveFonts(projectRoot, content));
    }),
    rebuildTokens: changingProject(async (projectRoot) => {
      const { warning, leftOut, unloadedFonts } = await rebuildTokensAllPlatforms(projectRoot);
      // Reached only if the build didn't throw; after a failed one, nothing is noted as built.
      noteBuilt(projectRoot);
      await followTokenModes(projectRoot);
      // Details with nothing to tell are left out: an empty `leftOut` gives no key at all, not an
      // empty list.
      return {
        ok: true as const,
        ...(warning && { warning }),
        ...(leftOut.length > 0 && { leftOut }),
        ...(unloadedFonts.length > 0 && { unloadedFonts }),
      };
    }),
  });
