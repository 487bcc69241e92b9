import type { FontConfig } from '../../../common/tokens/font-config.ts';
import { documentOf, type TokenDocuments } from '../../../common/tokens/token-changes.ts';
import { tokenPaths, whyNameTaken, whyNoPlace } from '../../../common/tokens/token-places.ts';
import { addedFaults } from '../../../common/tokens/token-preflight.ts';
import { hasTokenAt, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { type EditHistory, FONTS } from './edit-history.ts';
import type { EditorStore, TokenEditorState } from './editor-state.ts';
import { applyEdit, type PendingTokenEdit, tokenAt, tokenEditKey, variesByMode } from './pending-edits.ts';

type EditKind = PendingTokenEdit['kind'];

/** The user's changes. They stay in memory until they are saved; one that is refused leaves its reason in `error`. */
export function tokenEdits({ get, change }: EditorStore, { follow, drop }: EditHistory) {
  function record(layer: string, path: string, asked: EditKind, token: TokenLeaf): void {
    const error = whyRefused(get(), layer, path, asked);
    if (error !== null) {
      change({ error });
      return;
    }
    const { documents, edits, isOverlayMode, activeMode } = get();
    const mode = isOverlayMode ? activeMode : undefined;
    const key = tokenEditKey(layer, path, mode);
    const earlier = edits.get(key);
    // A token that was never saved is still a new one after it changed.
    const kind = asked === 'update' && earlier?.kind === 'create' ? 'create' : asked;
    const before = earlier ? earlier.before : tokenAt(documentOf(documents, layer, mode), path);
    const edit: PendingTokenEdit = {
      ...{ layer, path, token, kind },
      ...(before && { before }),
      ...(mode && { mode }),
      ...(earlier?.contested && { contested: earlier.contested }),
    };
    const pending = new Map(edits).set(key, edit);
    // Back to what the file holds.
    if (kind === 'update' && isSameValue(before, token)) pending.delete(key);
    follow(key, () => change({ documents: applyEdit(documents, edit), edits: pending }));
  }

  return {
    updateToken: (layer: string, path: string, token: TokenLeaf) => record(layer, path, 'update', token),
    addToken: (layer: string, path: string, token: TokenLeaf) => record(layer, path, 'create', token),
    deleteToken(layer: string, path: string): void {
      const { edits, isOverlayMode } = get();
      // Changes of its value in other modes have no place without it. Taken back first, they come back after it.
      for (const [key, edit] of isOverlayMode ? [] : edits) {
        if (edit.mode && edit.layer === layer && edit.path === path) void drop(key);
      }
      record(layer, path, 'delete', { $value: '' });
    },
    updateFontConfig: (fontConfig: FontConfig) => follow(FONTS, () => change({ fontConfig, fontsChanged: true })),
  };
}

/** Null for an edit that can be made. */
export function whyRefused(
  { documents, layout, isOverlayMode, activeMode, defaultMode }: TokenEditorState,
  layer: string,
  path: string,
  kind: EditKind,
): string | null {
  if (isOverlayMode && kind === 'create') {
    return `New tokens are added in the "${defaultMode}" mode; other modes only override them.`;
  }
  if (isOverlayMode && !variesByMode(layout, layer)) {
    return `The ${layer} layer does not vary by mode — switch to "${defaultMode}" to edit it.`;
  }
  const base = documents.base.get(layer);
  const shown = documentOf(documents, layer, isOverlayMode ? activeMode : undefined);
  if (kind === 'create' && hasTokenAt(base, path)) return `There is already a token "${path}".`;
  const refusal = whyNoPlace(base, path) ?? (kind === 'update' ? whyNoPlace(shown, path) : null);
  if (refusal !== null || kind !== 'create') return refusal;
  return (
    whyNameTaken(tokenPaths(documents.base), [path], layout.cssPrefix) ?? whyTakenElsewhere(documents, layer, path)
  );
}

/** By the rule that a save has. Conflicts that are there already stand in nobody's way. */
function whyTakenElsewhere(documents: TokenDocuments, layer: string, path: string): string | null {
  const { base } = applyEdit(documents, { layer, path, token: { $value: '' }, kind: 'create' });
  const [fault] = addedFaults(base, documents.base);
  if (!fault) return null;
  const other = fault.path === path ? fault.relatedPath : fault.path;
  return other === path || other === undefined
    ? `Another layer has a token "${path}" already. Choose another name.`
    : `Another layer has the token "${other}", so there can be no "${path}" here. Choose another name.`;
}
