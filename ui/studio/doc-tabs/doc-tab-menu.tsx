import './doc-tab-menu.css';
import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { isSameDoc, type OpenDoc } from '../../workspace/documents.ts';
import { stepFocus } from '../rails/rail-keys.ts';

/** Between the menu and the window's edges. */
const MARGIN = 8;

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
  const menu = useRef<HTMLDivElement>(null);
  useDismissal(menu, onDismiss);
  useLayoutEffect(() => {
    const element = menu.current as HTMLElement;
    const { width, height } = element.getBoundingClientRect();
    element.style.left = `${Math.max(MARGIN, Math.min(at.x, window.innerWidth - width - MARGIN))}px`;
    element.style.top = `${Math.max(MARGIN, Math.min(at.y, window.innerHeight - height - MARGIN))}px`;
    element.querySelector<HTMLElement>('button:enabled')?.focus();
  }, [at]);

  const index = docs.findIndex((other) => isSameDoc(other, doc));
  const closings = [
    { label: 'Close', closes: [doc] },
    { label: 'Close others', closes: docs.filter((other) => !isSameDoc(other, doc)) },
    { label: 'Close tabs to the right', closes: docs.slice(index + 1) },
    { label: 'Close all', closes: docs },
  ].map(({ label, closes }) => ({ label, closes: closes.filter((one) => !isLocked(one)) }));

  const choose = (run: () => void) => {
    onDismiss();
    run();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const buttons = menu.current?.querySelectorAll('button') ?? [];
    if (event.key === 'ArrowDown') stepFocus(buttons, 1);
    else if (event.key === 'ArrowUp') stepFocus(buttons, -1);
    else if (event.key === 'Escape' || event.key === 'Tab') onDismiss();
    else return;
    event.preventDefault();
  };

  return createPortal(
    <div
      ref={menu}
      className="doc-tab-menu"
      role="menu"
      aria-label={`${doc.name} tab`}
      data-surface="inverse"
      onKeyDown={onKeyDown}
      onContextMenu={(event) => event.preventDefault()}
    >
      {closings.map(({ label, closes }) => (
        <MenuItem
          key={label}
          label={label}
          disabled={closes.length === 0}
          onClick={() => choose(() => onClose(closes))}
        />
      ))}
      <hr className="doc-tab-menu__separator" />
      <MenuItem label="Show in Library" onClick={() => choose(() => onReveal(doc))} />
    </div>,
    document.body,
  );
}
DocTabMenu.displayName = 'DocTabMenu';

interface MenuItemProps {
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

function MenuItem({ label, disabled = false, onClick }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      className="doc-tab-menu__item"
      tabIndex={-1}
      disabled={disabled}
      onClick={onClick}
    >
      {label}
    </button>
  );
}

function useDismissal(menu: RefObject<HTMLElement | null>, onDismiss: () => void) {
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const onMouseDown = (event: MouseEvent) => {
      if (!menu.current?.contains(event.target as Node)) dismiss();
    };
    const onWindow = () => dismiss();
    document.addEventListener('mousedown', onMouseDown, { capture: true });
    window.addEventListener('blur', onWindow);
    window.addEventListener('resize', onWindow);
    return () => {
      document.removeEventListener('mousedown', onMouseDown, { capture: true });
      window.removeEventListener('blur', onWindow);
      window.removeEventListener('resize', onWindow);
    };
  }, [menu]);
}
