/** The dialogs that are shown now, the topmost last. */
const shown: HTMLDialogElement[] = [];
let overflowBefore = '';

/**
 * Counts a dialog as shown and keeps the page behind it from scrolling, until the returned function is called.
 * The page scrolls again when the last dialog leaves, in whatever order they close.
 */
export function holdPage(dialog: HTMLDialogElement): () => void {
  const { style } = document.body;
  if (shown.length === 0) {
    overflowBefore = style.overflow;
    style.overflow = 'hidden';
  }
  shown.push(dialog);
  return () => {
    shown.splice(shown.indexOf(dialog), 1);
    if (shown.length === 0) style.overflow = overflowBefore;
  };
}

/** Whether an Escape now is meant for this dialog, and not for one above it or a list that stands open inside it. */
export function takesEscape(dialog: HTMLDialogElement): boolean {
  // `:is` also lets browsers pass that don't know `:open` yet; there the open list keeps the key to itself.
  const openInside = dialog.querySelector(':is(select:open, :popover-open:not([popover="manual"]))');
  return shown.at(-1) === dialog && !openInside;
}
