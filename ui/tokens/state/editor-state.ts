import type { FontConfig } from '../../../common/font-config.ts';
import type { TokenLayoutSummary } from '../../../common/token-files.ts';
import type { TokenLayers } from '../../../common/token-layers.ts';
import type { FlatToken } from '../../../common/token-tree.ts';
import type { PendingEdits } from './pending-edits.ts';

/** What the screens read. Documents and tokens are values: whatever an edit leaves alone stays the same object. */
export interface TokenEditorState {
  /** As the active mode shows them, pending edits included. */
  layers: TokenLayers;
  layout: TokenLayoutSummary;
  /** Empty when the project declares none. */
  modes: readonly string[];
  /** Empty when the project declares no modes, as is the default mode. */
  activeMode: string;
  defaultMode: string;
  /** A mode other than the default one is shown: edits go to its overlays. */
  isOverlayMode: boolean;
  activeLayerVariesByMode: boolean;
  activeLayer: string;
  /** Tokens of the active layer that the mode shown overrides. */
  overriddenPaths: ReadonlySet<string>;
  /** The active layer's tokens; a token that didn't change keeps its object. */
  flatTokens: readonly FlatToken[];
  searchQuery: string;
  filteredTokens: readonly FlatToken[];
  edits: PendingEdits;
  fontConfig: FontConfig;
  /** There are pending edits, or the fonts changed. */
  isDirty: boolean;
  isLoading: boolean;
  isSaving: boolean;
  isBuilding: boolean;
  error: string | null;
  activeBrand: string;
  brands: readonly string[];
}
