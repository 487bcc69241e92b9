import type { TokenFiles, TokenLayoutSummary } from '../../common/tokens/token-files.ts';
import type { TokenLayer, TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { mergeChange } from '../../common/values/merge-change.ts';
import { inTurn } from '../files/atomic-file.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import {
  brandDirPath,
  findLayer,
  layerHasModes,
  layerIds,
  modeFilePath,
  overlayModes,
  tokenFilePath,
} from '../layout/token-paths.ts';
import { readBuiltCssVariables } from './built-css.ts';
import { collectTokens } from './discovery/imported-tokens.ts';
import { ensureBrandFontConfigFromPrimitive, fontConfigFault } from './font-support.ts';
import { inFormOf } from './older-form.ts';
import { readTokenDocument } from './read-document.ts';
import { syncComponentTokensToOtherBrands } from './shared-keys.ts';

/**
 * Reads every layer and mode overlay of the active brand. A broken document fails the read, and so does a broken
 * `corvalen.yml`: the built-in layout could show another folder's tokens for the project's.
 */
export async function readTokenLayers(projectRoot: string): Promise<TokenFiles> {
  requireReadableConfig(projectRoot);
  const { tokenLayout: layout, brandsJsonPath } = resolveProjectPaths(projectRoot);
  const { active } = await readBrandsManifest(brandsJsonPath, layout);
  const layers = await readEach(layerIds(layout), (id) =>
    readDocument(tokenFilePath(layout, active, id), `Token layer "${id}"`),
  );
  const varied = layerIds(layout).filter((id) => layerHasModes(layout, id));
  const overlays = await readEach(overlayModes(layout), (mode) =>
    readEach(varied, (id) =>
      readDocument(modeFilePath(layout, active, id, mode), `Token overlay "${id}" for mode "${mode}"`),
    ),
  );
  const summary = describeLayout(layout);
  const fault = await fontConfigFault(brandDirPath(layout, active));
  return {
    primitive: {},
    semantic: {},
    component: {},
    ...layers,
    layers,
    overlays: layout.modes ? overlays : undefined,
    layout: { ...summary, notes: [...summary.notes, ...(fault ? [fault] : [])] },
    cssVariables: await readBuiltCssVariables(projectRoot),
    fonts: await ensureBrandFontConfigFromPrimitive(brandDirPath(layout, active), layout).catch(() => undefined),
  };
}

/**
 * Replaces the active brand's document of a layer, or a mode's overlay of it. With `base`, the document that `content`
 * was made from, only the difference is written; it fails where others have changed the same.
 */
export async function writeTokenLayer(
  projectRoot: string,
  layerId: string,
  content: TokenDocument,
  mode?: string,
  base?: TokenDocument,
): Promise<void> {
  requireReadableConfig(projectRoot);
  const { tokenLayout: layout, brandsJsonPath } = resolveProjectPaths(projectRoot);
  const layer = findLayer(layout, layerId);
  if (!layer) {
    throw new Error(`Unknown token layer "${layerId}". This project declares: ${layerIds(layout).join(', ')}.`);
  }
  const { active } = await readBrandsManifest(brandsJsonPath, layout);
  const isOverlay = Boolean(mode) && mode !== layout.modes?.defaultContext;
  const path = isOverlay
    ? overlayPath(layout, active, layer, mode as string)
    : (tokenFilePath(layout, active, layerId) as string);
  // Other brands' files may be written before this one, so this is no update of a single file.
  await inTurn(layout.baseDir, async () => {
    const next = async () => (base ? mergeWithStored(path, layerId, base, content) : content);
    if (layer.shareKeys && !isOverlay) {
      await syncComponentTokensToOtherBrands(layout, await next(), active, brandsJsonPath, layerId);
    }
    const relatives = [layerId, ...layerIds(layout)].map((id) => tokenFilePath(layout, active, id) as string);
    const alike = await firstWithTokens([path, ...relatives]);
    await updateJson(path, async () => inFormOf(alike, await next()));
  });
}

/** A document without tokens, such as a mode's before its first override, takes after its layer or the others. */
async function firstWithTokens(paths: string[]): Promise<unknown> {
  for (const path of paths) {
    const document = await readJsonLeniently(path);
    if (collectTokens(document).length > 0) return document;
  }
  return undefined;
}

async function mergeWithStored(
  path: string,
  layerId: string,
  base: TokenDocument,
  content: TokenDocument,
): Promise<TokenDocument> {
  const stored = await readDocument(path, `Token layer "${layerId}"`);
  const clashes: string[] = [];
  const merged = mergeChange(base, content, stored, (clash) => clashes.push(clash.replace(/\.?\$.*/, '') || layerId));
  if (clashes.length === 0) return merged as TokenDocument;
  throw new Error(
    `Others have changed the same in the ${layerId} tokens meanwhile: ${[...new Set(clashes)].join(', ')}. Nothing was saved. Read the tokens again.`,
  );
}

/** Where a mode's overlay is written, or why it cannot be. */
function overlayPath(layout: TokenLayout, brand: string, layer: TokenLayer, mode: string): string {
  if (!layout.modes) throw new Error(`This project declares no modes; "${mode}" cannot be written.`);
  const { contexts, layerIds: varied } = layout.modes;
  if (!contexts.includes(mode)) {
    throw new Error(`Unknown mode "${mode}". This project declares: ${contexts.join(', ')}.`);
  }
  const path = modeFilePath(layout, brand, layer.id, mode);
  if (path === null) {
    const verb = varied.length > 1 ? 'do' : 'does';
    throw new Error(`Layer "${layer.id}" does not vary by mode — only ${varied.join(', ')} ${verb}.`);
  }
  const others = overlayModes(layout).filter((one) => one !== mode);
  const taken = [
    ...layerIds(layout).map((id) => tokenFilePath(layout, brand, id)),
    ...others.map((one) => modeFilePath(layout, brand, layer.id, one)),
  ];
  if (taken.includes(path)) {
    throw new Error(`The overlays for mode "${mode}" have no file of their own. Name one in tokens.modes.file.`);
  }
  return path;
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

async function readEach<Value>(
  names: string[],
  read: (name: string) => Promise<Value>,
): Promise<Record<string, Value>> {
  return Object.fromEntries(await Promise.all(names.map(async (name) => [name, await read(name)] as const)));
}

/** A missing document is an empty one. */
async function readDocument(path: string | null, what: string): Promise<TokenDocument> {
  return (path && (await readTokenDocument(path, what))) || {};
}
