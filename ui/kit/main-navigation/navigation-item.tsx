/*
 * Draws one entry of the navigation as a link or as a button, and lets the presence of `href`
 * decide between the two. The same choice picks the ARIA state and whether the chevron is drawn.
 */
import './navigation-item.css';
import { ChevronDown } from 'lucide-react';
import { memberClass } from '../foundation/class-names.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';
import { Icon } from '../icon/icon.tsx';

/** Without an address the item is a button that opens the panel named by `controls`. */
export interface NavigationItemProps extends Omit<LinkOrButtonProps, 'disabled'> {
  active?: boolean | undefined;
  expanded?: boolean;
  controls?: string;
}

export function NavigationItem({
  href,
  active = false,
  expanded = false,
  controls,
  className,
  children,
  ...rest
}: NavigationItemProps) {
  const opensPanel = href === undefined;
  // The states exclude each other: with an address `expanded` sets no ARIA state, and without one
  // `active` sets none, though both still add their class. Being spread after `rest`, they win
  // over a host's own values.
  const state = opensPanel
    ? { 'aria-expanded': expanded, 'aria-controls': controls }
    : { 'aria-current': active ? ('page' as const) : undefined };
  return (
    <LinkOrButton
      {...rest}
      {...state}
      href={href}
      className={memberClass('navigation-item', [active && 'active', expanded && 'expanded'], className)}
    >
      <span className="navigation-item__label">{children}</span>
      {opensPanel && <Icon icon={ChevronDown} size="small" className="navigation-item__indicator" />}
    </LinkOrButton>
  );
}
NavigationItem.displayName = 'NavigationItem';
