import type { TokenLayer, TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { fieldsOf } from '../../common/values/records.ts';
import type { KeepSaved } from '../files/atomic-file.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { findLayer, layerIds, modeFilePath, overlayModes, tokenFilePath } from '../layout/token-paths.ts';
import { inFormOf, toDtcg, tokensOf } from './older-form.ts';
import { readTokenDocumentLeniently } from './read-document.ts';
import { shareKeys } from './shared-keys.ts';

/** A document of a brand: a layer's own, or a mode's overlay of it. */
export interface DocumentPlace {
  layer: string;
  mode?: string;
}

/** The layer, or an error that names those of the project. */
export function requireLayer(layout: TokenLayout, layerId: string): TokenLayer {
  const layer = findLayer(layout, layerId);
  if (layer) return layer;
  throw new Error(`Unknown token layer "${layerId}". This project declares: ${layerIds(layout).join(', ')}.`);
}

/** The overlay's mode, or undefined for the layer itself, whose values the default mode shows. */
export function overlayModeOf(layout: TokenLayout, mode: string | undefined): string | undefined {
  return mode && mode !== layout.modes?.defaultContext ? mode : undefined;
}

/** Where a document is written, or why it cannot be. */
export function documentPath(layout: TokenLayout, brand: string, { layer, mode }: DocumentPlace): string {
  const declared = requireLayer(layout, layer);
  const overlay = overlayModeOf(layout, mode);
  return overlay === undefined
    ? (tokenFilePath(layout, brand, layer) as string)
    : overlayPath(layout, brand, declared, overlay);
}

interface WriteDocumentOptions {
  /** What comes or goes is made here: the other brands get or lose the same groups where the layer shares them. */
  isMadeHere: boolean;
  /** The order of tokens counts, too. */
  isOrdered?: boolean;
  keepSaved?: KeepSaved | undefined;
}

/** Writes what `change` makes of the document, in the form that the file has. It may be asked more than once. */
export async function writeDocument(
  layout: TokenLayout,
  brand: string,
  place: DocumentPlace,
  change: (stored: TokenDocument) => TokenDocument,
  { isMadeHere, isOrdered, keepSaved }: WriteDocumentOptions,
): Promise<void> {
  const path = documentPath(layout, brand, place);
  const layer = requireLayer(layout, place.layer);
  if (isMadeHere && layer.shareKeys && overlayModeOf(layout, place.mode) === undefined) {
    const stored = (await readTokenDocumentLeniently(path)) ?? {};
    await shareKeys(layout, brand, layer.id, { before: stored, after: change(stored) });
  }
  const relatives = [layer.id, ...layerIds(layout)].map((id) => tokenFilePath(layout, brand, id) as string);
  const alike = await firstWithTokens([path, ...relatives]);
  await updateJson(path, (stored) => inFormOf(alike, change(toDtcg(fieldsOf(stored)))), { isOrdered, keepSaved });
}

/** A document without tokens, such as a mode's before its first override, takes after its layer or the others. */
async function firstWithTokens(paths: string[]): Promise<unknown> {
  for (const path of paths) {
    const document = await readJsonLeniently(path);
    if (tokensOf(document).length > 0) return document;
  }
  return undefined;
}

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
