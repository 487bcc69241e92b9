/*
 * Translates between the layers and modes of a token layout and the flat ids that a sync uses.
 * Overlay ids are joined here and taken apart again when a document's path is wanted, so both
 * directions must keep to the same separator. Listing the scopes crosses these ids with the
 * brands, and each resulting pair can be handed back to get its path.
 */
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { findLayer, layerHasModes, layerIds, modeFilePath, overlayModes, tokenFilePath } from './token-paths.ts';

/** The names under which token documents travel in a sync: "semantic" for a layer, "semantic@dark" for its overlay. */

const MODE_LAYER_SEPARATOR = '@';

export interface OverlayLayer {
  id: string;
  layer: string;
  mode: string;
}

export interface SyncScope {
  brand: string;
  layer: string;
}

export function parseSyncLayerId(syncLayerId: string): { layer: string; mode: string | null } {
  // The first separator decides: "semantic@dark" gives "semantic" and "dark", while "a@b@c" gives
  // "a" and "b@c". A layer's own id therefore must not contain one.
  const at = syncLayerId.indexOf(MODE_LAYER_SEPARATOR);
  if (at === -1) return { layer: syncLayerId, mode: null };
  return { layer: syncLayerId.slice(0, at), mode: syncLayerId.slice(at + 1) };
}

export function overlayLayers(layout: TokenLayout): OverlayLayer[] {
  return layerIds(layout)
    .filter((layer) => layerHasModes(layout, layer))
    .flatMap((layer) =>
      overlayModes(layout).map((mode) => ({ id: `${layer}${MODE_LAYER_SEPARATOR}${mode}`, layer, mode })),
    );
}

export function syncLayerIds(layout: TokenLayout): string[] {
  return [...layerIds(layout), ...overlayLayers(layout).map((overlay) => overlay.id)];
}

export function syncDocumentPath(layout: TokenLayout, brand: string, syncLayerId: string): string | null {
  const { layer, mode } = parseSyncLayerId(syncLayerId);
  return mode === null ? tokenFilePath(layout, brand, layer) : modeFilePath(layout, brand, layer, mode);
}

/** Each document once: a shared layer only for the brand that owns it. */
export function syncableScopes(layout: TokenLayout, brands: string[]): SyncScope[] {
  return brands.flatMap((brand) =>
    syncLayerIds(layout)
      .filter((id) => brand === layout.defaultBrand || !findLayer(layout, id)?.shared)
      .map((layer) => ({ brand, layer })),
  );
}
