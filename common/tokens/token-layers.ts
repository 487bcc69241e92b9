import { isRecord } from '../values/records.ts';
import type { TokenFiles } from './token-files.ts';
import {
  flattenTokens,
  getByDotPath,
  isMetadata,
  isTokenLeaf,
  referenceTarget,
  type TokenDocument,
  type TokenLeaf,
} from './token-tree.ts';
import { isScalarTokenValue } from './token-values.ts';

/** Token documents by layer id, from the lowest layer up: later layers refer to earlier ones. */
export type TokenLayers = ReadonlyMap<string, TokenDocument>;

export interface ReferenceChain {
  /** The paths followed, in order; empty for a value that is no reference. */
  chain: string[];
  /** What the last path holds, or the reference that leads nowhere. */
  resolved: unknown;
}

export function tokenLayersOf({
  primitive = {},
  semantic = {},
  component = {},
  layers: documents = { primitive, semantic, component },
  layout,
}: Partial<TokenFiles>): TokenLayers {
  // A record lists whole numbers first, whatever the project declares.
  const declared = layout?.layers.map(({ id }) => id).filter((id) => Object.hasOwn(documents, id)) ?? [];
  return new Map([...declared, ...Object.keys(documents)].map((id) => [id, documents[id] ?? {}]));
}

/** The nearest first. */
export function layersBelow(layers: TokenLayers, id: string): string[] {
  const ids = [...layers.keys()];
  return ids.slice(0, Math.max(0, ids.indexOf(id))).reverse();
}

/** Follows a reference through the layers, the highest first. A cycle ends where it closes. */
export function resolveReferenceChain(value: unknown, layers: TokenLayers): ReferenceChain {
  const chain: string[] = [];
  const documents = [...layers.values()].reverse();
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
    if (isMetadata(key, value) || !isRecord(value)) return [key, value];
    const path = prefix + key;
    return [key, isTokenLeaf(value) ? change(path, value) : mapTokens(value, change, `${path}.`)];
  });
  return Object.fromEntries(entries);
}
