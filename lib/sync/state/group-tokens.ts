/** The operations on tokens that groups have of their own lie apart in the state, where studios up to 0.1.0 leave them alone. */
import type { ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { isGroupToken } from '../../../common/tokens/token-tree.ts';

interface KnownOps {
  cursor: string;
  ops: ScopedTokenOp[];
  outbox: ScopedTokenOp[];
}

/** Of one branch. */
export interface GroupTokenOps extends KnownOps {
  /** What was heard up to there has none besides these. */
  cursor: string;
  /** Each with its place among all that are known. */
  ops: (ScopedTokenOp & { place: number })[];
}

export function withGroupTokens<Slice extends KnownOps>(slice: Slice, apart: GroupTokenOps | undefined): Slice {
  // A studio that passes over them has read on since: everything has to be heard once more.
  if (apart?.cursor !== slice.cursor) return { ...slice, cursor: '' };
  const ops = [...slice.ops];
  for (const { place, ...op } of apart.ops) ops.splice(place, 0, op);
  return { ...slice, ops, outbox: [...slice.outbox, ...apart.outbox] };
}

export function withoutGroupTokens<Slice extends KnownOps>(slice: Slice): { slice: Slice; apart: GroupTokenOps } {
  const isApart = ({ op }: ScopedTokenOp) => isGroupToken(op.path);
  const { cursor, ops, outbox } = slice;
  return {
    slice: { ...slice, ops: ops.filter((op) => !isApart(op)), outbox: outbox.filter((op) => !isApart(op)) },
    apart: {
      cursor,
      ops: ops.flatMap((op, place) => (isApart(op) ? [{ ...op, place }] : [])),
      outbox: outbox.filter(isApart),
    },
  };
}
