import type { TokenLayers } from './token-layers.ts';
import { isMetadata, isTokenLeaf, type TokenDocument, type TokenLeaf } from './token-tree.ts';

export interface TypedPlace {
  layer: string;
  path: string;
  /** Said by the token, by its groups, or by the token of a lower layer that it replaces. */
  type: unknown;
}

/** Every token with its type, as builds see it. Null takes one out. Whatever doesn't change stays the same object. */
export function mapTokens(
  layers: TokenLayers,
  change: (token: TokenLeaf, place: TypedPlace) => TokenLeaf | null,
): TokenLayers {
  const types = new Map<string, unknown>();

  function mapGroup(group: TokenDocument, layer: string, inherited: unknown, prefix: string): TokenDocument {
    const groupType = group.$type ?? inherited;
    const entries = Object.entries(group).map(([key, value]) => {
      if (isMetadata(key, value) || typeof value !== 'object' || value === null) return [key, value] as const;
      const path = prefix + key;
      if (!isTokenLeaf(value)) return [key, mapGroup(value as TokenDocument, layer, groupType, `${path}.`)] as const;
      const type = value.$type ?? groupType ?? types.get(path);
      types.set(path, type);
      return [key, change(value, { layer, path, type })] as const;
    });
    if (entries.every(([key, value]) => value === group[key])) return group;
    // The tokens of a list are numbered.
    if (Array.isArray(group)) return entries.map(([, value]) => value ?? {}) as unknown as TokenDocument;
    return Object.fromEntries(entries.filter(([key, value]) => value !== null || group[key] === null));
  }

  return new Map([...layers].map(([id, document]) => [id, mapGroup(document, id, undefined, '')]));
}
