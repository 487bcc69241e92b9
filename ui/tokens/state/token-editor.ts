import type { FontConfig } from '../../../common/font-config.ts';
import type { TokenLeaf } from '../../../common/token-tree.ts';
import type { Store } from '../../store/store.ts';
import type { TokenEditorState } from './editor-state.ts';

export type SaveResult = { ok: true } | { ok: false; error: string };

/**
 * The tokens being edited. Components take the one value they show: `useStore(editor.state, (now) => now.isSaving)`.
 * No operation rejects: failures stand in `state.error`.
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
  save(): Promise<SaveResult>;
  /** Saves first when there is anything to save. */
  build(): Promise<SaveResult>;
  /** Pending edits are lost. */
  switchBrand(name: string): Promise<void>;
  /** Tells whether it was created. The active brand stays. */
  createBrand(name: string, source?: string): Promise<boolean>;
  deleteBrand(name: string): Promise<void>;
}
