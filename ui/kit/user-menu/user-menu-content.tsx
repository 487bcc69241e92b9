/*
 * Supplies what stands inside a user menu: a profile head, sections, and entries that are links or
 * buttons. None of them holds state; a choice is reported through `onSelect`. The entries carry
 * the roles, `aria-disabled` and `tabIndex` that `menuItems` and `moveTo` in `menu-items.ts` work
 * with to lead the focus from one to the next.
 */
import { Check } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { classNames, memberClass } from '../foundation/class-names.ts';
import { hasContent } from '../foundation/content.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';
import { Icon, type IconComponent } from '../icon/icon.tsx';

export interface UserMenuProfileProps extends Omit<ComponentProps<'div'>, 'children'> {
  name: string;
  email: string;
  avatarSrc?: string | undefined;
  avatarAlt?: string | undefined;
}

export function UserMenuProfile({ name, email, avatarSrc, avatarAlt = '', className, ...rest }: UserMenuProfileProps) {
  return (
    <div {...rest} className={classNames('user-menu__profile', className)}>
      <Avatar src={avatarSrc} alt={avatarAlt} name={name} size="large" />
      <div className="user-menu__profile-copy">
        <strong className="user-menu__profile-name">{name}</strong>
        <span className="user-menu__profile-email">{email}</span>
      </div>
    </div>
  );
}
UserMenuProfile.displayName = 'UserMenuProfile';

export interface UserMenuSectionProps extends ComponentProps<'div'> {
  label?: ReactNode;
}

export function UserMenuSection({ label, className, children, ...rest }: UserMenuSectionProps) {
  const labelId = useId();
  // Only a labelled section is a group, since otherwise `aria-labelledby` would point to an id
  // that no element has. The pair follows `rest`, so with a label it wins over a `role` from the
  // caller.
  return (
    <div
      {...rest}
      {...(label && { role: 'group', 'aria-labelledby': labelId })}
      className={classNames('user-menu__section', className)}
    >
      {label && (
        <div id={labelId} className="user-menu__section-label">
          {label}
        </div>
      )}
      <div className="user-menu__section-items">{children}</div>
    </div>
  );
}
UserMenuSection.displayName = 'UserMenuSection';

export interface UserMenuItemProps extends Omit<LinkOrButtonProps, 'type' | 'onSelect'> {
  leadingIcon?: IconComponent;
  /** Shown at the end, where a selected entry has its check. */
  trailingContent?: ReactNode;
  /**
   * The check then takes the place of `trailingContent`, which isn't shown.
   */
  selected?: boolean;
  onSelect?: () => void;
}

export function UserMenuItem({
  leadingIcon,
  trailingContent,
  selected = false,
  disabled = false,
  onSelect,
  onClick,
  tabIndex = -1,
  className,
  children,
  ...rest
}: UserMenuItemProps) {
  // Both roles begin with `menuitem`, the prefix `menuItems` searches for, and the radio one is
  // there because a plain `menuitem` doesn't support `aria-checked`. `aria-disabled` makes
  // `menuItems` leave an entry out. With -1 as the default `tabIndex`, entries are no tab stops
  // until `moveTo` gives one of them 0. The caller's `onClick` stands before `onSelect` in the
  // chain.
  return (
    <LinkOrButton
      {...rest}
      className={memberClass('user-menu-item', [selected && 'selected', disabled && 'disabled'], className)}
      role={selected ? 'menuitemradio' : 'menuitem'}
      aria-checked={selected || undefined}
      aria-disabled={disabled || undefined}
      disabled={disabled}
      tabIndex={disabled ? -1 : tabIndex}
      onClick={chainHandlers(onClick, () => onSelect?.())}
    >
      {leadingIcon && <Icon icon={leadingIcon} className="user-menu-item__leading-icon" />}
      <span className="user-menu-item__label">{children}</span>
      {selected ? (
        <Icon icon={Check} tone="success" className="user-menu-item__selected-icon" />
      ) : (
        hasContent(trailingContent) && <span className="user-menu-item__trailing">{trailingContent}</span>
      )}
    </LinkOrButton>
  );
}
UserMenuItem.displayName = 'UserMenuItem';
