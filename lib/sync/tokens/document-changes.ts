/** What differs between a token document on the disk and the tokens that are known of it. */
import { canTravel } from '../../../common/sync/token-operations.ts';
import {
  deleteByDotPath,
  flattenTokens,
  getByDotPath,
  hasDottedName,
  isMetadata,
  isTokenLeaf,
  parentPaths,
  type TokenDocument,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { isRecord, isSameValue } from '../../../common/values/records.ts';
import type { TokenCrdt } from './token-register.ts';

export interface Difference {
  path: string;
  /** Null for nothing. A removal may be of a whole group. */
  value: TokenLeaf | null;
}

/**
 * The tokens that other copies can hold as well, each with the type that its groups give it. One with a dot in its name
 * can't be told from a token in a group.
 */
export const sharedTokens = (document: TokenDocument) => contentOf(document).tokens;

/** All that a document says beside its shared tokens, which stays with the document. */
export const unsharedWords = (document: TokenDocument) => contentOf(document).words;

function contentOf(document: TokenDocument) {
  const tokens = new Map<string, TokenLeaf>();
  const words = new Map<string, unknown>();
  function take(group: TokenDocument, prefix: string, outerType: unknown): void {
    const type = Object.hasOwn(group, '$type') ? group.$type : outerType;
    for (const [key, value] of Object.entries(group)) {
      const path = prefix + key;
      if (!isRecord(value) || !isSharedName(key, value)) words.set(path, value);
      else if (!isTokenLeaf(value)) take(value, `${path}.`, type);
      else if (!canTravel(path)) words.set(path, value);
      else tokens.set(path, type === undefined || Object.hasOwn(value, '$type') ? value : { ...value, $type: type });
    }
  }
  take(document, '', undefined);
  return { tokens, words };
}

/** What was done to a document that held the known tokens: first what was set, then what is gone. */
export function findEdits(
  document: TokenDocument,
  known: ReadonlyMap<string, TokenLeaf>,
  tokens = sharedTokens(document),
): Difference[] {
  const set = [...tokens].filter(([path, token]) => !isSameValue(token, known.get(path)));
  const gone = [...known.keys()].filter((path) => !tokens.has(path) && !isHeld(document, path)).sort();
  return [...set.map(([path, value]) => ({ path, value })), ...gone.map((path) => ({ path, value: null }))];
}

/**
 * What a document lacks to hold the known tokens and no others. What groups say of themselves doesn't travel, but goes with
 * the last of their tokens: `emptied` names the groups that had none for a while. Groups without anything go as well,
 * unless they `mayStay`.
 */
export function findChanges(
  document: TokenDocument,
  known: TokenCrdt,
  { emptied, mayStay }: { emptied: ReadonlySet<string>; mayStay: (group: string) => boolean | undefined },
): Difference[] {
  const wanted = known.live();
  const said = [...emptied].flatMap((group) => {
    const found = getByDotPath(document, group);
    const members = isRecord(found) && !isTokenLeaf(found) ? Object.entries(found) : [];
    return members.flatMap(([key, value]) => (isMetadata(key, value) ? [`${group}.${key}`] : []));
  });
  const gone = [...sharedTokens(document).keys()].filter((path) => !wanted.has(path));
  const rest = said.length + gone.length > 0 ? structuredClone(document) : document;
  for (const path of [...said, ...gone]) deleteByDotPath(rest, path);

  const inUse = new Set([...wanted.keys()].flatMap(parentPaths));
  const left = emptyGroups(rest).filter((group) => !inUse.has(group) && !mayStay(group));
  const tokens = sharedTokens(rest);
  const set = [...wanted].filter(([path, token]) => !isSameValue(token, tokens.get(path)) && !isHeld(rest, path));
  return [
    ...[...said, ...gone, ...left].map((path) => ({ path, value: null })),
    ...set.map(([path, value]) => ({ path, value })),
  ];
}

/** The outermost groups that hold nothing but others like them. */
export function emptyGroups(document: TokenDocument, prefix = ''): string[] {
  return Object.entries(document).flatMap(([key, value]) => {
    if (!isRecord(value) || isTokenLeaf(value) || !isSharedName(key, value)) return [];
    return isEmpty(value) ? [prefix + key] : emptyGroups(value, `${prefix}${key}.`);
  });
}

function isEmpty(group: unknown): boolean {
  return (
    isRecord(group) && Object.entries(group).every(([key, member]) => isSharedName(key, member) && isEmpty(member))
  );
}

const isSharedName = (key: string, value: unknown) =>
  (isTokenLeaf(value) ? !isMetadata(key, value) : canTravel(key)) && !key.includes('.');

/** Whether tokens with a dot in their name take the place of one at the path. They are never touched. */
function isHeld(document: TokenDocument, path: string): boolean {
  if (hasDottedName(document, path)) return true;
  const found = getByDotPath(document, path);
  if (!isRecord(found) || isTokenLeaf(found)) return false;
  const group = { group: found };
  return flattenTokens(group).length > sharedTokens(group).size;
}
