/** The one place where single tokens change, whoever changes them: the tokens page, the agent, an import, a teammate. */
import {
  applyChanges,
  documentOf,
  type TokenChange,
  type TokenDocuments,
  type TokenSave,
} from '../../common/tokens/token-changes.ts';
import type { TokenFiles } from '../../common/tokens/token-files.ts';
import type { TokenLayers } from '../../common/tokens/token-layers.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { whyNotNamed } from '../../common/tokens/token-places.ts';
import { addedFaults, preflightTokenLayers, type TokenMode } from '../../common/tokens/token-preflight.ts';
import { hasTokenAt, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { mergeChange } from '../../common/values/merge-change.ts';
import type { Saved } from '../../common/values/saved.ts';
import { inTurn, type KeepSaved } from '../files/atomic-file.ts';
import { throughGate } from '../files/project-gate.ts';
import { openActiveBrand } from '../layout/brands-manifest.ts';
import { layerIds, layoutOfBrand } from '../layout/token-paths.ts';
import { readBrandDocuments } from './read-document.ts';
import { describeLayout } from './token-documents.ts';
import { inOrder } from './token-order.ts';
import { type DocumentPlace, documentPath, overlayModeOf, writeDocument } from './write-document.ts';

/**
 * Saves changes that are made here, in the active brand. They keep to the rules for names, places and references; faults
 * that the documents have already stand in nobody's way.
 */
export function saveTokens(
  projectRoot: string,
  { changes, brand, tokenMode }: TokenSave,
): Promise<Saved<Pick<TokenFiles, 'layers' | 'overlays'>>> {
  // What replaces the project's files may bring another layout.
  return throughGate(projectRoot, async () => {
    const { layout, brand: active } = await openActiveBrand(projectRoot);
    if (brand !== undefined && brand !== active) {
      throw new Error(
        `"${active}" is the active brand by now, so nothing was saved. Your changes come back with "${brand}".`,
      );
    }
    const saved = await changeTokens(layout, active, (read) => withOverrides(layout, read, changes), {
      check(next, read) {
        const refusal =
          whyNotNamed(next.base, read.base, layout.cssPrefix) ?? faultReport(next.base, read.base, tokenMode);
        if (refusal !== null) throw new Error(refusal);
      },
    });
    const { base, overlays } = saved.now;
    return { ...saved, now: { layers: Object.fromEntries(base), overlays } };
  });
}

/** A token that is deleted takes the other modes' values with it. Nobody would find them, and each build would warn of them. */
function withOverrides(
  layout: TokenLayout,
  { base, overlays }: TokenDocuments,
  changes: readonly TokenChange[],
): TokenChange[] {
  return changes.flatMap((change) => {
    const { layer, mode, path, value } = change;
    if (value !== null || overlayModeOf(layout, mode) || !hasTokenAt(base.get(layer), path)) return [change];
    const modes = Object.keys(overlays).filter((one) => hasTokenAt(overlays[one]?.[layer], path));
    return [change, ...modes.map((one) => ({ layer, mode: one, path, value: null }))];
  });
}

/** The agent mends by the codes; a designer reads the sentences. */
function faultReport(next: TokenLayers, read: TokenLayers, tokenMode: TokenMode | undefined): string | null {
  if (tokenMode === undefined) {
    return [...new Set(addedFaults(next, read).map(({ message }) => message))].join('\n') || null;
  }
  const report = preflightTokenLayers(next, tokenMode, read);
  return report && `Preflight validation failed.\n${report}`;
}

export interface ChangeOptions {
  /** Fails for what may not be written. Without it the changes are taken as they are, as a teammate's have to be. */
  check?: (next: TokenDocuments, read: TokenDocuments) => void;
  /**
   * Tokens that stand in this order behind all others of their groups, so that two copies end with the same text. Asked
   * for after the changes.
   */
  order?: () => readonly (DocumentPlace & { paths: readonly string[] })[];
  /** As for files, where the changes are a teammate's. */
  keepSaved?: KeepSaved;
}

/**
 * Changes tokens in a brand's documents, whichever brand is the active one: all of them or none. A function is asked for
 * the changes once nobody else writes, with what the files hold then.
 */
export function changeTokens(
  project: TokenLayout,
  brand: string,
  changes:
    | readonly TokenChange[]
    | ((read: TokenDocuments) => readonly TokenChange[] | Promise<readonly TokenChange[]>),
  { check, order: orderOf = () => [], keepSaved }: ChangeOptions = {},
): Promise<Saved<TokenDocuments>> {
  const layout = layoutOfBrand(project, brand);
  return inTurn(layout.baseDir, async () => {
    const { layers, overlays = {} } = await readBrandDocuments(layout, brand);
    const read = { base: new Map(layerIds(layout).map((id) => [id, layers[id] ?? {}])), overlays };
    const wanted = typeof changes === 'function' ? await changes(read) : changes;
    const order = orderOf();
    const pathOf = (place: DocumentPlace) => documentPath(layout, brand, place);
    // Layers may have one file for their overrides, to which each adds its own changes.
    const places = new Map(
      [...wanted, ...order].map(({ layer, mode }) => [
        JSON.stringify([layer, overlayModeOf(layout, mode)]),
        { layer, mode, path: pathOf({ layer, mode }) },
      ]),
    );
    const { documents, lost, clashes } = applyChanges(read, describeLayout(layout), wanted);
    if (lost.length + clashes.length > 0) return { ok: false, clashes: [...lost, ...clashes], now: read };
    check?.(documents, read);
    const orders = new Map(order.map((one) => [pathOf(one), one.paths]));
    for (const { layer, mode, path } of places.values()) {
      const overlay = overlayModeOf(layout, mode);
      const [before, after] = [read, documents].map((from) => documentOf(from, layer, overlay)) as [
        TokenDocument,
        TokenDocument,
      ];
      const paths = orders.get(path);
      const arranged = (document: TokenDocument) => (paths ? inOrder(document, paths) : document);
      if (JSON.stringify(arranged(after)) === JSON.stringify(before)) continue;
      // Another program may have written since.
      const change = (stored: TokenDocument) => arranged(mergeChange(before, after, stored) as TokenDocument);
      await writeDocument(layout, brand, { layer, mode }, change, {
        isMadeHere: check !== undefined,
        isOrdered: paths !== undefined,
        keepSaved,
      });
    }
    return { ok: true, now: documents };
  });
}
