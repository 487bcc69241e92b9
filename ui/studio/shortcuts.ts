const DIALOG = 'dialog, [role="dialog"], [role="alertdialog"], [aria-modal="true"]';
const FIELD = 'input, textarea, select';

/** Whether a dialog or the product tour lies over the studio. Native dialogs carry no `aria-modal`. */
export function isStudioCovered(): boolean {
  return document.querySelector(':modal, [aria-modal="true"], .product-tour') !== null;
}

/** Every shortcut of a single key asks this first, so that typing stays typing. */
export function shouldIgnoreShortcut(event: KeyboardEvent): boolean {
  if (event.metaKey || event.ctrlKey || event.altKey) return true;
  const { target } = event;
  const isTaken =
    target instanceof HTMLElement && (target.isContentEditable || target.matches(FIELD) || !!target.closest(DIALOG));
  return isTaken || isStudioCovered();
}

/** A letter with Ctrl, or with the command key, and nothing else. */
export function isCommand(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>,
  letter: string,
) {
  return (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && event.key.toLowerCase() === letter;
}

/** Typed text is taken back by its field. */
export function hasOwnUndo(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  return (
    target.isContentEditable || target.matches('textarea, input:not([type="checkbox"], [type="radio"], [type="range"])')
  );
}
