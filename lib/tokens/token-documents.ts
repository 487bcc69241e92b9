import { join } from 'node:path';
import type { TokenFiles, TokenLayoutSummary } from '../../common/tokens/token-files.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';
import { inTurn } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { openActiveBrand } from '../layout/brands-manifest.ts';
import { readCorvalenConfig } from '../layout/corvalen-config.ts';
import { brandDirPath } from '../layout/token-paths.ts';
import { brokenReferences } from './broken-references.ts';
import { readBuiltCssVariables } from './built-css.ts';
import { ensureBrandFontConfig, fontConfigFault } from './font-support.ts';
import { readBrandDocuments } from './read-document.ts';
import { noteOnUnread } from './unread-tokens.ts';
import { requireLayer, writeDocument } from './write-document.ts';

/**
 * Reads every layer and mode overlay of the active brand. A broken document fails the read, and so does a broken
 * `corvalen.yml`: the built-in layout could show another folder's tokens for the project's.
 */
export async function readTokenLayers(projectRoot: string): Promise<TokenFiles> {
  const { layout, brand } = await openActiveBrand(projectRoot);
  const brandDir = brandDirPath(layout, brand);
  const { layers, overlays } = await readBrandDocuments(layout, brand);
  const summary = describeLayout(layout);
  const fault = await fontConfigFault(brandDir);
  const broken = brokenReferences(projectRoot);
  const unread = Object.entries(layers).map(([id, document]) => noteOnUnread(id, document));
  const notes = [...summary.notes, fault, broken, ...unread].filter((note) => note !== null);
  return {
    primitive: {},
    semantic: {},
    component: {},
    ...layers,
    layers,
    overlays,
    layout: {
      ...summary,
      notes,
      hasSettings: isRecord(readCorvalenConfig(projectRoot).config.tokens),
      fontFolder: portableRelative(projectRoot, join(brandDir, 'fonts')),
    },
    cssVariables: await readBuiltCssVariables(projectRoot),
    fonts: await ensureBrandFontConfig(brandDir, layout).catch(() => undefined),
  };
}

/** Replaces the active brand's document of a layer, or a mode's overlay of it. */
export function writeTokenLayer(
  projectRoot: string,
  layerId: string,
  content: TokenDocument,
  mode?: string,
): Promise<void> {
  // What replaces the project's files may bring another layout.
  return throughGate(projectRoot, async () => {
    const { layout, brand } = await openActiveBrand(projectRoot);
    const place = { layer: requireLayer(layout, layerId).id, mode };
    // Other brands' files may be written before this one, so this is no update of a single file.
    await inTurn(layout.baseDir, () => writeDocument(layout, brand, place, () => content, { isMadeHere: true }));
  });
}

export function describeLayout(layout: TokenLayout): TokenLayoutSummary {
  const { modes, brandsLocked, baseDir, cssPrefix, notes } = layout;
  return {
    layers: layout.layers.map(({ id, label, shared }) => ({ id, label, shared })),
    ...(modes && { modes: { contexts: modes.contexts, default: modes.defaultContext, layers: modes.layerIds } }),
    brandsLocked,
    baseDir,
    cssPrefix,
    notes,
  };
}
