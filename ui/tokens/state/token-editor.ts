import { useEffect, useState } from 'react';
import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { createStore, type Store } from '../../store/store.ts';
import { changedState, INITIAL_STATE, type PendingChanges, type TokenEditorState } from './editor-state.ts';
import { keepChanges } from './kept-changes.ts';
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
  return {
    state,
    setActiveMode: (activeMode) => store.change({ activeMode }),
    setActiveLayer: (activeLayer) => store.change({ activeLayer }),
    setSearchQuery: (searchQuery) => store.change({ searchQuery }),
    ...tokenEdits(store),
    ...tokenStorage(store, service),
  };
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
