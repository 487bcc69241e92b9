/*
 * Draws one link of a navigation, with an optional icon before its text and an optional badge
 * after it. Other anchor props are passed through, but the class name is merged and `aria-current`
 * comes from `active` alone, since both are set after the spread props.
 */
import './side-navigation-item.css';
import type { ComponentProps, ReactNode } from 'react';
import { Badge, type BadgeVariant } from '../badge/badge.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { Icon, type IconComponent } from '../icon/icon.tsx';

export interface SideNavigationItemProps extends ComponentProps<'a'> {
  /**
   * Marks the link as the current page, by a class and for assistive technology.
   */
  active?: boolean;
  icon?: IconComponent | undefined;
  /** 0 and the empty text are shown too. */
  badge?: ReactNode;
  badgeVariant?: BadgeVariant | undefined;
}

export function SideNavigationItem({
  active = false,
  icon,
  badge,
  badgeVariant = 'neutral',
  className,
  children,
  ...rest
}: SideNavigationItemProps) {
  return (
    <a
      {...rest}
      className={memberClass('side-navigation-item', [active && 'active'], className)}
      aria-current={active ? 'page' : undefined}
    >
      {icon && <Icon icon={icon} size="small" className="side-navigation-item__icon" />}
      <span className="side-navigation-item__label">{children}</span>
      {badge != null && (
        <Badge className="side-navigation-item__badge" size="xx-small" variant={badgeVariant}>
          {badge}
        </Badge>
      )}
    </a>
  );
}
SideNavigationItem.displayName = 'SideNavigationItem';
