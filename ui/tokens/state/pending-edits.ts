import type { TokenLeaf } from '../../../common/token-tree.ts';

/** A change of one token that isn't saved yet. */
export interface PendingTokenEdit {
  layer: string;
  path: string;
  /** As edited; a deletion holds a token whose value is the empty text. */
  token: TokenLeaf;
  kind: 'create' | 'update' | 'delete';
  /** Set when the change belongs to this mode's overlay and not to the layer itself. */
  mode?: string;
}

/** By `tokenEditKey`: one entry for each token and place, the last change wins. */
export type PendingEdits = ReadonlyMap<string, PendingTokenEdit>;

export function tokenEditKey(layer: string, path: string, mode?: string): string {
  return mode ? `${mode}:${layer}:${path}` : `${layer}:${path}`;
}
