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
  /** What the Delete key does. */
  remove?: (row: Row) => void;
}

/** Moves the focus from row to row, and to the button in a row. The row that has it must be drawn, in sight or not. */
export function useTreeKeys<Row extends TreeRow>(
  tree: RefObject<HTMLElement | null>,
  rows: readonly Row[],
  { press, toggle, remove }: TreeActions<Row>,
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
    const target = event.target as HTMLElement;
    const element = target.closest<HTMLElement>('[data-row]');
    const index = rows.findIndex(({ key }) => key === element?.dataset.row);
    const row = rows[index];
    if (!row || event.ctrlKey || event.metaKey) return;
    const { level, isExpanded } = row;
    const isOnRow = target === element;
    const button = isOnRow ? element.querySelector<HTMLElement>('button:not(.tree-item__twist)') : null;
    const actions: Record<string, (() => void) | false | undefined> = {
      ArrowDown: () => focusRow(rows[index + 1]),
      ArrowUp: () => focusRow(rows[index - 1]),
      Home: () => focusRow(rows[0]),
      End: () => focusRow(rows.at(-1)),
      ArrowRight:
        isExpanded === false
          ? () => toggle(row)
          : button
            ? () => button.focus()
            : isExpanded && (() => focusRow(rows[index + 1])),
      ArrowLeft: () => {
        if (!isOnRow) focusRow(row);
        else if (isExpanded) toggle(row);
        else focusRow(rows.slice(0, index).findLast((other) => other.level < level));
      },
      Delete: remove && (() => remove(row)),
      // The buttons in a row keep these for themselves.
      ...(isOnRow && { Enter: () => press(row), ' ': () => press(row) }),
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
      onFocus: ({ target }: FocusEvent<HTMLElement>) =>
        setFocusedKey(target.closest<HTMLElement>('[data-row]')?.dataset.row ?? null),
      onBlur: () => setFocusedKey(null),
    },
  };
}
