import type { ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { TransportError } from '../../account/control-plane.ts';
import type { TransportConfig } from '../../cloud/project-requests.ts';
import { pushTokenOps } from '../../cloud/token-operations.ts';

export interface PushEnd {
  stored: number;
  /** The operations that the cloud will not have, whatever is sent with them. */
  refused: { op: ScopedTokenOp; reason: string }[];
  /** Why the rest didn't get there. */
  failure: Error | null;
}

/**
 * Sends everything at once. One operation that is refused would hold up all others, so that they are sent without it.
 */
export async function pushTokens(config: TransportConfig, ops: readonly ScopedTokenOp[]): Promise<PushEnd> {
  try {
    return { stored: await pushTokenOps(config, ops), refused: [], failure: null };
  } catch (error) {
    const isRefusal = error instanceof TransportError && [400, 422].includes(error.status);
    if (!isRefusal) return { stored: 0, refused: [], failure: error as Error };
    const [first] = ops;
    if (first && ops.length === 1) return { stored: 0, refused: [{ op: first, reason: error.message }], failure: null };
  }
  const half = Math.ceil(ops.length / 2);
  const one = await pushTokens(config, ops.slice(0, half));
  if (one.failure) return one;
  const other = await pushTokens(config, ops.slice(half));
  return {
    stored: one.stored + other.stored,
    refused: [...one.refused, ...other.refused],
    failure: other.failure,
  };
}
