import './user-menu.css';
import { ChevronDown } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type RefObject, useId, useRef } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useFocusReturn, useOutsidePress } from '../foundation/dropdown.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { itemByKey, menuItems, moveTo } from './menu-items.ts';

export interface UserMenuProps extends ComponentProps<'div'> {
  name: string;
  avatarSrc?: string | undefined;
  avatarAlt?: string | undefined;
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  inverted?: boolean;
  size?: 'small' | 'medium';
  /** Which edge of the menu stands under the trigger's. */
  placement?: 'bottom-end' | 'bottom-start';
  menuLabel?: string;
}

export function UserMenu({
  name,
  avatarSrc,
  avatarAlt = '',
  open,
  defaultOpen = false,
  onOpenChange,
  inverted = false,
  size = 'medium',
  placement = 'bottom-end',
  menuLabel = 'User menu',
  className,
  children,
  ref,
  ...rest
}: UserMenuProps) {
  const menuId = useId();
  const [root, setRoot] = useSharedRef(ref);
  const trigger = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const [shown, show] = useControlled(open, defaultOpen, onOpenChange);
  useOutsidePress(root, shown, () => show(false));

  const openAt = (index: number) => {
    if (!shown) show(true);
    requestAnimationFrame(() => {
      const items = menuItems(menu.current);
      moveTo(items.at(index), items);
    });
  };
  return (
    <div
      {...rest}
      ref={setRoot}
      className={memberClass('user-menu', [shown && 'open', inverted && 'inverted', size, placement], className)}
    >
      <button
        ref={trigger}
        type="button"
        className="user-menu__trigger"
        aria-haspopup="menu"
        aria-expanded={shown}
        aria-controls={menuId}
        onClick={() => (shown ? show(false) : openAt(0))}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
          event.preventDefault();
          openAt(event.key === 'ArrowDown' ? 0 : -1);
        }}
      >
        <Avatar src={avatarSrc} alt={avatarAlt} name={name} size={size} inverted={inverted} />
        <span className="user-menu__trigger-name">{name}</span>
        <Icon icon={ChevronDown} size={size} className="user-menu__chevron" />
      </button>
      {shown && (
        <Popover id={menuId} label={menuLabel} menu={menu} trigger={trigger} close={() => show(false)}>
          {children}
        </Popover>
      )}
    </div>
  );
}
UserMenu.displayName = 'UserMenu';

interface PopoverProps {
  id: string;
  label: string;
  menu: RefObject<HTMLDivElement | null>;
  trigger: RefObject<HTMLButtonElement | null>;
  close: () => void;
  children: React.ReactNode;
}

function Popover({ id, label, menu, trigger, close, children }: PopoverProps) {
  useFocusReturn(menu, trigger);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Tab') return close();
    if (event.key === 'Escape') {
      event.preventDefault();
      close();
      trigger.current?.focus();
      return;
    }
    const items = menuItems(menu.current);
    const next = itemByKey(event.key, items);
    if (!next) return;
    event.preventDefault();
    moveTo(next, items);
  };
  return (
    <div
      ref={menu}
      id={id}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      className="user-menu__popover"
      onKeyDown={onKeyDown}
      onClick={(event) => {
        const item = (event.target as Element).closest('[role^="menuitem"]');
        if (item && item.ariaDisabled !== 'true') close();
      }}
    >
      {children}
    </div>
  );
}
