import type { LocalCopy } from './copy.ts';
import { findEdits } from './restored/found-edits.ts';
import { unsentChanges } from './tokens/unsent-tokens.ts';

/** What the files on disk have of their own, and their branch in the cloud hasn't. */
export async function unsentNames(copy: LocalCopy): Promise<string[]> {
  // A project without brands would get its first one by the search.
  if (!copy.index.readFile()) return [];
  const tokens = unsentChanges(copy.index.slice().outbox).map(({ op }) => op.path);
  return [...new Set([...tokens, ...(await findEdits(copy)).map(({ name }) => name)])];
}
