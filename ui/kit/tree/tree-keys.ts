import { type FocusEvent, type KeyboardEvent, type RefObject, useState } from 'react';
import { flushSync } from 'react-dom';

/** A row on screen, whose element carries the key as `data-row`. */
export interface TreeRow {
  key: string;
  /** From 1. */
  level: number;
  /** From 1, among the rows that share a parent. */
  position: number;
  siblings: number;
  /** Left out where there is nothing to unfold. */
  isExpanded?: boolean;
}

interface TreeActions<Row> {
  /** What a click on the row does. */
  press: (row: Row) => void;
  /** Unfolds a row, or folds it. */
  toggle: (row: Row) => void;
}

/** Moves the focus from row to row. The row that has it must be drawn, in sight or not. */
export function useTreeKeys<Row extends TreeRow>(
  tree: RefObject<HTMLElement | null>,
  rows: readonly Row[],
  { press, toggle }: TreeActions<Row>,
) {
  const [focusedKey, setFocusedKey] = useState<string | null>(null);

  const focusRow = (row: Row | undefined) => {
    if (!row) return;
    flushSync(() => setFocusedKey(row.key));
    const element = tree.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(row.key)}"]`);
    element?.focus({ preventScroll: true });
    element?.scrollIntoView({ block: 'nearest' });
  };

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // The buttons in a row keep their own keys.
    const index = rows.findIndex(({ key }) => key === (event.target as HTMLElement).dataset.row);
    const row = rows[index];
    if (!row || event.ctrlKey || event.metaKey) return;
    const { level, isExpanded } = row;
    const actions: Record<string, (() => void) | undefined> = {
      ArrowDown: () => focusRow(rows[index + 1]),
      ArrowUp: () => focusRow(rows[index - 1]),
      Home: () => focusRow(rows[0]),
      End: () => focusRow(rows.at(-1)),
      ArrowRight: isExpanded === undefined ? undefined : () => (isExpanded ? focusRow(rows[index + 1]) : toggle(row)),
      ArrowLeft: () => {
        if (isExpanded) toggle(row);
        else focusRow(rows.slice(0, index).findLast((other) => other.level < level));
      },
      Enter: () => press(row),
      ' ': () => press(row),
    };
    // With Alt held, the layers measure while the focus moves.
    const act = event.altKey && !/^Arrow(Down|Up)$/.test(event.key) ? undefined : actions[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };

  return {
    focusedKey,
    treeProps: {
      onKeyDown,
      onFocus: ({ target }: FocusEvent<HTMLElement>) => setFocusedKey(target.dataset.row ?? null),
      onBlur: () => setFocusedKey(null),
    },
  };
}
