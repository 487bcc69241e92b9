import { useMemo } from 'react';
import { useStore } from '../../store/store.ts';
import { TokenGrid } from '../grid/token-grid.tsx';
import type { gatedEdits } from '../state/edit-gate.ts';
import type { TokenEditor } from '../state/token-editor.ts';
import { whyRefused } from '../state/token-edits.ts';

/** The grid with what the editor has for the layer and the mode shown. */
export function LayerTokens({ editor, edits }: { editor: TokenEditor; edits: ReturnType<typeof gatedEdits> }) {
  const now = useStore(editor.state, (state) => state);
  const { activeLayer, activeMode, isOverlayMode, activeLayerVariesByMode, overriddenPaths, edits: pending } = now;
  const view = useMemo(
    () =>
      isOverlayMode ? { mode: activeMode, editable: activeLayerVariesByMode, overridden: overriddenPaths } : undefined,
    [isOverlayMode, activeMode, activeLayerVariesByMode, overriddenPaths],
  );
  const unsaved = useMemo(() => {
    const mode = isOverlayMode ? activeMode : undefined;
    const here = [...pending.values()].filter((edit) => edit.layer === activeLayer && edit.mode === mode);
    return new Set(here.map(({ path }) => path));
  }, [pending, activeLayer, activeMode, isOverlayMode]);
  return (
    <TokenGrid
      tokens={now.filteredTokens}
      layer={activeLayer}
      layers={now.layers}
      view={view}
      searchQuery={now.searchQuery}
      unsaved={unsaved}
      whyRefused={(path) => whyRefused(editor.state.get(), activeLayer, path, 'create')}
      onUpdate={edits.updateToken}
      onDelete={edits.deleteToken}
      onAdd={edits.addToken}
    />
  );
}
