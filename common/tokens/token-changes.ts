import { mergeChange } from '../values/merge-change.ts';
import { isRecord } from '../values/records.ts';
import type { TokenLayoutSummary } from './token-files.ts';
import type { TokenLayers } from './token-layers.ts';
import { valueText } from './token-notation.ts';
import { pathInTheWay } from './token-places.ts';
import type { TokenMode } from './token-preflight.ts';
import {
  deleteByDotPath,
  getByDotPath,
  hasDottedName,
  hasTokenAt,
  isTokenLeaf,
  parentPaths,
  setByDotPath,
  type TokenDocument,
} from './token-tree.ts';

/** A change of one token in a brand's documents. */
export interface TokenChange {
  layer: string;
  /** The mode whose overlay it belongs to. Without one it belongs to the layer itself. */
  mode?: string;
  path: string;
  /** A token, or what a group says of itself, such as "color.$description". Null takes away what is there. */
  value: unknown;
  /**
   * What the change was made from, null for nothing: only what differs from it is written. Without it the value takes the
   * place of whatever is there.
   */
  before?: unknown;
}

/** Changes to save together: all of them or none. */
export interface TokenSave {
  changes: TokenChange[];
  /** The brand that they were made for. While another is the active one, nothing is saved. */
  brand?: string;
  /** Set by the agent: what its run does to the tokens. */
  tokenMode?: TokenMode;
}

/** A brand's documents. */
export interface TokenDocuments {
  base: TokenLayers;
  /** By mode and layer. */
  overlays: Record<string, Record<string, TokenDocument>>;
}

export function documentOf({ base, overlays }: TokenDocuments, layer: string, mode?: string): TokenDocument {
  return (mode ? overlays[mode]?.[layer] : base.get(layer)) ?? {};
}

export interface AppliedChanges {
  /** Copies of what was read, with the changes. */
  documents: TokenDocuments;
  /** Each as a change of what was read; null for one whose place is gone, or taken by tokens that it would destroy. */
  applied: ((TokenChange & { isClash: boolean }) | null)[];
  /** The paths of the changes without a place. */
  lost: string[];
  /** Paths where others have changed the same, with their values. In the documents the change wins. */
  clashes: string[];
}

export function applyChanges(
  read: TokenDocuments,
  { modes }: Pick<TokenLayoutSummary, 'modes'>,
  changes: readonly TokenChange[],
): AppliedChanges {
  const documents = structuredClone(read);
  const applied: AppliedChanges['applied'] = changes.map(() => null);
  const lost: string[] = [];
  const clashes = new Set<string>();

  function documentFor({ layer, mode }: TokenChange): TokenDocument | undefined {
    if (!mode) return documents.base.get(layer);
    if (!modes?.contexts.includes(mode) || !modes.layers.includes(layer)) return undefined;
    documents.overlays[mode] ??= {};
    documents.overlays[mode][layer] ??= {};
    return documents.overlays[mode][layer];
  }

  function apply({ mode, ...place }: TokenChange): AppliedChanges['applied'][number] {
    // The layer itself holds the default mode's values.
    const change = !mode || mode === modes?.default ? place : { ...place, mode };
    const document = documentFor(change);
    if (!document || !hasPlace(documents.base, document, change)) return null;
    const { path, value, before } = change;
    const found = getByDotPath(document, path);
    // An empty group gives way to a token.
    const now = isTokenLeaf(value) && !isTokenLeaf(found) ? undefined : found;
    const theirs = isTokenLeaf(now) ? `${path} (${valueText(now.$value)})` : path;
    const wanted =
      (now === undefined || before === undefined ? withoutGroupsType(document, path, value) : value) ?? undefined;
    let isClash = false;
    const onClash = () => {
      isClash = true;
      clashes.add(theirs);
    };
    const merged = before === undefined ? wanted : mergeChange(before ?? undefined, wanted, now, onClash);
    if (merged === undefined) deleteByDotPath(document, path);
    else setByDotPath(document, path, merged);
    return { ...change, before: now ?? null, value: merged ?? null, isClash };
  }

  // What is taken away may make room for a token above or below it, wherever the two stand in the list.
  const places = [...changes.keys()].sort((a, b) => Number(isRemoval(changes[b])) - Number(isRemoval(changes[a])));
  for (const place of places) {
    const change = changes[place] as TokenChange;
    applied[place] = apply(change);
    if (applied[place] === null) lost.push(change.path);
  }
  return { documents, applied, lost, clashes: [...clashes] };
}

function isRemoval(change: TokenChange | undefined): boolean {
  return change?.value === null;
}

function hasPlace(base: TokenLayers, document: TokenDocument, change: TokenChange): boolean {
  const { layer, mode, path, value, before } = change;
  const taken = pathInTheWay(document, path);
  // A token may have become a group, whose tokens nobody meant to take away.
  if (value === null) return taken !== path || (isRecord(before) && !isTokenLeaf(before));
  if (taken !== null || hasDottedName(document, path)) return false;
  if (before === undefined) return true;
  const isGone = isTokenLeaf(before) && !hasTokenAt(document, path);
  return !isGone && (mode === undefined || hasTokenAt(base.get(layer), path));
}

/**
 * A token that comes from elsewhere says its type, whether or not its group there had the same. New ones leave out what
 * their group says here, also those that are made here: the file then reads alike on all machines.
 */
function withoutGroupsType(document: TokenDocument, path: string, value: unknown): unknown {
  if (!isTokenLeaf(value) || value.$type === undefined) return value;
  const present = getByDotPath(document, path);
  if (isTokenLeaf(present) && Object.hasOwn(present, '$type')) return value;
  const { $type, ...token } = value;
  return $type === groupsType(document, path) ? token : value;
}

/** The type that the groups around a path give to tokens without one. */
export function groupsType(document: TokenDocument, path: string): unknown {
  const groups = [document, ...parentPaths(path).map((parent) => getByDotPath(document, parent))].filter(isRecord);
  return groups.findLast((group) => Object.hasOwn(group, '$type'))?.$type;
}
