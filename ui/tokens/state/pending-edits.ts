import {
  type AppliedChanges,
  applyChanges,
  documentOf,
  type TokenChange,
  type TokenDocuments,
} from '../../../common/tokens/token-changes.ts';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import {
  deleteByDotPath,
  getByDotPath,
  isTokenLeaf,
  setByDotPath,
  type TokenDocument,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { isSameValue } from '../../../common/values/records.ts';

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
  /**
   * Others have changed the same, to what `before` holds now, since the file had this token, or none. Nothing is saved until
   * it is decided, or the file has the first one again.
   */
  contested?: { since: TokenLeaf | null };
}

/** By `tokenEditKey`: one entry for each token and place, the last change wins. */
export type PendingEdits = ReadonlyMap<string, PendingTokenEdit>;

export function tokenEditKey(layer: string, path: string, mode?: string): string {
  return mode ? `${mode}:${layer}:${path}` : `${layer}:${path}`;
}

export function variesByMode({ modes }: TokenLayoutSummary, layer: string): boolean {
  return modes?.layers.includes(layer) ?? false;
}

/** The documents are values: what an edit touches is replaced by a copy. */
export function applyEdit(documents: TokenDocuments, edit: PendingTokenEdit): TokenDocuments {
  const { layer, path, mode } = edit;
  const document = copyTowards(documentOf(documents, layer, mode), path);
  write(document, edit);
  const { base, overlays } = documents;
  return mode
    ? { base, overlays: { ...overlays, [mode]: { ...overlays[mode], [layer]: document } } }
    : { base: new Map(base).set(layer, document), overlays };
}

export interface AppliedEdits extends Pick<AppliedChanges, 'documents' | 'lost'> {
  /** The edits that have a place, as changes of what was read. */
  edits: PendingEdits;
}

/** Puts edits onto a copy of documents that were read again. */
export function applyEdits(read: TokenDocuments, layout: TokenLayoutSummary, edits: PendingEdits): AppliedEdits {
  const { applied, documents, lost } = applyChanges(read, layout, changesOf(edits));
  const kept = [...edits].flatMap(([key, { before, contested, ...edit }], index) => {
    const change = applied[index];
    // What the files have already is no change any more.
    if (!change || isSameValue(change.before, change.value)) return [];
    const [now, token] = [change.before, change.value] as (TokenLeaf | null)[];
    const since = contested ? contested.since : change.isClash ? (before ?? null) : undefined;
    const isContested = since !== undefined && !isSameValue(since, now);
    return [
      [
        key,
        {
          ...edit,
          ...(now && { before: now }),
          ...(isContested && { contested: { since } }),
          token: token ?? edit.token,
        },
      ] as const,
    ];
  });
  return { documents, lost, edits: new Map(kept) };
}

export function changesOf(edits: PendingEdits): TokenChange[] {
  return [...edits.values()].map(({ layer, mode, path, kind, token, before = null }) => ({
    layer,
    mode,
    path,
    value: kind === 'delete' ? null : token,
    before,
  }));
}

/** Undefined where there is none. */
export function tokenAt(document: TokenDocument | undefined, path: string): TokenLeaf | undefined {
  const found = getByDotPath(document, path);
  return isTokenLeaf(found) ? found : undefined;
}

function write(document: TokenDocument, { path, token, kind }: PendingTokenEdit): void {
  if (kind === 'delete') deleteByDotPath(document, path);
  else setByDotPath(document, path, token);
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
