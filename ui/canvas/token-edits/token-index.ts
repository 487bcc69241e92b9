import type { CanvasSpacingToken } from '../../../common/canvas/protocol.ts';
import { referencesIn } from '../../../common/tokens/left-out-tokens.ts';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { type TokenLayers, tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { flattenTokens } from '../../../common/tokens/token-tree.ts';
import { type TokenType, tokenTypeOf } from '../../../common/tokens/token-types.ts';
import { mapTokens } from '../../../common/tokens/typed-tokens.ts';
import { validateProjectDirectory } from '../../bridge/project-scaffold.ts';
import { readTokenFiles } from '../../bridge/tokens.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { project } from '../../workspace/project.ts';
import type { CanvasTokenEntry, CanvasTokenIndex, LayerTests } from './token-tools.ts';

export interface CanvasTokens extends LayerTests {
  tokens: CanvasTokenIndex;
}

export type CanvasTokensStore = ReturnType<typeof createCanvasTokens>;

/** The project's tokens, as the canvas finds them behind custom properties. */
export function createCanvasTokens() {
  const state = createStore<CanvasTokens>({ tokens: new Map(), ...layerTests(new Map()) });
  const turn = createTurns();
  let known = '';
  return {
    state,
    /** What can't be read leaves those from before. */
    async reload(): Promise<void> {
      const isNewest = turn();
      if (!(await mayHaveTokens())) return;
      const files = await readTokenFiles().catch(() => null);
      const read = JSON.stringify(files);
      if (!files || !isNewest() || read === known) return;
      known = read;
      const layers = tokenLayersOf(files);
      state.set({ tokens: tokenIndex(layers, files.layout), ...layerTests(layers) });
    },
  };
}

/** Reading them gives a project that has none its first token file. They may also have come since the page was loaded. */
async function mayHaveTokens(): Promise<boolean> {
  const { hasTokens, root } = project.get();
  if (hasTokens || root === null) return hasTokens;
  return (await validateProjectDirectory(root).catch(() => null))?.hasTokens ?? false;
}

/** A later layer's token takes the place of an earlier one with the same custom property. */
export function tokenIndex(
  layers: TokenLayers,
  layout?: Pick<TokenLayoutSummary, 'layers' | 'cssPrefix'>,
): CanvasTokenIndex {
  const labels = new Map(layout?.layers.map(({ id, label }) => [id, label]));
  const index = new Map<string, CanvasTokenEntry>();
  mapTokens(layers, (token, { layer, path, type }) => {
    const varName = tokenPathToCssVar(path, layout?.cssPrefix);
    const layerLabel = labels.get(layer) ?? layer;
    index.set(varName, { varName, layer, layerLabel, path, value: valueText(token.$value), type: named(type) });
    return token;
  });
  return index;
}

const named = (type: unknown) => tokenTypeOf(type) ?? type;

/** Tells layers that are levels from those that only sort tokens, such as one for colours and one for sizes. */
export function layerTests(layers: TokenLayers): LayerTests {
  const ids = [...layers.keys()];
  const [lowest = '', ...above] = ids;
  const raw = new Map<string, unknown>();
  mapTokens(new Map([[lowest, layers.get(lowest) ?? {}]]), (token, { path, type }) => {
    raw.set(path, named(type));
    return token;
  });
  const references = above.flatMap((id) =>
    flattenTokens(layers.get(id)).map(({ token }) => referencesIn(token.$value)),
  );
  const given = new Set(references.flat().flatMap((path) => (raw.has(path) ? [raw.get(path)] : [])));
  return {
    isBaseLayer: (id, type) => id === lowest && above.length > 0 && (id === 'primitive' || given.has(type)),
    isTopLayer: (id) => ids.length > 2 && ids.at(-1) === id && /component/i.test(id),
  };
}

const SPACING_TYPES: TokenType[] = ['dimension', 'spacing', 'sizing'];
const SPACING_PATH = /(?:^|[._-])(?:spaces?|spacing|spacer|gap|gutter|inset|padding|margin|stack|layout)(?:$|[._-])/i;
const SPACING_VALUE = /^(?:[-+]?(?:\d+\.?\d*|\.\d+)(?:px|rem|em)$|\{.*\}$|calc\()/i;

/** The tokens that a distance on the canvas may come from. */
export function spacingTokensFromIndex(
  tokens: CanvasTokenIndex,
  isTopLayer: LayerTests['isTopLayer'],
): CanvasSpacingToken[] {
  return [...tokens.values()]
    .filter(({ path, value, type }) => {
      const isLength =
        type === undefined ? SPACING_VALUE.test(value.trim()) : SPACING_TYPES.includes(type as TokenType);
      return isLength && SPACING_PATH.test(path);
    })
    .map(({ varName, path, layer }) => ({ varName, path, scale: !isTopLayer(layer) }));
}
