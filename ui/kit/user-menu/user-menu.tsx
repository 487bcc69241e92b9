/*
 * Draws a button with an avatar and a name, and under it a menu of whatever children it is given.
 * Whether the menu is shown comes from useControlled; useMenuButton takes that state and returns
 * the refs and handlers that tie button and menu together. The popover is mounted only while
 * shown, so its focus and window hooks begin and end with each opening.
 */
import './user-menu.css';
import { ChevronDown } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type RefObject, useId } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useFocusReturn, useInWindow } from '../foundation/dropdown.ts';
import { useMenuButton } from '../foundation/menu-button.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';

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

/**
 * The remaining props are spread first, so the ref and class name set here win over them; the
 * caller's own two are merged in through useSharedRef and memberClass.
 */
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
  // Links the button's aria-controls to the popover. While the menu is closed, no element bears
  // this id.
  const menuId = useId();
  const [root, setRoot] = useSharedRef(ref);
  const [shown, show] = useControlled(open, defaultOpen, onOpenChange);
  const { button, menu, onButtonClick, onButtonKey, onMenuKey } = useMenuButton<HTMLDivElement>(root, shown, show);
  return (
    <div
      {...rest}
      ref={setRoot}
      className={memberClass('user-menu', [shown && 'open', inverted && 'inverted', size, placement], className)}
    >
      <button
        ref={button}
        type="button"
        className="user-menu__trigger"
        aria-haspopup="menu"
        aria-expanded={shown}
        aria-controls={menuId}
        onClick={onButtonClick}
        onKeyDown={onButtonKey}
      >
        <Avatar src={avatarSrc} alt={avatarAlt} name={name} size={size} inverted={inverted} />
        <span className="user-menu__trigger-name">{name}</span>
        <Icon icon={ChevronDown} size={size} className="user-menu__chevron" />
      </button>
      {shown && (
        <Popover
          id={menuId}
          label={menuLabel}
          menu={menu}
          button={button}
          onKeyDown={onMenuKey}
          close={() => show(false)}
        >
          {children}
        </Popover>
      )}
    </div>
  );
}
// The window edge test puts this name into its titles.
UserMenu.displayName = 'UserMenu';

interface PopoverProps {
  id: string;
  label: string;
  menu: RefObject<HTMLDivElement | null>;
  button: RefObject<HTMLButtonElement | null>;
  onKeyDown: (event: KeyboardEvent) => void;
  close: () => void;
  children: React.ReactNode;
}

function Popover({ id, label, menu, button, onKeyDown, close, children }: PopoverProps) {
  useFocusReturn(menu, button);
  useInWindow(menu);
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
        // The click may land on something inside an entry, such as its trailing content, so the
        // entry is searched for upwards. The prefix also matches roles like menuitemradio. A click
        // on a section's label finds no entry and leaves the menu open.
        const item = (event.target as Element).closest('[role^="menuitem"]');
        // ariaDisabled is a string, or null where the attribute is missing, hence the comparison
        // with 'true'.
        if (item && item.ariaDisabled !== 'true') close();
      }}
    >
      {children}
    </div>
  );
}
