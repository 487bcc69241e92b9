/** What differs between a token document on the disk and the tokens that are known of it. */
import { canTravel } from '../../../common/sync/token-operations.ts';
import { groupsType } from '../../../common/tokens/token-changes.ts';
import {
  deleteByDotPath,
  flattenTokens,
  getByDotPath,
  hasDottedName,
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

/** The tokens that other copies can hold as well, each with the type that its groups give it. */
export function sharedTokens(document: TokenDocument): Map<string, TokenLeaf> {
  const tokens = flattenTokens(document).filter(
    // One with a dot in its name can't be told from a token in a group.
    ({ path, token }) => canTravel(path) && getByDotPath(document, path) === token,
  );
  return new Map(tokens.map(({ path, token }) => [path, withType(document, path, token)]));
}

/** What was done to a document that held the known tokens: first what was set, then what is gone. */
export function findEdits(document: TokenDocument, known: ReadonlyMap<string, TokenLeaf>): Difference[] {
  const tokens = sharedTokens(document);
  const set = [...tokens].filter(([path, token]) => !isSameValue(token, known.get(path)));
  const gone = [...known.keys()].filter((path) => !tokens.has(path) && !isHeld(document, path)).sort();
  return [...set.map(([path, value]) => ({ path, value })), ...gone.map((path) => ({ path, value: null }))];
}

/**
 * Of tokens that were set, those that were taken away first, and made again behind others of their group. So they have to
 * travel, or each copy would have them in another place. Tokens that only changed places are as they were.
 */
export function findMadeAgain(document: TokenDocument, set: readonly string[], known: TokenCrdt): Set<string> {
  const places = new Map([...known.registers].map(([path, { isAdded }], place) => [path, isAdded ? Infinity : place]));
  const candidates = new Set(set.filter((path) => Number.isFinite(places.get(path))));
  const made = new Set<string>();
  if (candidates.size === 0) return made;
  /** By group: how far down the last of its tokens stood. */
  const reached = new Map<string, number>();
  for (const path of sharedTokens(document).keys()) {
    const place = places.get(path) ?? Infinity;
    const group = path.slice(0, Math.max(0, path.lastIndexOf('.')));
    if (candidates.has(path) && place < (reached.get(group) ?? -1)) made.add(path);
    else for (const above of ['', ...parentPaths(path)]) reached.set(above, Math.max(place, reached.get(above) ?? -1));
  }
  return made;
}

/**
 * What a document lacks to hold the known tokens and no others. What groups say of themselves doesn't travel, but goes with
 * the last of their tokens: `emptied` names the groups that had none for a while. Groups without anything go as well,
 * unless they were never more.
 */
export function findChanges(
  document: TokenDocument,
  known: TokenCrdt,
  { emptied, placeholders }: { emptied: ReadonlySet<string>; placeholders: readonly string[] },
): Difference[] {
  const wanted = known.live();
  const said = [...emptied].flatMap((group) => {
    const found = getByDotPath(document, group);
    const members = isRecord(found) && !isTokenLeaf(found) ? Object.keys(found) : [];
    return members.filter((key) => key.startsWith('$')).map((key) => `${group}.${key}`);
  });
  const gone = [...sharedTokens(document).keys()].filter((path) => !wanted.has(path));
  const rest = said.length + gone.length > 0 ? structuredClone(document) : document;
  for (const path of [...said, ...gone]) deleteByDotPath(rest, path);

  const inUse = new Set([...wanted.keys()].flatMap(parentPaths));
  const left = emptyGroups(rest).filter((group) => !inUse.has(group) && !placeholders.includes(group));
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
    if (!isRecord(value) || isTokenLeaf(value) || !isGroupName(key)) return [];
    return isEmpty(value) ? [prefix + key] : emptyGroups(value, `${prefix}${key}.`);
  });
}

function isEmpty(group: unknown): boolean {
  return isRecord(group) && Object.entries(group).every(([key, member]) => isGroupName(key) && isEmpty(member));
}

const isGroupName = (key: string) => canTravel(key) && !key.includes('.');

/** Whether tokens with a dot in their name take the place of one at the path. They are never touched. */
function isHeld(document: TokenDocument, path: string): boolean {
  if (hasDottedName(document, path)) return true;
  const found = getByDotPath(document, path);
  return (
    isRecord(found) && !isTokenLeaf(found) && flattenTokens(found).some(({ path: below }) => !isShared(found, below))
  );
}

function isShared(document: TokenDocument, path: string): boolean {
  return canTravel(path) && isTokenLeaf(getByDotPath(document, path));
}

function withType(document: TokenDocument, path: string, token: TokenLeaf): TokenLeaf {
  const type = Object.hasOwn(token, '$type') ? undefined : groupsType(document, path);
  return type === undefined ? token : { ...token, $type: type };
}
