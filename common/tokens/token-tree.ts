/** Token documents: trees in the DTCG format, whose tokens are addressed by the keys from the root, joined by dots. */
import { isRecord } from '../values/records.ts';

export type TokenDocument = Record<string, unknown>;

export type TokenLeaf = Record<string, unknown> & { $value: unknown };

export interface FlatToken {
  path: string;
  token: TokenLeaf;
}

export function isTokenLeaf(value: unknown): value is TokenLeaf {
  return isRecord(value) && Object.hasOwn(value, '$value');
}

/** What a group or a document says of itself, and no token: "$type", but not a group's own token. */
export function isMetadata(key: string, value: unknown): boolean {
  return key.startsWith('$') && !(key === '$root' && isTokenLeaf(value));
}

/** Whether the token at the path is a group's own. */
export function isGroupToken(path: string): boolean {
  return path.endsWith('.$root');
}

/** As people read it. A group's own token goes by the group's name; only references give the path in full. */
export function shownPath(path: string): string {
  return isGroupToken(path) ? path.slice(0, path.lastIndexOf('.')) : path;
}

/** Every token in document order. */
export function flattenTokens(tree: TokenDocument | undefined, prefix = ''): FlatToken[] {
  return Object.entries(tree ?? {}).flatMap(([key, value]) => {
    if (isMetadata(key, value) || !isTree(value)) return [];
    const path = prefix ? `${prefix}.${key}` : key;
    return isTokenLeaf(value) ? [{ path, token: value }] : flattenTokens(value, path);
  });
}

/** By the first part of the path, in order of appearance. */
export function groupTokensByCategory(tokens: readonly FlatToken[]): Map<string, FlatToken[]> {
  return Map.groupBy(tokens, ({ path }) => categoryOf(path));
}

export function categoryOf(path: string): string {
  return path.split('.', 1)[0] as string;
}

export function getByDotPath(tree: TokenDocument | undefined, path: string): unknown {
  let value: unknown = tree;
  for (const key of path.split('.')) {
    if (!isTree(value) || !Object.hasOwn(value, key)) return undefined;
    value = value[key];
  }
  return value;
}

export function hasTokenAt(tree: TokenDocument | undefined, path: string): boolean {
  return isTokenLeaf(getByDotPath(tree, path));
}

/** Whether there is such a token, but no way to it: "1.5" reads as "5" in "1". */
export function hasDottedName(tree: TokenDocument | undefined, path: string): boolean {
  return !hasTokenAt(tree, path) && endsAtToken(tree, path);
}

function endsAtToken(value: unknown, path: string): boolean {
  if (!isTree(value) || isTokenLeaf(value)) return false;
  return Object.entries(value).some(([key, next]) =>
    key === path ? isTokenLeaf(next) : path.startsWith(`${key}.`) && endsAtToken(next, path.slice(key.length + 1)),
  );
}

/** Changes the tree, creating groups on the way. Refuses a path that would reach behind the tree's own keys. */
export function setByDotPath(tree: TokenDocument, path: string, value: unknown): void {
  const keys = path.split('.');
  if (keys.includes('__proto__')) {
    throw new Error(`"${path}" cannot be the path of a token.`);
  }
  const last = keys.pop() as string;
  let group = tree;
  for (const key of keys) {
    const next = Object.hasOwn(group, key) ? group[key] : undefined;
    if (isTree(next)) {
      group = next;
    } else {
      const created = {};
      group[key] = created;
      group = created;
    }
  }
  group[last] = value;
}

/** Changes the tree and tells whether there was anything to remove. Groups that become empty stay. */
export function deleteByDotPath(tree: TokenDocument, path: string): boolean {
  const at = path.lastIndexOf('.');
  const group = at === -1 ? tree : getByDotPath(tree, path.slice(0, at));
  const key = path.slice(at + 1);
  return isTree(group) && Object.hasOwn(group, key) && delete group[key];
}

/** The groups above a path, the outermost first: "a.b.c" lies in "a" and "a.b". */
export function parentPaths(path: string): string[] {
  const keys = path.split('.');
  return keys.slice(1).map((_, index) => keys.slice(0, index + 1).join('.'));
}

/** The path inside a value that is one whole reference, such as "{color.brand}". */
export function referenceTarget(value: unknown): string | null {
  return (typeof value === 'string' && /^\{\s*([^{}]+?)\s*\}$/.exec(value)?.[1]) || null;
}

/** Lists count as groups here, so that nothing in a document is passed over. */
function isTree(value: unknown): value is TokenDocument {
  return typeof value === 'object' && value !== null;
}
