/** Which token documents travel, and where they lie here. */
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { resolveInsideThroughLinks } from '../../files/resolve-inside.ts';
import { readBrandsManifest } from '../../layout/brands-manifest.ts';
import {
  overlayLayers,
  parseSyncLayerId,
  type SyncScope,
  syncableScopes,
  syncDocumentPath,
} from '../../layout/sync-documents.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { findLayer } from '../../layout/token-paths.ts';
import type { DocumentPlace } from '../../tokens/write-document.ts';

export interface TokenPlace extends SyncScope {
  place: DocumentPlace;
  path: string;
}

export interface TokenPlaces {
  layout: TokenLayout;
  /** Each document of the project's brands once. */
  listed: TokenPlace[];
  /** Finds the place, also for a brand that the project doesn't list; null for a document that can't take part here. */
  find(scope: SyncScope): Promise<TokenPlace | null>;
}

/** A shared layer is one document, which the default brand owns. Copies of it under other brands stay untouched. */
function makeTokenScope(layout: TokenLayout): (scope: SyncScope) => boolean {
  const overlays = new Set(overlayLayers(layout).map(({ id }) => id));
  return ({ brand, layer }) => {
    const declared = findLayer(layout, layer);
    return overlays.has(layer) || (declared !== null && (!declared.shared || brand === layout.defaultBrand));
  };
}

export async function findTokenPlaces(projectRoot: string): Promise<TokenPlaces> {
  const layout = resolveTokenLayout(projectRoot);
  const isInScope = makeTokenScope(layout);
  const { brands } = await readBrandsManifest(layout);
  const listed = new Map<string, TokenPlace>();

  async function find(scope: SyncScope): Promise<TokenPlace | null> {
    const path = isInScope(scope) ? await pathInProject(layout, scope) : null;
    if (path === null) return null;
    // Brands may have a document in common, which then travels as that of the first.
    const owner = listed.get(path);
    if (owner) return owner.brand === scope.brand && owner.layer === scope.layer ? owner : null;
    const { layer, mode } = parseSyncLayerId(scope.layer);
    return { ...scope, place: { layer, ...(mode !== null && { mode }) }, path };
  }

  for (const scope of syncableScopes(layout, brands)) {
    const place = await find(scope);
    if (place) listed.set(place.path, place);
  }
  return { layout, listed: [...listed.values()], find };
}

/** Names of brands and the layout itself may be a teammate's, and lead anywhere. */
async function pathInProject(layout: TokenLayout, { brand, layer }: SyncScope): Promise<string | null> {
  try {
    const path = syncDocumentPath(layout, brand, layer);
    return path && (await resolveInsideThroughLinks(path, layout.projectRoot));
  } catch {
    return null;
  }
}
