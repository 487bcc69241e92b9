import { Check } from 'lucide-react';
import { type ComponentProps, type MouseEventHandler, type ReactNode, type Ref, useId } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { classNames, memberClass } from '../foundation/class-names.ts';
import { hasContent } from '../foundation/content.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { linkAttributes } from '../foundation/link.ts';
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

export interface UserMenuItemProps extends Omit<ComponentProps<'button'>, 'ref' | 'type' | 'onClick' | 'onSelect'> {
  /** Draws the entry as a link. */
  href?: string;
  target?: string;
  rel?: string;
  leadingIcon?: IconComponent;
  /** Shown at the end, where a selected entry has its check. */
  trailingContent?: ReactNode;
  selected?: boolean;
  onSelect?: () => void;
  onClick?: MouseEventHandler<HTMLElement>;
  ref?: Ref<HTMLButtonElement | HTMLAnchorElement>;
}

export function UserMenuItem({
  href,
  leadingIcon,
  trailingContent,
  selected = false,
  disabled = false,
  onSelect,
  onClick,
  tabIndex = -1,
  className,
  children,
  ref,
  ...rest
}: UserMenuItemProps) {
  const choose = chainHandlers(onClick, () => onSelect?.());
  const shared = {
    className: memberClass('user-menu-item', [selected && 'selected', disabled && 'disabled'], className),
    role: selected ? 'menuitemradio' : 'menuitem',
    'aria-checked': selected || undefined,
    'aria-disabled': disabled || undefined,
  };
  const content = (
    <>
      {leadingIcon && <Icon icon={leadingIcon} className="user-menu-item__leading-icon" />}
      <span className="user-menu-item__label">{children}</span>
      {selected ? (
        <Icon icon={Check} tone="success" className="user-menu-item__selected-icon" />
      ) : (
        hasContent(trailingContent) && <span className="user-menu-item__trailing">{trailingContent}</span>
      )}
    </>
  );
  if (href !== undefined) {
    return (
      <a
        {...(rest as ComponentProps<'a'>)}
        {...shared}
        {...linkAttributes({ href, disabled, tabIndex, onClick: choose })}
        ref={ref as Ref<HTMLAnchorElement>}
      >
        {content}
      </a>
    );
  }
  return (
    <button
      {...rest}
      {...shared}
      type="button"
      disabled={disabled}
      tabIndex={disabled ? -1 : tabIndex}
      onClick={choose}
      ref={ref as Ref<HTMLButtonElement>}
    >
      {content}
    </button>
  );
}
UserMenuItem.displayName = 'UserMenuItem';
