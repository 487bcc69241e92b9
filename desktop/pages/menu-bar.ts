/*
 * Lays a menu bar over the page and resolves with the menu and item that were chosen, or with null
 * when the user leaves. Each entry of the bar sits in a slot, and the open menu's list is appended
 * to that slot, so the document itself holds most of the state: which menu is open and where the
 * focus is. Pointer and key handlers move through `show`, `fold` and `moveTo`, and every way out
 * passes through `leave`, which removes the layer and the window's listener before it answers.
 */
import type { MenuAnswer, MenuView } from '../page-protocol.ts';
import { element } from './element.ts';

/**
 * Shows the menu bar until an item is chosen or the menu is left. `open` is the menu that starts open; -1
 * starts with the bar alone, as the Alt key does.
 */
export function askMenu(menus: MenuView[], open: number): Promise<MenuAnswer> {
  return new Promise((resolve) => {
    let list: HTMLElement | null = null;
    const leave = (answer: MenuAnswer) => {
      layer.remove();
      window.removeEventListener('blur', cancel);
      resolve(answer);
    };
    const cancel = () => leave(null);

    const entries: HTMLElement[] = menus.map((menu, index) => {
      const entry = element(
        'button',
        {
          type: 'button',
          className: 'menu__entry',
          role: 'menuitem',
          ariaHasPopup: 'menu',
          onpointerdown: () => press(index),
          onpointermove: (event) => hasMoved(event) && !isOpen(index) && moveTo(index),
        },
        menu.label,
      );
      return element('div', { className: 'menu__slot' }, entry);
    });
    const entryAt = (index: number) => entries[index]?.firstElementChild as HTMLButtonElement;
    // The list is a child of its menu's slot, so containment tells which menu is open. In the same
    // way `current` finds the menu that has the focus, be it on the entry or on an item.
    const isOpen = (index: number) => entries[index]?.contains(list) ?? false;
    const current = () => entries.findIndex((entry) => entry.contains(document.activeElement));

    // A second press closes a menu; one that the pointer only opened on its way stays.
    let pressed = open;
    // Press menu 0 and it opens; move to 1 and that one shows instead, while `pressed` is still 0.
    // The first press on 1 therefore leaves it open, and the second closes it.
    const press = (index: number) => {
      if (isOpen(index) && pressed === index) cancel();
      else if (!isOpen(index)) show(index);
      pressed = index;
    };

    function show(index: number): void {
      list?.remove();
      // Separators keep their place in the array, so `position` is the index in the menu's own
      // `items`, as the answer needs it.
      const items = (menus[index] as MenuView).items.map((item, position) =>
        item
          ? element(
              'button',
              {
                type: 'button',
                className: 'menu__item',
                role: 'menuitem',
                onclick: () => leave([index, position]),
                onpointermove: (event) => hasMoved(event) && (event.currentTarget as HTMLElement).focus(),
              },
              element('span', {}, item.label),
              element('kbd', {}, item.accelerator),
            )
          : element('div', { className: 'menu__separator', role: 'separator' }),
      );
      list = element('div', { className: 'menu__list', role: 'menu', ariaLabel: menus[index]?.label ?? '' }, ...items);
      entries[index]?.append(list);
      for (const [position, entry] of entries.entries()) {
        entry.firstElementChild?.setAttribute('aria-expanded', String(position === index));
      }
      items.find((item) => item instanceof HTMLButtonElement)?.focus();
    }

    function fold(): void {
      // Read before the list goes, because the focus is usually on one of its items and is lost
      // with them.
      const index = current();
      list?.remove();
      list = null;
      entryAt(index)?.setAttribute('aria-expanded', 'false');
      entryAt(index)?.focus();
    }

    const buttons = () => [...(list?.querySelectorAll<HTMLButtonElement>('.menu__item') ?? [])];
    const moveTo = (index: number) => (list ? show(index) : entryAt(index).focus());
    const moveWithin = (step: number) => {
      const items = buttons();
      const from = items.indexOf(document.activeElement as HTMLButtonElement);
      // Wraps at both ends: with 3 items, a step of -1 from 0 gives 2. With no items the remainder
      // is NaN, and nothing gets the focus.
      items[(from + step + items.length) % items.length]?.focus();
    };
    const startsWith = (label: string | null, key: string) => label?.toLowerCase().startsWith(key.toLowerCase());

    const keys: Record<string, () => void> = {
      ArrowLeft: () => moveTo((current() - 1 + menus.length) % menus.length),
      ArrowRight: () => moveTo((current() + 1) % menus.length),
      ArrowDown: () => (list ? moveWithin(1) : show(current())),
      ArrowUp: () => (list ? moveWithin(-1) : show(current())),
      Home: () => buttons()[0]?.focus(),
      End: () => buttons().at(-1)?.focus(),
      Escape: () => (list ? fold() : cancel()),
      Tab: cancel,
      F10: cancel,
      Alt: cancel,
    };

    const jumpTo = (key: string) => {
      if (!list) {
        const index = menus.findIndex((menu) => startsWith(menu.label, key));
        if (index !== -1) show(index);
        return;
      }
      // A single match is chosen at once, several are visited in turn. With two matches, `next` is
      // 1 from the first, 2 from the second, which falls back to the first, and 0 from an item
      // that doesn't match.
      const matches = buttons().filter((item) => startsWith(item.textContent, key));
      const next = matches.indexOf(document.activeElement as HTMLButtonElement) + 1;
      if (matches.length === 1) matches[0]?.click();
      else (matches[next] ?? matches[0])?.focus();
    };

    const bar = element('nav', { className: 'menu', role: 'menubar', ariaLabel: 'Application menu' }, ...entries);
    const layer = element('div', { className: 'layer layer--clear' }, bar);
    layer.addEventListener('pointerdown', (event) => {
      if (event.target === layer) cancel();
    });
    layer.addEventListener('keydown', (event) => {
      const act = keys[event.key];
      if (act || event.key.length === 1) event.preventDefault();
      // An item's own keys come before the bar's handling, and the return below keeps the same
      // press from also moving the focus.
      const chosen = itemWithKeys(menus, event);
      if (chosen) leave(chosen);
      if (event.ctrlKey || event.metaKey || chosen) return;
      // Enter and Space press the button that has the focus.
      if (event.key === 'Enter' || event.key === ' ') {
        if (!list) show(current());
        else (document.activeElement as HTMLElement).click();
      } else if (act) act();
      else if (event.key.length === 1) jumpTo(event.key);
    });
    window.addEventListener('blur', cancel);
    // Elements take the focus only once they are in the document, so this has to precede `show`
    // and `focus`.
    document.body.append(layer);
    if (open >= 0) show(open);
    else entryAt(0).focus();
  });
}

/** An item's own keys work while the menu is open too. */
function itemWithKeys(menus: MenuView[], event: KeyboardEvent): MenuAnswer {
  const isLetter = /^[a-z]$/i.test(event.key);
  const pressed = [
    event.ctrlKey || event.metaKey ? 'Ctrl+' : '',
    // Other characters hold it already: "+" is Shift and "=" on many keyboards.
    event.shiftKey && isLetter ? 'Shift+' : '',
    isLetter ? event.key.toUpperCase() : event.key,
  ].join('');
  // The first match in menu order wins. Separators are null and match nothing.
  for (const [entry, { items }] of menus.entries()) {
    const item = items.findIndex((view) => view?.keys === pressed);
    if (item !== -1) return [entry, item];
  }
  return null;
}

/** A menu that opens below a resting pointer gets a move too, but one of no length. */
function hasMoved(event: PointerEvent): boolean {
  return event.movementX !== 0 || event.movementY !== 0;
}
