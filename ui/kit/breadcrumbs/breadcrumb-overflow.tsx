/*
 * Shows a button that opens a menu of the trail's hidden entries. BreadcrumbOverflow owns the open
 * state and gets the refs and handlers for button and menu from useMenuButton, while OverflowMenu
 * exists just as long as the menu is open. A choice goes up through onChoose, and then the menu
 * closes.
 */
import { Ellipsis } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type RefObject, useId, useRef, useState } from 'react';
import { Button } from '../button/button.tsx';
import { useFocusReturn, useInWindow } from '../foundation/dropdown.ts';
import { useMenuButton } from '../foundation/menu-button.ts';
import { Icon } from '../icon/icon.tsx';
import { type BreadcrumbEntry, BreadcrumbItem } from './breadcrumb-item.tsx';

interface BreadcrumbOverflowProps {
  label: string;
  items: readonly BreadcrumbEntry[];
  defaultOpen: boolean;
  /**
   * The index counts within items, from 0 for the first hidden entry, not within the whole trail;
   * the caller has to shift it.
   */
  onChoose: (index: number, event: MouseEvent<HTMLElement>) => void;
}

/** The entries that the trail has no room for, behind a button in their place. */
export function BreadcrumbOverflow({ label, items, defaultOpen, onChoose }: BreadcrumbOverflowProps) {
  const menuId = useId();
  const root = useRef<HTMLDivElement>(null);
  // defaultOpen is read on the first render alone; a later change of the prop neither opens nor
  // closes a mounted menu.
  const [open, setOpen] = useState(defaultOpen);
  // The root ref spans both the button and the menu, so the hook can tell the two from the rest of
  // the page.
  const { button, menu, onButtonClick, onButtonKey, onMenuKey } = useMenuButton<HTMLUListElement>(root, open, setOpen);
  return (
    <div className="breadcrumbs__overflow" ref={root}>
      <Button
        ref={button}
        variant="ghost"
        size="small"
        className="breadcrumbs__overflow-button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={menuId}
        onClick={onButtonClick}
        onKeyDown={onButtonKey}
        leadingIcon={<Icon icon={Ellipsis} size="small" />}
      />
      {open && (
        <OverflowMenu
          id={menuId}
          label={label}
          items={items}
          menu={menu}
          button={button}
          onKeyDown={onMenuKey}
          onChoose={(index, event) => {
            // The caller hears of the choice while the menu is still there, and the closing
            // follows in the same event.
            onChoose(index, event);
            setOpen(false);
          }}
        />
      )}
    </div>
  );
}

interface OverflowMenuProps extends Omit<BreadcrumbOverflowProps, 'defaultOpen'> {
  id: string;
  menu: RefObject<HTMLUListElement | null>;
  button: RefObject<HTMLButtonElement | null>;
  onKeyDown: (event: KeyboardEvent) => void;
}

/**
 * These hooks sit in a component of their own so that they start when the menu opens and are
 * cleaned up when it closes. In the list, the first entry has tabIndex 0 and the others -1, so Tab
 * has one stop and the rest are reached by moving the focus in code.
 */
function OverflowMenu({ id, label, items, menu, button, onKeyDown, onChoose }: OverflowMenuProps) {
  useFocusReturn(menu, button);
  useInWindow(menu);
  return (
    // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: a list whose entries are the menu's.
    <ul className="breadcrumbs__menu" id={id} role="menu" aria-label={label} ref={menu} onKeyDown={onKeyDown}>
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry is known by its place in the trail.
        <li key={index} role="presentation">
          <BreadcrumbItem
            role="menuitem"
            tabIndex={index === 0 ? 0 : -1}
            href={item.href}
            onClick={(event) => onChoose(index, event)}
          >
            {item.label}
          </BreadcrumbItem>
        </li>
      ))}
    </ul>
  );
}
