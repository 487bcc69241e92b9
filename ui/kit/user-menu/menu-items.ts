/** The entries of an open menu that can be chosen, in their order on the page. */
export function menuItems(menu: HTMLElement | null): HTMLElement[] {
  const items = menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]') ?? [];
  return [...items].filter((item) => item.ariaDisabled !== 'true');
}

/** One tab stop that moves along with the focus. */
export function moveTo(item: HTMLElement | undefined, items: HTMLElement[]) {
  for (const other of items) other.tabIndex = other === item ? 0 : -1;
  item?.focus();
}

/** Where a key leads from the entry that has the focus; undefined for keys that don't move it. */
export function itemByKey(key: string, items: HTMLElement[]): HTMLElement | undefined {
  const current = items.indexOf(document.activeElement as HTMLElement);
  if (key === 'ArrowDown') return items[(current + 1) % items.length];
  if (key === 'ArrowUp') return items.at(Math.max(current, 0) - 1);
  if (key === 'Home') return items.at(0);
  if (key === 'End') return items.at(-1);
  return undefined;
}
