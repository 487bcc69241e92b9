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
  // Such a studio may have left its deletions among the others.
  const { ops, outbox } = withoutGroupTokens(slice).slice;
  // Where it has read on since, that has to be heard once more.
  const known = apart ?? { cursor: '', ops: [], outbox: [] };
  const all = [...ops];
  for (const { place, ...op } of known.ops) all.splice(place, 0, op);
  return { ...slice, cursor: known.cursor, ops: all, outbox: [...outbox, ...known.outbox] };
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
