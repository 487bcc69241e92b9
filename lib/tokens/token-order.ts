import { flattenTokens, isMetadata, isTokenLeaf, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';

/**
 * The document with the tokens at `paths` in that order, behind whatever else their groups hold. A group that has no other
 * tokens stands where its first one does.
 */
export function inOrder(document: TokenDocument, paths: readonly string[]): TokenDocument {
  const places = new Map(paths.map((path, place) => [path, place]));

  function arranged(group: TokenDocument, prefix: string): TokenDocument {
    const members = Object.entries(group).map(([key, value]) => {
      if (isMetadata(key, value) || !isRecord(value)) return { entry: [key, value], place: -1 };
      const path = prefix + key;
      const tokens = flattenTokens({ [path]: value }).map((token) => places.get(token.path) ?? -1);
      const entry = [key, isTokenLeaf(value) ? value : arranged(value, `${path}.`)];
      return { entry, place: Math.min(...(tokens.length > 0 ? tokens : [-1])) };
    });
    return Object.fromEntries(members.sort((a, b) => a.place - b.place).map(({ entry }) => entry));
  }

  return arranged(document, '');
}
