import { type FocusEvent, type KeyboardEvent, type RefObject, useState } from 'react';
import { flushSync } from 'react-dom';
import type { LibraryRow } from './library-lines.ts';

interface TreeActions {
  /** What a click on the row does. */
  press: (row: LibraryRow) => void;
  /** Unfolds an artifact's row, or folds it. */
  toggle: (row: LibraryRow) => void;
}

/** Moves the focus from row to row. The row that has it must be drawn, in sight or not. */
export function useTreeKeys(tree: RefObject<HTMLElement | null>, rows: LibraryRow[], { press, toggle }: TreeActions) {
  const [focusedKey, setFocusedKey] = useState<string | null>(null);

  const focusRow = (row: LibraryRow | undefined) => {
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
    if (!row || event.ctrlKey || event.metaKey || event.altKey) return;
    const isFolded = row.type === 'artifact' && !row.isExpanded;
    const actions: Record<string, (() => void) | undefined> = {
      ArrowDown: () => focusRow(rows[index + 1]),
      ArrowUp: () => focusRow(rows[index - 1]),
      Home: () => focusRow(rows[0]),
      End: () => focusRow(rows.at(-1)),
      ArrowRight: row.type === 'leaf' ? undefined : () => (isFolded ? toggle(row) : focusRow(rows[index + 1])),
      ArrowLeft: () => {
        if (row.type === 'leaf') focusRow(rows.findLast(({ type }, place) => type === 'artifact' && place < index));
        else if (!isFolded) toggle(row);
      },
      Enter: () => press(row),
      ' ': () => press(row),
    };
    const act = actions[event.key];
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
