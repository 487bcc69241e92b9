import { isRecord } from '../values/records.ts';
import type { TokenFiles } from './token-files.ts';
import {
  flattenTokens,
  getByDotPath,
  isTokenLeaf,
  referenceTarget,
  type TokenDocument,
  type TokenLeaf,
} from './token-tree.ts';
import { isScalarTokenValue } from './token-values.ts';

/** Holds the layers' order where their keys can't: an object lists whole numbers first. Copies by `...` keep it. */
const CASCADE = Symbol('cascade');

/** Token documents by layer id. The order of the keys is the cascade: later layers refer to earlier ones. */
export type TokenLayers = Record<string, TokenDocument> & { [CASCADE]?: string[] };

export interface ReferenceChain {
  /** The paths followed, in order; empty for a value that is no reference. */
  chain: string[];
  /** What the last path holds, or the reference that leads nowhere. */
  resolved: unknown;
}

export function tokenLayersOf({
  layers,
  primitive,
  semantic,
  component,
  layout,
}: Pick<TokenFiles, 'primitive' | 'semantic' | 'component'> & Partial<TokenFiles>): TokenLayers {
  if (!layers) return { primitive, semantic, component };
  const declared = layout?.layers.map(({ id }) => id) ?? [];
  return declared.some((id) => /^\d+$/.test(id)) ? { ...layers, [CASCADE]: declared } : layers;
}

/** From the lowest layer up. */
export function cascadeOf(layers: TokenLayers): string[] {
  return layers[CASCADE] ?? Object.keys(layers);
}

/** The nearest first. */
export function layersBelow(layers: TokenLayers, id: string): string[] {
  const ids = cascadeOf(layers);
  return ids.slice(0, Math.max(0, ids.indexOf(id))).reverse();
}

/** Follows a reference through the layers, the highest first. A cycle ends where it closes. */
export function resolveReferenceChain(value: unknown, layers: TokenLayers): ReferenceChain {
  const chain: string[] = [];
  const documents = cascadeOf(layers)
    .map((id) => layers[id])
    .reverse();
  let resolved = value;
  for (;;) {
    const target = referenceTarget(resolved);
    if (target === null || chain.includes(target)) return { chain, resolved };
    chain.push(target);
    const found = documents.map((document) => getByDotPath(document, target)).find((one) => one !== undefined);
    if (!isTokenLeaf(found)) return { chain, resolved };
    if (!isScalarTokenValue(found.$value)) return { chain, resolved: found.$value };
    resolved = String(found.$value);
  }
}

/**
 * The base as a mode shows it, and the paths of the tokens that the overlay changed. Overrides of tokens that the base
 * lacks are left out. Tokens are shared with the documents, groups are copies.
 */
export function overlayTokenTree(
  base: TokenDocument,
  overlay?: TokenDocument,
): { tree: TokenDocument; overridden: Set<string> } {
  const overrides = new Map(flattenTokens(overlay).map(({ path, token }) => [path, token]));
  const overridden = new Set<string>();
  const tree = mapTokens(base, (path, token) => {
    const override = overrides.get(path);
    if (override) overridden.add(path);
    return override ?? token;
  });
  return { tree, overridden };
}

function mapTokens(
  group: TokenDocument,
  change: (path: string, token: TokenLeaf) => TokenLeaf,
  prefix = '',
): TokenDocument {
  const entries = Object.entries(group).map(([key, value]) => {
    if (key.startsWith('$') || !isRecord(value)) return [key, value];
    const path = prefix + key;
    return [key, isTokenLeaf(value) ? change(path, value) : mapTokens(value, change, `${path}.`)];
  });
  return Object.fromEntries(entries);
}
