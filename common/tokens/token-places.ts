/**
 * What a token may be called and where it may lie: the one rule for tokens that are made here. What a file holds already,
 * or others have made, is taken as it is, and the token build names what clashes.
 */

import type { TokenLayers } from './token-layers.ts';
import { tokenPathToCssVar } from './token-names.ts';
import {
  flattenTokens,
  getByDotPath,
  hasDottedName,
  hasTokenAt,
  parentPaths,
  shownPath,
  type TokenDocument,
} from './token-tree.ts';

/** Null where the document has room for a token, a new one or another value for the one that is there. */
export function whyNoPlace(document: TokenDocument | undefined, path: string): string | null {
  if (hasDottedName(document, path)) {
    return `A name in "${path}" has a dot, so that the token can only be changed in its file.`;
  }
  if (!hasTokenAt(document, path) && !canBeNamed(path)) return notAName(path);
  const taken = pathInTheWay(document, path);
  if (taken === null) return null;
  return taken === path
    ? `"${path}" is a group of tokens. Choose another name.`
    : `"${taken}" is a token, so there can be no "${path}" below it.`;
}

/** Null when the paths have custom properties of their own beside all others, in whatever layer. */
export function whyNameTaken(others: Iterable<string>, made: readonly string[], cssPrefix: string): string | null {
  const clashes = findNameClashes([...others, ...made], cssPrefix);
  for (const path of made) {
    const name = tokenPathToCssVar(path, cssPrefix);
    const other = clashes.get(name)?.find((one) => one !== path);
    if (other !== undefined) return `"${other}" has the custom property ${name} already. Choose another name.`;
  }
  return null;
}

/** Null when the tokens that `layers` has beside those from before may have their names. */
export function whyNotNamed(layers: TokenLayers, before: TokenLayers, cssPrefix: string): string | null {
  const known = new Set(tokenPaths(before));
  const paths = tokenPaths(layers);
  const made = paths.filter((path) => !known.has(path));
  const nameless = made.find((path) => !canBeNamed(path));
  return nameless === undefined ? whyNameTaken(paths, made, cssPrefix) : notAName(nameless);
}

export function tokenPaths(layers: TokenLayers): string[] {
  return [...layers.values()].flatMap((document) => flattenTokens(document).map(({ path }) => path));
}

/** Such names are metadata, can't be referred to or reach behind the document's own keys. */
function canBeNamed(path: string): boolean {
  return !shownPath(path)
    .split('.')
    .some((key) => /^(\$.*|__proto__|prototype|constructor|)$|[{}]/.test(key));
}

const notAName = (path: string) => `"${path}" can't be the name of a token.`;

/** What writing a token at `path` would bury or destroy: a token above it, or a group of tokens in its place. */
export function pathInTheWay(document: TokenDocument | undefined, path: string): string | null {
  const tokenAbove = parentPaths(path).find((parent) => hasTokenAt(document, parent));
  if (tokenAbove !== undefined) return tokenAbove;
  const isGroup = !hasTokenAt(document, path) && flattenTokens({ group: getByDotPath(document, path) }).length > 0;
  return isGroup ? path : null;
}

/**
 * By custom property: the tokens that would all define it, so that only one of their values could count. The same path
 * in several layers is one token.
 */
export function findNameClashes(paths: Iterable<string>, cssPrefix = ''): Map<string, string[]> {
  const byName = Map.groupBy(new Set(paths), (path) => tokenPathToCssVar(path, cssPrefix));
  return new Map([...byName].filter(([, sharing]) => sharing.length > 1));
}

/** Null when there is nothing to warn of. */
export function formatNameClashes(clashes: Map<string, string[]>): string | null {
  if (clashes.size === 0) return null;
  return [
    'Warning: tokens share a custom property, so that only one of their values counts. Rename all but one:',
    ...[...clashes].map(([name, paths]) => `  ${name}: ${paths.join(', ')}`),
  ].join('\n');
}
