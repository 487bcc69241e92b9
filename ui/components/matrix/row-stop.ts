import type { KeyboardEvent } from 'react';

const ROW = 'tbody tr[data-row]';
const CONTROLS = 'button:not(:disabled)';

/** Keeps the rows of a table one stop of the Tab key, until the returned function is called. */
export function keepRowStop(table: HTMLTableElement | null): () => void {
  if (!table) return () => {};
  let stop: Element | null = null;
  const choose = (focused: EventTarget | null) => {
    const controls = [...table.querySelectorAll<HTMLElement>(`${ROW} ${CONTROLS}`)];
    stop = controls.find((control) => control === focused) ?? controls.find((control) => control === stop) ?? null;
    for (const control of controls) control.tabIndex = control === (stop ?? controls[0]) ? 0 : -1;
  };
  const onFocus = ({ target }: FocusEvent) => choose(target);
  choose(null);
  // A long table draws its rows as it scrolls, and buttons come and go with what is known of a row.
  const observer = new MutationObserver(() => choose(document.activeElement));
  observer.observe(table, { childList: true, subtree: true, attributeFilter: ['disabled'] });
  table.addEventListener('focusin', onFocus);
  return () => {
    observer.disconnect();
    table.removeEventListener('focusin', onFocus);
  };
}

/** The arrows lead from row to row, and along a row. */
export function stepAmongRows(event: KeyboardEvent<HTMLElement>): void {
  const from = event.target as HTMLElement;
  const row = from.closest<HTMLElement>(ROW);
  if (!row || event.ctrlKey || event.metaKey || event.altKey) return;
  const along = [...row.querySelectorAll<HTMLElement>(CONTROLS)];
  const place = along.indexOf(from);
  const steps: Record<string, (() => void) | undefined> = {
    ArrowDown: () => focusRow(row.nextElementSibling, place),
    ArrowUp: () => focusRow(row.previousElementSibling, place),
    ArrowRight: () => along[place + 1]?.focus(),
    ArrowLeft: () => along[place - 1]?.focus(),
  };
  const step = steps[event.key];
  if (!step) return;
  event.preventDefault();
  step();
}

/** A row in which there is nothing to do takes the focus itself, or the way would end there. */
function focusRow(row: Element | null, place: number): void {
  if (!(row instanceof HTMLElement) || !row.matches(ROW)) return;
  const controls = row.querySelectorAll<HTMLElement>(CONTROLS);
  const target = controls[Math.max(place, 0)] ?? controls[0] ?? row;
  if (target === row) row.tabIndex = -1;
  target.focus({ preventScroll: true });
  row.scrollIntoView({ block: 'nearest' });
}
