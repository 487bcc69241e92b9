import { commandKey } from '../bridge/shell.ts';
import { isPageCovered } from '../kit/kit.ts';

const DIALOG = 'dialog, [role="dialog"], [role="alertdialog"], [aria-modal="true"]';
const FIELD = 'input, textarea, select';

/** Every shortcut of a single key asks this first, so that typing stays typing. */
export function shouldIgnoreShortcut(event: KeyboardEvent): boolean {
  if (event.metaKey || event.ctrlKey || event.altKey) return true;
  const { target } = event;
  const isTaken =
    target instanceof HTMLElement && (target.isContentEditable || target.matches(FIELD) || !!target.closest(DIALOG));
  return isTaken || isPageCovered();
}

/** A letter with the system's command key, and nothing else. On a Mac, Ctrl moves in a text. */
export function isCommand(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>,
  letter: string,
) {
  const isHeld = event.metaKey || (event.ctrlKey && commandKey() === 'Ctrl+');
  return isHeld && !event.altKey && !event.shiftKey && event.key.toLowerCase() === letter;
}

/** Typed text is taken back by its field. */
export function hasOwnUndo(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  return (
    target.isContentEditable || target.matches('textarea, input:not([type="checkbox"], [type="radio"], [type="range"])')
  );
}
