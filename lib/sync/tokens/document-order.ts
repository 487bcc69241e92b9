/**
 * Where tokens stand in a document. Those that were there from the first stay where their owner has them. Those that
 * were added later stand behind them, as the cloud heard of them: so all copies end with the same text.
 */
import { flattenTokens, parentPaths, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import type { TokenCrdt } from './token-register.ts';

/**
 * The tokens whose places are decided by others than the owner. One that was there from the first, and comes back,
 * needs all others to find its own. So does a stray one, which stands elsewhere in the document.
 */
export function decidedOrder(document: TokenDocument, known: TokenCrdt, strays: ReadonlySet<string>): string[] {
  const isAdded = (path: string) => known.registers.get(path)?.isAdded === true;
  const { added = [], others = [] } = Object.groupBy(known.live().keys(), (path) =>
    isAdded(path) ? 'added' : 'others',
  );
  const present = flattenTokens(document).flatMap(({ path }) => (isAdded(path) || strays.has(path) ? [] : [path]));
  const firstOf = new Map(
    present.toReversed().flatMap((path) => [path, ...parentPaths(path)].map((one) => [one, path])),
  );
  /** By the token that they stand before, the last first. */
  const back = new Map<string | undefined, string[]>();
  let next: string | undefined;
  for (const path of others.toReversed()) {
    if (firstOf.get(path) === path) {
      next = path;
      continue;
    }
    const place = next && firstOf.get(whereTheyPart(next, path));
    const together = back.get(place);
    if (together) together.push(path);
    else back.set(place, [path]);
  }
  if (back.size === 0) return added;
  const backAt = (place?: string) => back.get(place)?.toReversed() ?? [];
  return [...present.flatMap((path) => [...backAt(path), path]), ...backAt(), ...added];
}

/** The token, or the group around it, that stands beside the other or beside a group around that. */
function whereTheyPart(path: string, other: string): string {
  return [...parentPaths(path), path].find((one) => one !== other && !other.startsWith(`${one}.`)) ?? path;
}

/**
 * Finds the tokens that were taken away first, and then made again behind others of their group. These have to
 * travel, or each copy would have them in another place. Tokens that only changed places are as they were.
 */
export function findMadeAgain(paths: Iterable<string>, set: readonly string[], known: TokenCrdt): Set<string> {
  const places = new Map([...known.registers].map(([path, { isAdded }], place) => [path, isAdded ? Infinity : place]));
  const candidates = new Set(set.filter((path) => Number.isFinite(places.get(path))));
  const made = new Set<string>();
  if (candidates.size === 0) return made;
  /** By group: how far down the last of its tokens stood. */
  const reached = new Map<string, number>();
  for (const path of paths) {
    const place = places.get(path) ?? Infinity;
    const groups = ['', ...parentPaths(path)];
    if (candidates.has(path) && place < (reached.get(groups.at(-1) as string) ?? -1)) made.add(path);
    else for (const group of groups) reached.set(group, Math.max(place, reached.get(group) ?? -1));
  }
  return made;
}
