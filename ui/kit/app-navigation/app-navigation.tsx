/*
 * Draws the application's sidebar: brand link and fold button on top, the entries as a list of
 * links, and a footer for the host's slots. One folded state drives everything: it changes the
 * class, the button's label and icon, each entry's `collapsed` and the footer's visibility. The
 * entries hold no state of their own here; which one is active is the host's to say.
 */
import './app-navigation.css';
import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import type { ComponentProps, ElementType, ReactNode } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Icon } from '../icon/icon.tsx';
import { Logo } from '../logo/logo.tsx';
import { AppNavigationItem, type AppNavigationItemProps } from './app-navigation-item.tsx';

/**
 * An entry can't set what the sidebar decides for all of them at once: folding, colours and the
 * link component. Other link attributes, such as `target`, pass through.
 */
export interface AppNavigationEntry
  extends Omit<AppNavigationItemProps, 'children' | 'collapsed' | 'inverted' | 'linkComponent'> {
  /**
   * Becomes the entry's children, and so also its tooltip and accessible name once folded. It is
   * taken out before the rest is spread, so it doesn't end up as an attribute of the link.
   */
  label: ReactNode;
}

export interface AppNavigationProps extends Omit<ComponentProps<'aside'>, 'children'> {
  /**
   * Each `href` has to be unique in the list, as it serves as the React key.
   */
  items: readonly AppNavigationEntry[];
  dashboardHref?: string;
  /** Draws the brand link and every entry's, for hosts with a router of their own. */
  linkComponent?: ElementType;
  teamSlot?: ReactNode;
  accountSlot?: ReactNode;
  actionSlot?: ReactNode;
  /**
   * With `collapsed` given, the button only asks through `onCollapsedChange`, and the host has to
   * pass the new value back.
   */
  collapsed?: boolean;
  defaultCollapsed?: boolean;
  onCollapsedChange?: (collapsed: boolean) => void;
  sticky?: boolean;
  inverted?: boolean;
}

export function AppNavigation({
  items,
  dashboardHref = '/dashboard',
  linkComponent: Link = 'a',
  teamSlot,
  accountSlot,
  actionSlot,
  collapsed,
  defaultCollapsed = false,
  onCollapsedChange,
  sticky = false,
  inverted = false,
  'aria-label': label = 'Application navigation',
  className,
  ...rest
}: AppNavigationProps) {
  // `folded` is the value in force, whether it comes from the host or from here, so the markup
  // below reads it and not `collapsed`.
  const [folded, fold] = useControlled(collapsed, defaultCollapsed, onCollapsedChange);
  // The logo is told the colour it stands on: an inverted sidebar is a dark surface.
  const surface = inverted ? 'dark' : 'light';
  // The label goes to the `nav` inside and not to the `aside`, which takes the remaining
  // attributes. Both logos are in the markup in either state, with the brand link's own label
  // naming it. The footer is hidden rather than removed, so whatever the host put into its slots
  // keeps its state while the sidebar is folded.
  return (
    <aside
      {...rest}
      className={memberClass(
        'app-navigation',
        [folded && 'collapsed', sticky && 'sticky', inverted && 'inverted'],
        className,
      )}
    >
      <div className="app-navigation__header">
        <Link className="app-navigation__brand" href={dashboardHref} aria-label="Corvalen dashboard">
          {/* biome-ignore-start lint/a11y/useValidAriaValues: an empty label makes the logo decorative. */}
          <Logo className="app-navigation__wordmark" surface={surface} aria-label="" />
          <Logo className="app-navigation__mark" mark="icon" surface={surface} aria-label="" />
          {/* biome-ignore-end lint/a11y/useValidAriaValues: an empty label makes the logo decorative. */}
        </Link>
        <Button
          variant="ghost"
          size="small"
          inverted={inverted}
          className="app-navigation__toggle"
          aria-label={folded ? 'Expand sidebar' : 'Collapse sidebar'}
          aria-expanded={!folded}
          onClick={() => fold(!folded)}
          leadingIcon={<Icon icon={folded ? PanelLeftOpen : PanelLeftClose} size="medium" />}
        />
      </div>
      <nav className="app-navigation__navigation" aria-label={label}>
        <ul className="app-navigation__list">
          {items.map(({ label: entry, ...link }) => (
            <li key={link.href}>
              <AppNavigationItem {...link} collapsed={folded} inverted={inverted} linkComponent={Link}>
                {entry}
              </AppNavigationItem>
            </li>
          ))}
        </ul>
      </nav>
      <div className="app-navigation__footer" hidden={folded}>
        {actionSlot && <div className="app-navigation__action">{actionSlot}</div>}
        {teamSlot}
        {accountSlot}
      </div>
    </aside>
  );
}
AppNavigation.displayName = 'AppNavigation';
