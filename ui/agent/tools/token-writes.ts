/** The one way in which tools change tokens: guarded, saved with all checks, and built after. */
import { isRefusal } from '../../../common/project/project-commands.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import type { TokenChange } from '../../../common/tokens/token-changes.ts';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { type TokenLayers, tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { whyNoPlace } from '../../../common/tokens/token-places.ts';
import { componentLayerGuard, tokenModeOf } from '../../../common/tokens/token-preflight.ts';
import { deleteByDotPath, isTokenLeaf, setByDotPath, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { isRecord } from '../../../common/values/records.ts';
import { changedMeanwhile, knownOf, remember } from './known-files.ts';
import type { ToolServices } from './services.ts';
import { Refusal, type ToolContext } from './tool.ts';

export interface TokenWrite {
  layer: string;
  path: string;
  token: Record<string, unknown>;
}

/** The tokens as they are after a change. */
export interface ChangedTokens {
  layers: TokenLayers;
  overlays: Record<string, Record<string, TokenDocument>>;
  layout: TokenLayoutSummary;
  /** What the build of them warns of, though it succeeded. */
  warning?: string;
}

/** The answer of a tool whose change is built. */
export function withWarning(done: string, warning?: string): string {
  return warning ? `${done}\n\n${warning}` : done;
}

export async function guardLayer(layer: string, { services, callbacks }: ToolContext): Promise<void> {
  const refusal = componentLayerGuard(layer, tokenModeOf(callbacks)) ?? (await brandPrimitiveGuard(layer, services));
  if (refusal) throw new Refusal(refusal);
}

/** Saves the changes that `change` makes of the layers as they are, all of them or none. */
export async function changeTokens(
  change: (current: TokenLayers, layout: TokenLayoutSummary) => TokenChange[],
  context: ToolContext,
): Promise<ChangedTokens> {
  const { services, callbacks } = context;
  const files = await services.readTokenFiles();
  const current = tokenLayersOf(files);
  const changes = change(current, files.layout);
  requirePlaces(changes, current);
  const saved = await services.saveTokens({ changes, tokenMode: tokenModeOf(callbacks) });
  if (!saved.ok) throw new Refusal(changedMeanwhile(['token layer', changes[0]?.layer ?? ''], saved.clashes));
  for (const [layer, made] of Map.groupBy(changes, ({ layer }) => layer)) rememberChanges(context, layer, made);
  const { warning } = await services.rebuildTokens().catch((error) => {
    const reason = failureText(error);
    if (!isRefusal(reason)) throw error;
    throw new Refusal(`The tokens are saved, but not built: ${reason} Don't write them again.`);
  });
  callbacks.onTokensChanged?.();
  const { layers, overlays = {} } = saved.now;
  return { layers: tokenLayersOf({ layers, layout: files.layout }), overlays, layout: files.layout, warning };
}

/** The service would only say where there is no place. */
function requirePlaces(changes: TokenChange[], current: TokenLayers): void {
  const documents = new Map([...current].map(([layer, document]) => [layer, structuredClone(document)]));
  for (const { layer, path, value } of changes) {
    const document = documents.get(layer) ?? {};
    if (value === null) {
      deleteByDotPath(document, path);
      continue;
    }
    const refusal = isTokenLeaf(value) ? whyNoPlace(document, path) : null;
    if (refusal !== null) throw new Error(refusal);
    setByDotPath(document, path, value);
  }
}

/** The model knows the rest of the layer as well as before. */
function rememberChanges(context: ToolContext, layer: string, changes: TokenChange[]): void {
  const known = knownOf(context, ['token layer', layer]);
  if (!isRecord(known)) return;
  const document = structuredClone(known);
  for (const { path, value } of changes) {
    if (value === null) deleteByDotPath(document, path);
    else setByDotPath(document, path, value);
  }
  remember(context, ['token layer', layer], document);
}

/** What the model builds on: the layer as it last read it, or else as it is. */
export function baseOf(layer: string, current: TokenLayers, context: ToolContext): TokenDocument {
  const known = knownOf(context, ['token layer', layer]);
  return isRecord(known) ? known : (current.get(layer) ?? {});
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
