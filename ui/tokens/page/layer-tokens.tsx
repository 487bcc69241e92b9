import { useCallback, useDeferredValue, useMemo } from 'react';
import type { TokenDocuments } from '../../../common/tokens/token-changes.ts';
import { flattenTokens, hasTokenAt, shownPath } from '../../../common/tokens/token-tree.ts';
import { usesInBrand } from '../../../common/tokens/token-uses.ts';
import { Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { useQuestion } from '../dialogs/use-question.tsx';
import { TokenGrid } from '../grid/token-grid.tsx';
import type { gatedEdits } from '../state/edit-gate.ts';
import { searchTokens } from '../state/editor-state.ts';
import { tokenEditKey } from '../state/pending-edits.ts';
import type { TokenEditor } from '../state/token-editor.ts';
import { whyRefused } from '../state/token-edits.ts';
import { TokenUses, usesOf } from './token-uses.tsx';

/** The grid with what the editor has for the layer and the mode shown. */
export function LayerTokens({ editor, edits }: { editor: TokenEditor; edits: ReturnType<typeof gatedEdits> }) {
  const now = useStore(editor.state, (state) => state);
  const { activeLayer, activeMode, isOverlayMode, activeLayerVariesByMode, overriddenPaths, edits: pending } = now;
  // Each letter shows at once, what it finds as soon as there is time.
  const query = useDeferredValue(now.searchQuery);
  const tokens = useMemo(() => searchTokens(now.flatTokens, query), [now.flatTokens, query]);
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
  const { ask, dialog } = useQuestion();
  // The same for as long as the page is there: with another one, each letter of a search would draw every row anew.
  const remove = useCallback(
    async (layer: string, path: string) => {
      // Another mode only gives up its own value.
      const { documents, activeBrand, isOverlayMode, edits: pending } = editor.state.get();
      const referring =
        isOverlayMode || isElsewhere(documents, layer, path) ? [] : usesInBrand(documents, path, activeBrand);
      if (referring.length > 0) {
        // Without it, nothing could be saved any more.
        const sentence = (
          <TokenUses
            head="These tokens refer to it. Give them another value first:"
            uses={referring}
            activeBrand={activeBrand}
          />
        );
        await ask({ title: `${shownPath(path)} can’t be deleted yet`, sentence });
        return;
      }
      const edit = pending.get(tokenEditKey(layer, path));
      const isNew = edit !== undefined && edit.before === undefined;
      // Nothing is built with a token that no file has yet.
      const uses = isOverlayMode || isNew ? [] : await usesOf(editor.state.get(), layer, path);
      if (uses.length > 0) {
        const sentence = (
          <TokenUses head="These use it, and will lose its value:" uses={uses} activeBrand={activeBrand} />
        );
        if (!(await ask({ title: `Delete ${shownPath(path)}?`, sentence, confirm: 'Delete anyway' }))) return;
      }
      edits.deleteToken(layer, path);
    },
    [editor, edits, ask],
  );
  return (
    <>
      {dialog}
      <TokenGrid
        tokens={tokens}
        layer={activeLayer}
        layers={now.layers}
        view={view}
        searchQuery={query}
        elsewhere={query && tokens.length === 0 && <FoundElsewhere editor={editor} />}
        unsaved={unsaved}
        whyRefused={(path) => whyRefused(editor.state.get(), activeLayer, path, 'create')}
        onUpdate={edits.updateToken}
        onDelete={remove}
        onAdd={(...token) => {
          // It would hide what doesn't match.
          editor.setSearchQuery('');
          edits.addToken(...token);
        }}
      />
    </>
  );
}

/** Whether references find another token there. */
const isElsewhere = ({ base }: TokenDocuments, layer: string, path: string) =>
  [...base].some(([id, document]) => id !== layer && hasTokenAt(document, path));

/** The other layers that hold what is searched for. */
function FoundElsewhere({ editor }: { editor: TokenEditor }) {
  const layers = useStore(editor.state, (now) => now.layers);
  const layout = useStore(editor.state, (now) => now.layout);
  const query = useStore(editor.state, (now) => now.searchQuery);
  const found = layout.layers
    .map(({ id, label }) => ({ id, label, count: searchTokens(flattenTokens(layers.get(id)), query).length }))
    .filter(({ count }) => count > 0);
  return found.map(({ id, label, count }) => (
    <Button key={id} variant="secondary" size="small" onClick={() => editor.setActiveLayer(id)}>
      {`${count} in ${label}`}
    </Button>
  ));
}
