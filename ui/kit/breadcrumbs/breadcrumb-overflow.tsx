import { Ellipsis } from 'lucide-react';
import {
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useCallback,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Button } from '../button/button.tsx';
import { useFocusReturn, useOutsidePress } from '../foundation/dropdown.ts';
import { Icon } from '../icon/icon.tsx';
import { type BreadcrumbEntry, BreadcrumbItem } from './breadcrumb-item.tsx';

/** The entry that takes the focus: one object for each time that the keyboard or a press enters the menu. */
interface Entrance {
  index: number;
}

interface BreadcrumbOverflowProps {
  label: string;
  items: readonly BreadcrumbEntry[];
  defaultOpen: boolean;
  onChoose: (index: number, event: MouseEvent<HTMLElement>) => void;
}

/** The entries that the trail has no room for, behind a button in their place. */
export function BreadcrumbOverflow({ label, items, defaultOpen, onChoose }: BreadcrumbOverflowProps) {
  const menuId = useId();
  const root = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(defaultOpen);
  const [entrance, setEntrance] = useState<Entrance | null>(null);
  useOutsidePress(root, open, () => setOpen(false));

  const enterAt = (index: number) => {
    setEntrance({ index });
    setOpen(true);
  };
  const openByKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    enterAt(event.key === 'ArrowDown' ? 0 : items.length - 1);
  };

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
        onClick={() => (open ? setOpen(false) : enterAt(0))}
        onKeyDown={openByKey}
        leadingIcon={<Icon icon={Ellipsis} size="small" />}
      />
      {open && (
        <OverflowMenu
          id={menuId}
          label={label}
          items={items}
          entrance={entrance}
          button={button}
          onChoose={onChoose}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
}

interface OverflowMenuProps {
  id: string;
  label: string;
  items: readonly BreadcrumbEntry[];
  entrance: Entrance | null;
  button: RefObject<HTMLButtonElement | null>;
  onChoose: (index: number, event: MouseEvent<HTMLElement>) => void;
  onClose: () => void;
}

function OverflowMenu({ id, label, items, entrance, button, onChoose, onClose }: OverflowMenuProps) {
  const menu = useRef<HTMLUListElement>(null);
  const [tabStop, setTabStop] = useState(0);
  useFocusReturn(menu, button);

  const focusEntry = useCallback((index: number) => {
    setTabStop(index);
    menu.current?.querySelectorAll<HTMLElement>('[role=menuitem]')[index]?.focus();
  }, []);
  useLayoutEffect(() => {
    if (entrance) focusEntry(entrance.index);
  }, [entrance, focusEntry]);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Tab') onClose();
    const next = {
      ArrowDown: (tabStop + 1) % items.length,
      ArrowUp: (tabStop - 1 + items.length) % items.length,
      Home: 0,
      End: items.length - 1,
    }[event.key];
    if (next === undefined && event.key !== 'Escape') return;
    event.preventDefault();
    if (next === undefined) onClose();
    else focusEntry(next);
  };

  return (
    // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: a list whose entries are the menu's.
    <ul className="breadcrumbs__menu" id={id} role="menu" aria-label={label} ref={menu} onKeyDown={onKeyDown}>
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry is known by its place in the trail.
        <li key={index} role="presentation">
          <BreadcrumbItem
            role="menuitem"
            tabIndex={index === tabStop ? 0 : -1}
            href={item.href}
            onClick={(event) => {
              onChoose(index, event);
              onClose();
            }}
          >
            {item.label}
          </BreadcrumbItem>
        </li>
      ))}
    </ul>
  );
}
