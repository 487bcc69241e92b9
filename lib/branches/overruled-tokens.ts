/** Tokens that two branches have both changed. Where these are joined, the later value stays and the other one is gone. */
import { compareHlc, encodeHlc, isInitial } from '../../common/sync/clock.ts';
import type { ScopedTokenOp } from '../../common/sync/token-operations.ts';
import { shownPath } from '../../common/tokens/token-tree.ts';
import { isSameValue } from '../../common/values/records.ts';
import { pullTokenOps } from '../cloud/token-operations.ts';
import type { Copy } from '../sync/copy.ts';

/** Those of which `target` has the later value, as people read them. */
export async function findOverruledTokens({ config }: Copy, source: string, target: string): Promise<string[]> {
  const [own, others] = await Promise.all(
    [source, target].map(async (branch) => (await pullTokenOps({ ...config, branch }, '')).ops),
  );
  // What both branches hold is no clash. A change of `source` that `target` has heard of, or one
  // of `target` that `source` knows, was there before or has been joined already.
  const [known, latest] = [new Set(own?.map(changeOf)), latestOf(others)];
  const heard = new Set(others?.map(changeOf));
  const isOverruled = (change: ScopedTokenOp) => {
    const other = latest.get(tokenOf(change));
    const areOfBoth = other && !heard.has(changeOf(change)) && !known.has(changeOf(other)) && !isInitial(change.op.hlc);
    return areOfBoth && compareHlc(other.op.hlc, change.op.hlc) > 0 && !isSameValue(other.op.value, change.op.value);
  };
  // Only the last change to each token counts, since `source` itself has replaced the ones before
  // it.
  const overruled = [...latestOf(own).values()].filter(isOverruled);
  // Tokens of several brands or layers can share a path, which is then named once.
  return [...new Set(overruled.map(({ op }) => shownPath(op.path)))];
}

const tokenOf = ({ brand, layer, op }: ScopedTokenOp) => JSON.stringify([brand, layer, op.path]);
/**
 * Tells whether two branches hold the very same change: it takes the time as well as the token,
 * but not the value.
 */
const changeOf = (change: ScopedTokenOp) => `${encodeHlc(change.op.hlc)} ${tokenOf(change)}`;

function latestOf(changes: readonly ScopedTokenOp[] = []): Map<string, ScopedTokenOp> {
  const latest = new Map<string, ScopedTokenOp>();
  for (const change of changes) {
    const before = latest.get(tokenOf(change));
    // The order of the list doesn't matter, except that of two changes with equal clocks the first
    // one stays.
    if (!before || compareHlc(change.op.hlc, before.op.hlc) > 0) latest.set(tokenOf(change), change);
  }
  return latest;
}
