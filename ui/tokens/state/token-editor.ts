import { useEffect, useState } from 'react';
import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { createStore, type Store } from '../../store/store.ts';
import { editHistory, FONTS } from './edit-history.ts';
import { changedState, INITIAL_STATE, type PendingChanges, type TokenEditorState } from './editor-state.ts';
import { keepChanges } from './kept-changes.ts';
import type { PendingTokenEdit } from './pending-edits.ts';
import { tokenEdits } from './token-edits.ts';
import { type SaveResult, type TokenService, tokenStorage } from './token-storage.ts';

/**
 * The tokens being edited. Components take the one value they show: `useStore(editor.state, (now) => now.isSaving)`.
 * No operation rejects: failures and refusals stand in the state's `error`.
 */
export interface TokenEditor {
  state: Store<TokenEditorState>;
  /** Reads the documents again. Pending edits stay. */
  refresh(): Promise<void>;
  setActiveMode(mode: string): void;
  setActiveLayer(layer: string): void;
  setSearchQuery(query: string): void;
  updateToken(layer: string, path: string, token: TokenLeaf): void;
  addToken(layer: string, path: string, token: TokenLeaf): void;
  /** In a mode other than the default one this gives the token its inherited value back. */
  deleteToken(layer: string, path: string): void;
  updateFontConfig(config: FontConfig): void;
  /** Takes changes back, or takes up others. */
  replacePending(changes: Partial<PendingChanges>): Promise<void>;
  /** Takes back the unsaved change that was made last. */
  undo(): Promise<void>;
  redo(): Promise<void>;
  /** Takes back all unsaved changes of one entry: a token's key among the edits, or `FONTS`. */
  dropChange(key: string): Promise<void>;
  /** Where others have changed the same: the user's own value stays, and the next save puts it in the place of theirs. */
  keepMine(key: string): void;
  save(): Promise<SaveResult>;
  /** Saves first when there is anything to save. */
  build(): Promise<SaveResult>;
  /** Pending edits are lost. */
  switchBrand(name: string): Promise<void>;
  /** Tells whether it was created. The active brand stays. */
  createBrand(name: string, source?: string): Promise<boolean>;
  deleteBrand(name: string): Promise<void>;
}

export function createTokenEditor(service?: TokenService): TokenEditor {
  const state = createStore(INITIAL_STATE);
  const store = {
    get: state.get,
    change: (change: Partial<TokenEditorState>) => state.set(changedState(state.get(), change)),
  };
  const storage = tokenStorage(store, service);
  const history = editHistory(store, storage.replacePending);
  return {
    state,
    setActiveMode: (activeMode) => store.change({ activeMode }),
    setActiveLayer: (activeLayer) => store.change({ activeLayer }),
    setSearchQuery: (searchQuery) => store.change({ searchQuery }),
    ...tokenEdits(store, history),
    ...storage,
    undo: history.undo,
    redo: history.redo,
    dropChange: history.drop,
    keepMine: (key) => store.change({ ...decidedFor(state.get(), key), error: null }),
  };
}

function decidedFor({ edits }: TokenEditorState, key: string): Partial<TokenEditorState> {
  if (key === FONTS) return { fontsContested: null };
  const { contested: _, ...edit } = edits.get(key) ?? {};
  return { edits: new Map(edits).set(key, edit as PendingTokenEdit) };
}

/** The page's own editor; it starts reading at once. It never changes, so handing it on redraws nothing. */
export function useTokenManager(): TokenEditor {
  const [editor] = useState(() => createTokenEditor());
  useEffect(() => {
    const stopKeeping = keepChanges(editor, localStorage);
    void editor.refresh();
    return stopKeeping;
  }, [editor]);
  return editor;
}
