/*
 * Checks which rows `layerRows` shows as folds and inspections change, with `withToggled` making
 * the folds. The tree goes four levels deep under `a`, one more than is open at first, and its
 * second root `aa` begins with the same letter to catch selectors compared without their
 * separator.
 */
import { expect, test } from 'vitest';
import type { CanvasInspectResult, CanvasTreeNode } from '../../../../common/canvas/protocol.ts';
import { type LayerFolds, layerRows, NO_FOLDS, withToggled } from './layer-rows.ts';

const node = (selector: string, ...children: CanvasTreeNode[]): CanvasTreeNode => ({
  selector,
  kind: 'element',
  label: selector,
  detail: '',
  children,
});
const tree = [node('a', node('a > b', node('a > b > c', node('a > b > c > d')))), node('aa', node('aa > b'))];
/**
 * Each call makes a new object, which counts as a new inspection even for the same selector.
 */
const inspect = (selector: string) => ({ selector }) as CanvasInspectResult;

const shown = (folds: LayerFolds, inspected: CanvasInspectResult | null) =>
  layerRows(tree, folds, inspected).map(({ key }) => key);

test('the first levels are open, and the way to the inspected element until it is folded by hand', () => {
  // `upTo(3)` is `a` and the two levels below it, which is what shows with no folds.
  const upTo = (last: number) => ['a', 'a > b', 'a > b > c', 'a > b > c > d'].slice(0, last);
  const rest = ['aa', 'aa > b'];
  expect(shown(NO_FOLDS, null)).toEqual([...upTo(3), ...rest]);
  const inspected = inspect('a > b > c > d');
  expect(shown(NO_FOLDS, inspected)).toEqual([...upTo(4), ...rest]);

  const toggle = (folds: LayerFolds, key: string, at: CanvasInspectResult | null) => {
    const row = layerRows(tree, folds, at).find((one) => one.key === key);
    return row ? withToggled(folds, row, at) : folds;
  };
  // Folding `a` by hand wins over the inspected element inside it, for as long as that inspection
  // is the same object.
  const folded = toggle(NO_FOLDS, 'a', inspected);
  expect(shown(folded, inspected)).toEqual(['a', ...rest]);
  // An edit inspects the same element again.
  expect(shown(folded, inspect('a > b > c > d'))).toEqual([...upTo(4), ...rest]);
  // A new inspection elsewhere leaves `a` folded.
  expect(shown(folded, inspect('aa > b'))).toEqual(['a', ...rest]);
  expect(shown(toggle(folded, 'a', inspected), inspected)).toEqual([...upTo(4), ...rest]);
  expect(shown(toggle(NO_FOLDS, 'a > b > c', null), null)).toEqual([...upTo(4), ...rest]);
});
