import { deleteByDotPath, getByDotPath, setByDotPath, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { editJson } from '../../files/json-edit.ts';
import { parseJson } from '../../files/json-file.ts';
import { emptyGroups, sharedTokens, unsharedWords } from './document-changes.ts';

/**
 * Takes a document back to what it was before, but for the tokens in which teammates have a part. Answers which of them
 * stay.
 */
export function withoutOwnTokens(
  before: string,
  after: string,
  theirs: ReadonlySet<string>,
): { text: string; staying: string[] } {
  const [was, now] = [before || '{}', after || '{}'].map((text) => parseJson(text) as TokenDocument) as [
    TokenDocument,
    TokenDocument,
  ];
  const wordsOf = (document: TokenDocument) => new Map([...sharedTokens(document), ...unsharedWords(document)]);
  const [former, latest] = [wordsOf(was), wordsOf(now)];
  const changed = [...new Set([...latest.keys(), ...former.keys()])].filter(
    (path) => !isSameValue(former.get(path), latest.get(path)),
  );
  const staying = changed.filter((path) => theirs.has(path));
  const next = structuredClone(now);
  for (const path of changed) {
    if (theirs.has(path)) continue;
    const value = getByDotPath(was, path);
    // A group says what it does for the tokens that stay in it, too.
    const group = path.slice(0, path.lastIndexOf('.') + 1);
    if (!sharedTokens(now).has(path) && value === undefined && staying.some((token) => token.startsWith(group)))
      continue;
    if (value === undefined) deleteByDotPath(next, path);
    else setByDotPath(next, path, value);
  }
  const held = emptyGroups(now);
  for (const group of emptyGroups(next)) if (!held.includes(group)) deleteByDotPath(next, group);
  return { text: editJson(after || '{}\n', now, next), staying };
}
