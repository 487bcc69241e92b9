import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenDocuments } from '../../../common/tokens/token-changes.ts';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { overlayTokenTree, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { type FlatToken, flattenTokens, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { tokenValueText } from '../../../common/tokens/token-values.ts';
import { type PendingEdits, variesByMode } from './pending-edits.ts';

/** What the editor sets. Documents and tokens are values: whatever an edit leaves alone stays the same object. */
export interface TokenEditorSource {
  /** As they would be saved, pending edits included. */
  documents: TokenDocuments;
  layout: TokenLayoutSummary;
  /** Empty when the project declares no modes. */
  activeMode: string;
  activeLayer: string;
  searchQuery: string;
  edits: PendingEdits;
  fontConfig: FontConfig;
  fontsChanged: boolean;
  /** As they were last read. */
  fontsBefore: FontConfig;
  /** Others have changed the same in them since they were like this. */
  fontsContested: FontConfig | null;
  /** Something was saved since the last build. */
  isUnbuilt: boolean;
  /** What the last build warned of. */
  buildWarning: string | null;
  /** Fonts that the last build found in the tokens, and nothing that loads them. */
  unloadedFonts: readonly string[];
  isLoading: boolean;
  isSaving: boolean;
  isBuilding: boolean;
  /** What has just come to a good end: another object each time, none once the next thing begins. */
  done: { what: 'Saved' | 'Built' } | null;
  /** Of the last thing that was tried, until the next one is. */
  error: string | null;
  /** Why the files could not be read. The tokens shown may be older ones. */
  unreadable: string | null;
  activeBrand: string;
  brands: readonly string[];
}

/** What the screens read. */
export interface TokenEditorState extends TokenEditorSource {
  /** As the active mode shows them, pending edits included. */
  layers: TokenLayers;
  /** Empty when the project declares none. */
  modes: readonly string[];
  /** Empty when the project declares no modes. */
  defaultMode: string;
  /** A mode other than the default one is shown: edits go to its overlays. */
  isOverlayMode: boolean;
  activeLayerVariesByMode: boolean;
  /** By layer: the tokens that the mode shown overrides. */
  overridden: Record<string, ReadonlySet<string>>;
  /** The overridden tokens of the active layer. */
  overriddenPaths: ReadonlySet<string>;
  /** The active layer's tokens; a token that didn't change keeps its object. */
  flatTokens: readonly FlatToken[];
  /** There are pending edits, or the fonts changed. */
  isDirty: boolean;
}

/** What a save would write. */
export type PendingChanges = Pick<
  TokenEditorSource,
  'edits' | 'fontConfig' | 'fontsChanged' | 'fontsBefore' | 'fontsContested'
>;

/** The state as the editor's own operations use it. */
export interface EditorStore {
  get(): TokenEditorState;
  change(change: Partial<TokenEditorSource>): void;
}

export const emptyFontConfig: FontConfig = { imports: [], faces: [] };

export const DEFAULT_TOKEN_CONFIG: TokenLayoutSummary = {
  layers: [
    { id: 'primitive', label: 'Primitive', shared: true },
    { id: 'semantic', label: 'Semantic', shared: false },
    { id: 'component', label: 'Component', shared: false },
  ],
  brandsLocked: false,
  baseDir: '',
  cssPrefix: '',
  notes: [],
};

const NONE: readonly never[] = [];
const NO_PATHS: ReadonlySet<string> = new Set();
const NO_TOKENS: TokenLayers = new Map(DEFAULT_TOKEN_CONFIG.layers.map(({ id }) => [id, {}]));

export const INITIAL_STATE: TokenEditorState = {
  documents: { base: NO_TOKENS, overlays: {} },
  layout: DEFAULT_TOKEN_CONFIG,
  activeMode: '',
  activeLayer: 'primitive',
  searchQuery: '',
  edits: new Map(),
  fontConfig: emptyFontConfig,
  fontsChanged: false,
  fontsBefore: emptyFontConfig,
  fontsContested: null,
  isUnbuilt: false,
  buildWarning: null,
  unloadedFonts: NONE,
  isLoading: true,
  isSaving: false,
  isBuilding: false,
  done: null,
  error: null,
  unreadable: null,
  activeBrand: 'default',
  brands: ['default'],
  layers: NO_TOKENS,
  modes: NONE,
  defaultMode: '',
  isOverlayMode: false,
  activeLayerVariesByMode: false,
  overridden: {},
  overriddenPaths: NO_PATHS,
  flatTokens: NONE,
  isDirty: false,
};

/** The state after a change. Whatever the change doesn't touch stays the same object, so nothing redraws for it. */
export function changedState(before: TokenEditorState, change: Partial<TokenEditorSource>): TokenEditorState {
  const now = { ...before, ...change };
  const isSame = (...names: (keyof TokenEditorState)[]) => names.every((name) => now[name] === before[name]);

  now.modes = now.layout.modes?.contexts ?? NONE;
  now.defaultMode = now.layout.modes?.default ?? '';
  now.isOverlayMode = now.activeMode !== '' && now.activeMode !== now.defaultMode;
  now.activeLayerVariesByMode = variesByMode(now.layout, now.activeLayer);
  if (!isSame('documents', 'layout', 'activeMode')) Object.assign(now, viewOf(now));
  now.overriddenPaths = now.overridden[now.activeLayer] ?? NO_PATHS;

  const shown = now.layers.get(now.activeLayer);
  if (shown !== before.layers.get(before.activeLayer)) now.flatTokens = flattenTokens(shown).map(sameObject);
  if (!now.fontsChanged) now.fontsContested = null;
  now.isDirty = now.edits.size > 0 || now.fontsChanged;
  return now;
}

function viewOf({ documents, layout, isOverlayMode, activeMode }: TokenEditorState) {
  const { base, overlays } = documents;
  if (!isOverlayMode) return { layers: base, overridden: {} };
  const overlaid = [...base]
    .filter(([layer]) => variesByMode(layout, layer))
    .map(([layer, document]) => [layer, overlayTokenTree(document, overlays[activeMode]?.[layer])] as const);
  return {
    layers: new Map([...base, ...overlaid.map(([layer, { tree }]) => [layer, tree] as const)]),
    overridden: Object.fromEntries(overlaid.map(([layer, { overridden }]) => [layer, overridden])),
  };
}

const flatTokens = new WeakMap<TokenLeaf, FlatToken>();

/** Flattening makes new entries every time; rows compare them to tell whether they changed. */
function sameObject(flat: FlatToken): FlatToken {
  const known = flatTokens.get(flat.token);
  if (known?.path === flat.path) return known;
  flatTokens.set(flat.token, flat);
  return flat;
}

export function searchTokens(tokens: readonly FlatToken[], query: string): readonly FlatToken[] {
  if (!query) return tokens;
  const wanted = query.toLowerCase();
  return tokens.filter(({ path, token: { $value, $description } }) =>
    [path, valueText($value), tokenValueText($value), $description].some(
      (text) => typeof text === 'string' && text.toLowerCase().includes(wanted),
    ),
  );
}
