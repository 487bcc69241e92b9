import { type KeyboardEvent, type RefObject, useRef } from 'react';
import { flushSync } from 'react-dom';
import { useOutsidePress } from './dropdown.ts';

/**
 * A button that opens a menu: the arrow keys lead into it and through it, and Escape back to the button. `root` is the
 * element around both.
 */
export function useMenuButton<Menu extends HTMLElement>(
  root: RefObject<HTMLElement | null>,
  open: boolean,
  setOpen: (open: boolean) => void,
) {
  const button = useRef<HTMLButtonElement>(null);
  const menu = useRef<Menu>(null);
  useOutsidePress(root, open, () => setOpen(false));

  const enterAt = (index: number) => {
    // Drawn at once, so that the next key, however soon it comes, is heard by the menu.
    if (!open) flushSync(() => setOpen(true));
    const items = menuItems(menu.current);
    moveTo(items.at(index), items);
  };
  const onButtonClick = () => (open ? setOpen(false) : enterAt(0));
  const onButtonKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    enterAt(event.key === 'ArrowDown' ? 0 : -1);
  };
  const onMenuKey = (event: KeyboardEvent) => {
    if (event.key === 'Tab') return setOpen(false);
    if (event.key === 'Escape') {
      event.preventDefault();
      setOpen(false);
      button.current?.focus();
      return;
    }
    const items = menuItems(menu.current);
    const next = itemByKey(event.key, items);
    if (!next) return;
    event.preventDefault();
    moveTo(next, items);
  };
  return { button, menu, onButtonClick, onButtonKey, onMenuKey };
}

/** The entries of an open menu that can be chosen, in their order on the page. */
function menuItems(menu: HTMLElement | null): HTMLElement[] {
  const items = menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]') ?? [];
  return [...items].filter((item) => item.ariaDisabled !== 'true');
}

/** One tab stop that moves along with the focus. */
function moveTo(item: HTMLElement | undefined, items: HTMLElement[]) {
  for (const other of items) other.tabIndex = other === item ? 0 : -1;
  item?.focus();
}

/** Where a key leads from the entry that has the focus; undefined for keys that don't move it. */
function itemByKey(key: string, items: HTMLElement[]): HTMLElement | undefined {
  const current = items.indexOf(document.activeElement as HTMLElement);
  if (key === 'ArrowDown') return items[(current + 1) % items.length];
  if (key === 'ArrowUp') return items.at(Math.max(current, 0) - 1);
  if (key === 'Home') return items.at(0);
  if (key === 'End') return items.at(-1);
  return undefined;
}
