import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { isMetadata, isTokenLeaf, type TokenDocument, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { findLayer, modeFileName } from '../../layout/token-paths.ts';

/** The vendor key in `$extensions` under which a mode's tokens are marked; libraries' token build reads it. */
const CORVALEN_EXTENSION = 'com.corvalen';

export interface OverlaidTree {
  tree: TokenDocument;
  /** Paths of the tokens that the overlay changed. */
  applied: string[];
  /** Paths that only the overlay has. */
  orphans: string[];
}

/** An override that the build leaves out, since the base layer has no such token. */
export interface ModeOrphan {
  mode: string;
  layer: string;
  path: string;
}

/** Applies a mode's overlay to a copy of its base and marks every token that it changes. */
export function applyModeOverlay(base: TokenDocument, overlay: TokenDocument, mode: string): OverlaidTree {
  const applied: string[] = [];
  const orphans: string[] = [];
  const merge = (group: TokenDocument, changes: TokenDocument, prefix: string): TokenDocument => {
    const merged = Object.entries(changes).flatMap(([key, change]) => {
      if (isMetadata(key, change) || !isRecord(change)) return [];
      const path = `${prefix}${key}`;
      const current = Object.hasOwn(group, key) ? group[key] : undefined;
      if (!isRecord(current) || isTokenLeaf(current) !== isTokenLeaf(change)) {
        orphans.push(path);
        return [];
      }
      if (!isTokenLeaf(change)) return [[key, merge(current, change, `${path}.`)]];
      applied.push(path);
      return [[key, overlayToken(current as TokenLeaf, change, mode)]];
    });
    return { ...group, ...Object.fromEntries(merged) };
  };
  return { tree: merge(base, overlay, ''), applied, orphans };
}

/** Null when there is nothing to warn of. */
export function formatOrphanWarning(layout: TokenLayout, brand: string, orphans: ModeOrphan[]): string | null {
  if (orphans.length === 0) return null;
  const file = ({ layer, mode }: ModeOrphan) => {
    const declared = findLayer(layout, layer);
    return (declared && modeFileName(layout, declared, brand, mode)) ?? `${layer}.${mode}`;
  };
  return [
    `Warning: ${orphans.length} mode override${orphans.length === 1 ? '' : 's'} ignored because the base layer defines no such token:`,
    ...orphans.map((orphan) => `  ${orphan.path} (${orphan.mode}, ${file(orphan)})`),
    'A mode can only change tokens the default mode already declares; add the token to the base layer or remove the override.',
  ].join('\n');
}

function overlayToken(base: TokenLeaf, change: TokenLeaf, mode: string): TokenLeaf {
  const extensions = isRecord(base.$extensions) ? base.$extensions : {};
  const own = extensions[CORVALEN_EXTENSION];
  return {
    ...base,
    ...change,
    $extensions: { ...extensions, [CORVALEN_EXTENSION]: { ...fieldsOf(own), mode } },
  };
}
