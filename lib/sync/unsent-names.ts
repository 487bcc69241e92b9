import { ownMember } from '../../common/values/records.ts';
import type { LocalCopy } from './copy.ts';
import { findEdits } from './restored/found-edits.ts';
import { unsentChanges } from './tokens/unsent-tokens.ts';

/** What the files on disk have of their own, and their branch in the cloud hasn't. */
export async function unsentNames(copy: LocalCopy): Promise<string[]> {
  const { branches = {}, branch = '' } = copy.index.readFile() ?? {};
  const tokens = unsentChanges(ownMember(branches, branch)?.outbox ?? []).map(({ op }) => op.path);
  return [...new Set([...tokens, ...(await findEdits(copy)).map(({ name }) => name)])];
}
