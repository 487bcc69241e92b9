import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { flattenTokens, hasDottedName, hasTokenAt, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import type { EditorStore, TokenEditorState } from './editor-state.ts';
import {
  applyEdit,
  documentOf,
  type PendingTokenEdit,
  pathInTheWay,
  tokenAt,
  tokenEditKey,
  variesByMode,
} from './pending-edits.ts';

type EditKind = PendingTokenEdit['kind'];

/** The user's changes. They stay in memory until they are saved; one that is refused leaves its reason in `error`. */
export function tokenEdits({ get, change }: EditorStore) {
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
    const edit = { layer, path, token, kind, ...(before && { before }), ...(mode && { mode }) };
    change({ documents: applyEdit(documents, edit), edits: new Map(edits).set(key, edit) });
  }

  return {
    updateToken: (layer: string, path: string, token: TokenLeaf) => record(layer, path, 'update', token),
    addToken: (layer: string, path: string, token: TokenLeaf) => record(layer, path, 'create', token),
    deleteToken: (layer: string, path: string) => record(layer, path, 'delete', { $value: '' }),
    updateFontConfig: (fontConfig: FontConfig) => change({ fontConfig, fontsChanged: true }),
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
  if (hasDottedName(documents.base[layer], path)) {
    return `A name in "${path}" has a dot, so that the token can only be changed in its file.`;
  }
  if (kind === 'delete') return null;
  // Such names are metadata, can't be referred to or reach behind the document's own keys.
  if (path.split('.').some((key) => /^(\$.*|__proto__|prototype|constructor|)$|[{}]/.test(key))) {
    return `"${path}" can't be the name of a token.`;
  }
  const document = documentOf(documents, layer, isOverlayMode ? activeMode : undefined);
  if (kind === 'create' && hasTokenAt(document, path)) return `There is already a token "${path}".`;
  const taken = pathInTheWay(document, path);
  if (taken === path) return `"${path}" is a group of tokens. Choose another name.`;
  if (taken !== null) return `"${taken}" is a token, so there can be no "${path}" below it.`;
  return kind === 'create' ? whyNameClashes(documents.base, path, layout.cssPrefix) : null;
}

/** In any layer: the stylesheet has room for one of the two. */
function whyNameClashes(layers: TokenLayers, path: string, cssPrefix: string): string | null {
  const name = tokenPathToCssVar(path, cssPrefix);
  const other = Object.values(layers)
    .flatMap((document) => flattenTokens(document))
    .find((token) => token.path !== path && tokenPathToCssVar(token.path, cssPrefix) === name);
  return other ? `"${other.path}" has the custom property ${name} already. Choose another name.` : null;
}
