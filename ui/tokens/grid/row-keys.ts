import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import type { FlatToken } from '../../../common/tokens/token-tree.ts';

/** The buttons of the rows themselves, without those of a value that lies open. */
const CONTROLS = [
  '.token-value-editor__value',
  '.token-value-editor > .token-value-editor__value',
  '.token-row__action',
]
  .map((control) => `.token-row > ${control}`)
  .join();

export function rowOf(element: Element): string | null {
  return element.closest<HTMLElement>('.token-rows__row')?.dataset.path ?? null;
}

/**
 * Makes the list one stop of the Tab key, as trees are: the arrows lead from row to row, and along a row. `draw` has a row
 * drawn that may be out of sight. Answers what listens to the keys.
 */
export function useRowKeys(
  list: RefObject<HTMLElement | null>,
  tokens: readonly FlatToken[],
  focused: string | null,
  draw: (path: string) => void,
) {
  const stop = useRef<string | null>(null);
  if (focused !== null) stop.current = focused;
  const controls = () => [...(list.current?.querySelectorAll<HTMLElement>(CONTROLS) ?? [])];

  // After every drawing: rows come and go as the list scrolls.
  useLayoutEffect(() => {
    const all = controls();
    const isStop = (control: Element) => rowOf(control) === stop.current;
    const chosen = all.find((control) => control === document.activeElement) ?? all.find(isStop) ?? all[0];
    for (const control of all) control.tabIndex = control === chosen ? 0 : -1;
  });

  const focus = (control: HTMLElement | undefined) => {
    control?.focus({ preventScroll: true });
    control?.closest('.token-rows__row')?.scrollIntoView({ block: 'nearest' });
  };
  const focusRow = (token: FlatToken | undefined, from: Element) => {
    if (!token) return;
    flushSync(() => draw(token.path));
    const inRow = controls().filter((control) => rowOf(control) === token.path);
    focus(inRow.find(({ className }) => className === from.className) ?? inRow[0]);
  };

  return (event: KeyboardEvent<HTMLElement>): void => {
    const from = event.target as HTMLElement;
    if (!from.matches(CONTROLS) || event.ctrlKey || event.metaKey || event.altKey) return;
    const index = tokens.findIndex(({ path }) => path === rowOf(from));
    const along = (step: number) => {
      const inRow = controls().filter((control) => rowOf(control) === rowOf(from));
      focus(inRow[inRow.indexOf(from) + step]);
    };
    const actions: Record<string, (() => void) | undefined> = {
      ArrowDown: () => focusRow(tokens[index + 1], from),
      ArrowUp: () => focusRow(tokens[index - 1], from),
      Home: () => focusRow(tokens[0], from),
      End: () => focusRow(tokens.at(-1), from),
      ArrowRight: () => along(1),
      ArrowLeft: () => along(-1),
    };
    const act = actions[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
}
