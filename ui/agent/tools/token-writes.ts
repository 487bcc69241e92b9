/** The one way in which tools change token documents: guarded, checked before anything is written, and built after. */
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { type TokenLayers, tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { componentLayerGuard, preflightTokenLayers, tokenModeOf } from '../../../common/tokens/token-preflight.ts';
import {
  flattenTokens,
  getByDotPath,
  hasDottedName,
  hasTokenAt,
  isTokenLeaf,
  parentPaths,
  setByDotPath,
  type TokenDocument,
} from '../../../common/tokens/token-tree.ts';
import { rememberChange } from './known-files.ts';
import type { ToolServices } from './services.ts';
import { Refusal, type ToolContext } from './tool.ts';

export interface TokenWrite {
  layer: string;
  path: string;
  token: Record<string, unknown>;
}

/** `change` gets a copy of the layer's document and answers the new one. */
export async function changeLayer(
  layer: string,
  change: (document: TokenDocument) => TokenDocument,
  context: ToolContext,
): Promise<void> {
  await guardLayer(layer, context);
  await replaceLayers((current) => ({ [layer]: change(structuredClone(current[layer] ?? {})) }), context);
}

export async function guardLayer(layer: string, { services, callbacks }: ToolContext): Promise<void> {
  const refusal = componentLayerGuard(layer, tokenModeOf(callbacks)) ?? (await brandPrimitiveGuard(layer, services));
  if (refusal) throw new Refusal(refusal);
}

/** `change` answers the new document of each layer that it changes. */
export async function replaceLayers(
  change: (current: TokenLayers, layout: TokenLayoutSummary) => TokenLayers,
  context: ToolContext,
): Promise<void> {
  const { services, callbacks } = context;
  const files = await services.readTokenFiles();
  const current = tokenLayersOf(files);
  const changed = change(current, files.layout);
  requireSound(preflightTokenLayers({ ...current, ...changed }, tokenModeOf(callbacks), current));
  for (const [layer, document] of Object.entries(changed)) {
    await services.writeTokenLayer(layer, document, undefined, current[layer]);
    rememberChange(context, ['token layer', layer], current[layer], document);
  }
  await services.rebuildTokens();
  callbacks.onTokensChanged?.();
}

export function requireSound(report: string | null): void {
  if (report) throw new Error(`Preflight validation failed.\n${report}`);
}

/** Null when the layer may be written. */
export async function brandPrimitiveGuard(
  layer: string,
  { listBrands }: Pick<ToolServices, 'listBrands'>,
): Promise<string | null> {
  if (layer !== 'primitive') return null;
  const active = await listBrands().then(
    (brands) => brands.active,
    () => 'default',
  );
  return active === 'default'
    ? null
    : `Error: the primitive layer is a single palette shared by every brand. You are theming brand "${active}" — do not modify primitives; re-point semantic tokens at existing primitives instead (or ask the user to switch to the default brand to edit the palette).`;
}

/** Refuses a place where the token would replace others, or where no build would find it. */
export function placeToken(document: TokenDocument, path: string, token: Record<string, unknown>): void {
  if (!isTokenLeaf(token)) throw new Error(`the token for "${path}" has no $value.`);
  if (path.split('.').some((key) => key === '' || key.startsWith('$'))) {
    throw new Error(`"${path}" cannot be the path of a token.`);
  }
  if (hasDottedName(document, path)) throw new Error(`a name in "${path}" has a dot, so no path leads to that token.`);
  const above = parentPaths(path).find((parent) => hasTokenAt(document, parent));
  if (above) throw new Error(`"${above}" is a token, so "${path}" cannot lie below it. Choose a path beside it.`);
  const present = getByDotPath(document, path);
  const [inside] = isTokenLeaf(present) ? [] : flattenTokens(present as TokenDocument | undefined, path);
  if (inside) throw new Error(`"${path}" is a group that holds tokens, such as "${inside.path}". Choose a path in it.`);
  // Others may keep data of their own in the token.
  setByDotPath(document, path, { ...(isTokenLeaf(present) && present), ...token });
}
