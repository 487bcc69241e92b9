import './app-navigation-item.css';
import { type ComponentProps, type ElementType, useId } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Icon, type IconComponent } from '../icon/icon.tsx';
import { Tooltip } from '../tooltip/tooltip.tsx';

export interface AppNavigationItemProps extends ComponentProps<'a'> {
  href: string;
  icon: IconComponent;
  active?: boolean;
  /** Leaves the icon only; the label becomes a tooltip. */
  collapsed?: boolean;
  inverted?: boolean;
  /** Draws the link, for hosts with a router of their own. */
  linkComponent?: ElementType;
}

export function AppNavigationItem({
  icon,
  active = false,
  collapsed = false,
  inverted = false,
  linkComponent: Link = 'a',
  className,
  children,
  ...rest
}: AppNavigationItemProps) {
  const labelId = useId();
  return (
    // The tooltip stays around the expanded link as well: taking it away would replace the link under the focus.
    <Tooltip content={children} placement="right" disabled={!collapsed} className="app-navigation-item__tooltip">
      <Link
        {...rest}
        className={memberClass(
          'app-navigation-item',
          [active && 'active', collapsed && 'collapsed', inverted && 'inverted'],
          className,
        )}
        aria-current={active ? 'page' : undefined}
        aria-label={collapsed ? undefined : rest['aria-label']}
        aria-labelledby={collapsed ? labelId : rest['aria-labelledby']}
      >
        <Icon icon={icon} size="medium" className="app-navigation-item__icon" />
        <span className="app-navigation-item__label" id={labelId} aria-hidden={collapsed || undefined}>
          {children}
        </span>
      </Link>
    </Tooltip>
  );
}
AppNavigationItem.displayName = 'AppNavigationItem';
