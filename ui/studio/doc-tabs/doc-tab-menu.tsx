/*
 * Shows the menu of one tab, with four ways to close documents and one to show the document in the
 * library. The closings are worked out on each render as lists of documents, and a row whose list
 * is empty is disabled.
 */
import { isSameDoc, type OpenDoc } from '../../workspace/documents.ts';
import { FloatingMenu } from '../floating-menu.tsx';

interface DocTabMenuProps {
  doc: OpenDoc;
  docs: OpenDoc[];
  /** Where the menu's corner goes, in the window, if there is room. */
  at: { x: number; y: number };
  isLocked: (doc: OpenDoc) => boolean;
  onClose: (docs: OpenDoc[]) => void;
  onReveal: (doc: OpenDoc) => void;
  onDismiss: () => void;
}

export function DocTabMenu({ doc, docs, at, isLocked, onClose, onReveal, onDismiss }: DocTabMenuProps) {
  const index = docs.findIndex((other) => isSameDoc(other, doc));
  // Locked documents drop out of each list. With four open and this one locked, Close has none
  // left and Close all has three.
  const closings = [
    { label: 'Close', closes: [doc] },
    { label: 'Close others', closes: docs.filter((other) => !isSameDoc(other, doc)) },
    { label: 'Close tabs to the right', closes: docs.slice(index + 1) },
    { label: 'Close all', closes: docs },
  ].map(({ label, closes }) => ({ label, closes: closes.filter((one) => !isLocked(one)) }));

  const choose = (run: () => void) => {
    // Dismissing gives the focus back to the tab first; once closed, the tab could no longer take
    // it.
    onDismiss();
    run();
  };
  return (
    <FloatingMenu role="menu" label={`${doc.name} tab`} at={at} onDismiss={onDismiss}>
      {closings.map(({ label, closes }) => (
        <MenuItem
          key={label}
          label={label}
          disabled={closes.length === 0}
          onClick={() => choose(() => onClose(closes))}
        />
      ))}
      <hr />
      <MenuItem label="Show in Library" onClick={() => choose(() => onReveal(doc))} />
    </FloatingMenu>
  );
}
DocTabMenu.displayName = 'DocTabMenu';

interface MenuItemProps {
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * Out of the Tab order: `FloatingMenu` moves the focus with the arrow keys.
 */
function MenuItem({ label, disabled = false, onClick }: MenuItemProps) {
  return (
    <button type="button" role="menuitem" tabIndex={-1} disabled={disabled} onClick={onClick}>
      {label}
    </button>
  );
}
