import { shownPath } from '../tokens/token-tree.ts';
import type { Reason } from './reasons.ts';

/** A moment by wall clock, counter and copy. Later ones win. */
export interface Hlc {
  millis: number;
  counter: number;
  /** The copy of the project whose clock it is. */
  node: string;
}

export interface TokenOp {
  /** Where the token stands in its document, with dots. */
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

/** No real token comes near it. What is nested without end leaves no stack to whoever reads a document. */
const MAX_DEPTH = 64;

/** Whether every copy can hold a token at the path. Names that begin with "$" are no tokens', but for a group's own. */
export function canTravel(path: string): boolean {
  const keys = shownPath(path).split('.');
  return keys.length <= MAX_DEPTH && !keys.some((key) => /^(\$.*|__proto__|)$/.test(key));
}

/** Whether every copy can hold what becomes of the token. */
export const canBeHeld = ({ path, value }: Pick<TokenOp, 'path' | 'value'>): boolean =>
  canTravel(path) && !isDeeperThan(MAX_DEPTH, value);

function isDeeperThan(depth: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return depth === 0 || Object.values(value).some((member) => isDeeperThan(depth - 1, member));
}

/**
 * Sent in place of a group's own token that was deleted, since a plain deletion means nothing: text studios send one for
 * each such token that they hear of. They bear this value, and stylesheets leave it out.
 */
export const DELETED_GROUP_TOKEN = {
  $value: '',
  $type: 'string',
  $extensions: { 'com.corvalen': { isDeleted: true } },
};

/** How a pass over a branch's tokens ended. */
export interface TokenSyncResult {
  /** Operations that the cloud didn't have before. */
  pushed: number;
  /** Everything that was heard, what was sent from here included. */
  pulled: number;
  /** The documents that were changed on the disk. */
  written: { brand: string; layer: string }[];
  /** How many operations came for layers that this project doesn't declare. They are kept for when it does. */
  unrepresentable: { layer: string; ops: number }[];
}

/** How a pass ended that also took the documents which travel as whole texts. */
export interface TokenSyncReply extends TokenSyncResult {
  /** The texts that were written here, by their paths in the project. */
  texts: string[];
  /** Why not everything that was changed here is in the cloud. Left out where it is. */
  reasons?: Reason[];
  /** Which tokens no stylesheet gets, since they refer to nothing, in sentences. */
  brokenReferences?: string;
  /** The folder of what was replaced though the cloud didn't have it, as a path in the project. */
  replacedIn?: string;
  /** Files that a power cut had emptied, and that were taken from the cloud again, by their paths in the project. */
  refilled?: string[];
}
