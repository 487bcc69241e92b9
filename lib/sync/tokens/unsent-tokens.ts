import { isInitial } from '../../../common/sync/clock.ts';
import type { ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { isGroupToken } from '../../../common/tokens/token-tree.ts';

/**
 * A group's own token that a document had before such tokens travelled. It is nobody's work: each branch has it, and where
 * one doesn't take it, that holds nothing up.
 */
export const isFromBefore = ({ op }: ScopedTokenOp): boolean => isInitial(op.hlc) && isGroupToken(op.path);

/** What was changed here, of all that a branch has yet to get. */
export const unsentChanges = (outbox: readonly ScopedTokenOp[]): ScopedTokenOp[] =>
  outbox.filter((op) => !isFromBefore(op));
