import { rememberOpener } from '../foundation/lost-focus.ts';

interface ShownDialog {
  dialog: HTMLDialogElement;
  /** What had the focus before, and gets it back. */
  opener: Element | null;
}

/** The dialogs that are shown now, the topmost last. */
const shown: ShownDialog[] = [];
let overflowBefore = '';

/**
 * Shows a dialog above the page, which doesn't scroll meanwhile; the returned function closes it. Dialogs may close in any
 * order: the page scrolls again when the last one leaves.
 */
export function showAbovePage(dialog: HTMLDialogElement): () => void {
  const entry: ShownDialog = { dialog, opener: document.activeElement };
  const putCaretBack = caretIn(document.activeElement);
  rememberOpener(dialog);
  const { style } = document.body;
  if (shown.length === 0) {
    overflowBefore = style.overflow;
    style.overflow = 'hidden';
  }
  shown.push(entry);
  if (!dialog.open) dialog.showModal();
  return () => {
    shown.splice(shown.indexOf(entry), 1);
    if (shown.length === 0) style.overflow = overflowBefore;
    // A dialog that was opened from this one and outlives it leads back to where this one was opened.
    for (const above of shown) if (dialog.contains(above.opener)) above.opener = entry.opener;
    dialog.close();
    if (entry.opener instanceof HTMLElement && entry.opener.isConnected) entry.opener.focus();
    // It may have stayed in a field of the dialog, which is gone only after this: nothing could be typed then.
    setTimeout(putCaretBack);
  };
}

/** For when the element gets the focus back. */
function caretIn(element: Element | null): () => void {
  if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) return () => {};
  const { selectionStart: start, selectionEnd: end } = element;
  if (start === null) return () => {};
  return () => {
    if (document.activeElement === element) element.setSelectionRange(start, end);
  };
}

export const isTopmost = (dialog: HTMLDialogElement) => shown.at(-1)?.dialog === dialog;
