import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import {
  deleteByDotPath,
  flattenTokens,
  getByDotPath,
  hasTokenAt,
  isTokenLeaf,
  parentPaths,
  setByDotPath,
  type TokenDocument,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';

/** A change of one token that isn't saved yet. */
export interface PendingTokenEdit {
  layer: string;
  path: string;
  /** As edited; a deletion holds a token whose value is the empty text. */
  token: TokenLeaf;
  /** As the file had it when it was last read; missing for a new token. Only what differs from it is written. */
  before?: TokenLeaf;
  kind: 'create' | 'update' | 'delete';
  /** Set when the change belongs to this mode's overlay and not to the layer itself. */
  mode?: string;
}

/** By `tokenEditKey`: one entry for each token and place, the last change wins. */
export type PendingEdits = ReadonlyMap<string, PendingTokenEdit>;

/** The active brand's documents. They are values: an edit replaces what it touches by a copy. */
export interface TokenDocuments {
  base: TokenLayers;
  /** By mode and layer. */
  overlays: Record<string, TokenLayers>;
}

export function tokenEditKey(layer: string, path: string, mode?: string): string {
  return mode ? `${mode}:${layer}:${path}` : `${layer}:${path}`;
}

export function documentOf({ base, overlays }: TokenDocuments, layer: string, mode?: string): TokenDocument {
  return (mode ? overlays[mode]?.[layer] : base[layer]) ?? {};
}

export function variesByMode({ modes }: TokenLayoutSummary, layer: string): boolean {
  return modes?.layers.includes(layer) ?? false;
}

export function applyEdit(documents: TokenDocuments, edit: PendingTokenEdit): TokenDocuments {
  const { layer, path, mode } = edit;
  const document = copyTowards(documentOf(documents, layer, mode), path);
  write(document, edit);
  const { base, overlays } = documents;
  return mode
    ? { base, overlays: { ...overlays, [mode]: { ...overlays[mode], [layer]: document } } }
    : { base: { ...base, [layer]: document }, overlays };
}

export interface AppliedEdits {
  documents: TokenDocuments;
  /** Those that have a place, as changes of what was read. */
  edits: PendingEdits;
  /** Paths whose place is gone, or taken by something that the edit would destroy. */
  lost: string[];
  /** Where others have changed the same, with their values. The edit goes before. */
  clashes: string[];
}

/** Puts edits onto a copy of documents that were read again. */
export function applyEdits(read: TokenDocuments, layout: TokenLayoutSummary, edits: PendingEdits): AppliedEdits {
  // The spread brings what a clone leaves behind: the layers' order.
  const documents = {
    base: { ...read.base, ...structuredClone(read.base) },
    overlays: structuredClone(read.overlays),
  };
  const applied = new Map(edits);
  const lost: string[] = [];
  const clashes = new Set<string>();
  // A deleted token may have made room for one above or below it, wherever the two stand in the order of edits.
  const deletionsFirst = [...edits].sort(([, a], [, b]) => Number(b.kind === 'delete') - Number(a.kind === 'delete'));
  for (const [key, edit] of deletionsFirst) {
    const { layer, path, mode, kind, before } = edit;
    const isDeletion = kind === 'delete';
    const document = placeOf(documents, layout, edit);
    const now = tokenAt(document, path);
    const isGone = kind === 'update' && before !== undefined && now === undefined;
    const isOrphan = mode !== undefined && !isDeletion && !hasTokenAt(documents.base[layer], path);
    if (!document || isGone || isOrphan || (!isDeletion && pathInTheWay(document, path) !== null)) {
      applied.delete(key);
      lost.push(path);
      continue;
    }
    const wanted = isDeletion ? undefined : edit.token;
    const theirs = now ? `${path} (${valueText(now.$value)})` : path;
    const merged = mergeChange(before, wanted, now, () => clashes.add(theirs)) as TokenLeaf | undefined;
    if (merged) setByDotPath(document, path, merged);
    else deleteByDotPath(document, path);
    applied.set(key, { ...edit, before: now, token: merged ?? edit.token });
  }
  return { documents, edits: applied, lost, clashes: [...clashes] };
}

/** Undefined where there is none. */
export function tokenAt(document: TokenDocument | undefined, path: string): TokenLeaf | undefined {
  const found = getByDotPath(document, path);
  return isTokenLeaf(found) ? found : undefined;
}

function placeOf({ base, overlays }: TokenDocuments, layout: TokenLayoutSummary, { layer, mode }: PendingTokenEdit) {
  if (!mode) return Object.hasOwn(base, layer) ? base[layer] : undefined;
  if (!layout.modes?.contexts.includes(mode) || !variesByMode(layout, layer)) return undefined;
  overlays[mode] ??= {};
  overlays[mode][layer] ??= {};
  return overlays[mode][layer];
}

function write(document: TokenDocument, { path, token, kind }: PendingTokenEdit): void {
  if (kind === 'delete') deleteByDotPath(document, path);
  else setByDotPath(document, path, token);
}

/** What writing a token at `path` would bury or destroy: a token above it, or a group of tokens in its place. */
export function pathInTheWay(document: TokenDocument, path: string): string | null {
  const tokenAbove = parentPaths(path).find((parent) => hasTokenAt(document, parent));
  if (tokenAbove !== undefined) return tokenAbove;
  const isGroup = !hasTokenAt(document, path) && flattenTokens({ group: getByDotPath(document, path) }).length > 0;
  return isGroup ? path : null;
}

/** A copy that shares all of the tree but the groups on the way to the path. */
function copyTowards(tree: TokenDocument, path: string): TokenDocument {
  const copy = (Array.isArray(tree) ? [...tree] : { ...tree }) as TokenDocument;
  const [key = '', ...rest] = path.split('.');
  const next = Object.hasOwn(copy, key) ? copy[key] : undefined;
  if (rest.length > 0 && typeof next === 'object' && next !== null) {
    copy[key] = copyTowards(next as TokenDocument, rest.join('.'));
  }
  return copy;
}
