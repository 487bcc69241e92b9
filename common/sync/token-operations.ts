/** A moment by wall clock, counter and copy. Later ones win. */
export interface Hlc {
  millis: number;
  counter: number;
  /** The copy of the project whose clock it is. */
  node: string;
}

export interface TokenOp {
  /** Of the token in its document, with dots. */
  path: string;
  hlc: Hlc;
  /** The whole token; null for one that was deleted. */
  value: Record<string, unknown> | null;
}

/** An operation with the document that it belongs to. */
export interface ScopedTokenOp {
  brand: string;
  /** A layer of the token layout, or the one of a mode's overlay. */
  layer: string;
  op: TokenOp;
}
