/*
 * Turns the tree of elements into the flat list of rows that are open to view, and keeps what was
 * folded by hand. `layerRows` walks down from the roots and decides at each parent whether its
 * children follow. `withToggled` makes new folds from a row that came out of that walk, noting the
 * inspection of the moment, and the next walk compares by identity to tell a later inspection from
 * that one.
 */
import type { CanvasInspectResult, CanvasTreeNode } from '../../../../common/canvas/protocol.ts';
import type { TreeRow } from '../../../kit/kit.ts';
import { withoutScopes } from '../../module-classes.ts';

/** A row's key is the selector of its element. */
export interface LayerRow extends TreeRow {
  kind: CanvasTreeNode['kind'];
  label: string;
  detail: string;
}

/** What the designer has folded and unfolded. */
export interface LayerFolds {
  collapsed: ReadonlySet<string>;
  expanded: ReadonlySet<string>;
  /** The inspection at that time. A later one shows its element again, wherever that is. */
  inspected: CanvasInspectResult | null;
}

export const NO_FOLDS: LayerFolds = { collapsed: new Set(), expanded: new Set(), inspected: null };
/**
 * Levels count from 1, so parents on levels 1 and 2 start open and rows down to level 3 show.
 */
const LEVELS_OPEN = 2;

/** The rows that are open to view, top to bottom. */
export function layerRows(
  nodes: readonly CanvasTreeNode[],
  folds: LayerFolds,
  inspected: CanvasInspectResult | null,
): LayerRow[] {
  const isExpanded = (selector: string, level: number) => {
    // The separator belongs to the test: without it `a` would seem to hold `aa > b`. An element
    // doesn't hold itself, so inspecting it doesn't unfold it.
    const holdsInspected = inspected?.selector.startsWith(`${selector} > `) ?? false;
    // The order of these checks matters. A newer inspection beats a fold made by hand, and that
    // fold beats the inspection it was made under.
    if (holdsInspected && inspected !== folds.inspected) return true;
    if (folds.collapsed.has(selector)) return false;
    return folds.expanded.has(selector) || holdsInspected || level <= LEVELS_OPEN;
  };
  const rowsOf = (all: readonly CanvasTreeNode[], level: number): LayerRow[] =>
    all.flatMap(({ selector, kind, label, detail, children }, place) => {
      const row = {
        key: selector,
        level,
        kind,
        label: withoutScopes(label),
        detail: withoutScopes(detail),
        position: place + 1,
        siblings: all.length,
      };
      // A row without children has no `isExpanded` at all, which sets it apart from a folded one.
      if (children.length === 0) return [row];
      const isOpen = isExpanded(selector, level);
      return [{ ...row, isExpanded: isOpen }, ...(isOpen ? rowsOf(children, level + 1) : [])];
    });
  return rowsOf(nodes, 1);
}

export function withToggled(
  { collapsed, expanded }: LayerFolds,
  { key, isExpanded }: LayerRow,
  inspected: CanvasInspectResult | null,
): LayerFolds {
  // A key moves from one set to the other and is never left in both. Folding `a` takes it out of
  // `expanded` and puts it into `collapsed`. The sets are copied, so the earlier folds, `NO_FOLDS`
  // among them, stay as they were.
  const [from, to] = isExpanded ? [expanded, collapsed] : [collapsed, expanded];
  const left = new Set([...from].filter((other) => other !== key));
  const joined = new Set([...to, key]);
  return isExpanded
    ? { expanded: left, collapsed: joined, inspected }
    : { expanded: joined, collapsed: left, inspected };
}

export const countLayers = (nodes: readonly CanvasTreeNode[]): number =>
  nodes.reduce((sum, { children }) => sum + 1 + countLayers(children), 0);
