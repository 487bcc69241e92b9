/** Git puts older files on the disk, by a switch or when changes are discarded. Nobody means these as edits. */
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { noteOnBranch } from './state/sync-notes.ts';
import { openSyncIndex } from './sync-state.ts';
import { configText, guidanceText } from './texts/project-texts.ts';
import { readEdited } from './texts/shared-text.ts';
import { countTokensAsIn } from './tokens/edited-tokens.ts';

/**
 * Of what the next pass would send, how much is just as `readCommitted` has it, by paths in the project. One change can be
 * an undo by hand; several at once were put there by git.
 */
export async function countCommittedEdits(
  projectRoot: string,
  readCommitted: (file: string) => Promise<string | null>,
): Promise<number> {
  requireReadableConfig(projectRoot);
  const index = await openSyncIndex(projectRoot);
  const texts = [configText(null), guidanceText].map(async (text) => {
    const edited = await readEdited(text, projectRoot, index);
    return edited !== null && edited === (await readCommitted(text.file));
  });
  const count = (await Promise.all(texts)).filter(Boolean).length;
  return count + (await countTokensAsIn(projectRoot, index, readCommitted));
}

/** What the folder holds may be older than the cloud's, as a fresh clone's: the cloud's wins. Unsent edits stay. */
export async function distrustFiles(projectRoot: string): Promise<void> {
  const index = await openSyncIndex(projectRoot);
  if (!index.readFile()) return;
  noteOnBranch(index, { tokenDocuments: {}, texts: {} });
  index.setConfigVersion(0);
  index.setGuidanceVersion(0);
}
